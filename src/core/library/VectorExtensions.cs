namespace Korvel.Vosk.Core;

/// <summary>Measures and rotates vectors. MagnitudeXZ, for example, ignores Y. Angles are in degrees.</summary>
public static class VectorExtensions
{
    public static float SqrMagnitudeXY(this Vector3 vector) => XY(vector).LengthSquared();

    public static float SqrMagnitudeXZ(this Vector3 vector) => XZ(vector).LengthSquared();

    public static float SqrMagnitudeYZ(this Vector3 vector) => YZ(vector).LengthSquared();

    public static float MagnitudeXY(this Vector3 vector) => XY(vector).Length();

    public static float MagnitudeXZ(this Vector3 vector) => XZ(vector).Length();

    public static float MagnitudeYZ(this Vector3 vector) => YZ(vector).Length();

    public static int CompareMagnitude(this Vector3 vector, Vector3 other) => vector.Length().CompareTo(other.Length());

    public static int CompareMagnitudeXY(this Vector3 vector, Vector3 other) => vector.MagnitudeXY().CompareTo(other.MagnitudeXY());

    public static int CompareMagnitudeXZ(this Vector3 vector, Vector3 other) => vector.MagnitudeXZ().CompareTo(other.MagnitudeXZ());

    public static int CompareMagnitudeYZ(this Vector3 vector, Vector3 other) => vector.MagnitudeYZ().CompareTo(other.MagnitudeYZ());

    public static Vector3 NormalizeXY(this Vector3 vector) => new Vector3(XY(vector), 0).Normalized();

    public static Vector3 NormalizeXZ(this Vector3 vector) => new Vector3(XZ(vector), 0).Normalized();

    public static Vector3 NormalizeYZ(this Vector3 vector) => new Vector3(YZ(vector), 0).Normalized();

    /// <summary>Rotates a vector by three angles: first around Z, then X, then Y.</summary>
    public static Vector3 RotateXYZ(this Vector3 vector, float eulerX, float eulerY, float eulerZ) =>
        Vector3.Transform(vector, Maths.FromEuler(new(eulerX, eulerY, eulerZ)));

    public static Vector3 RotateXY(this Vector3 vector, float eulerX, float eulerY) => vector.RotateXYZ(eulerX, eulerY, 0);

    public static Vector3 RotateXZ(this Vector3 vector, float eulerX, float eulerZ) => vector.RotateXYZ(eulerX, 0, eulerZ);

    public static Vector3 RotateYZ(this Vector3 vector, float eulerY, float eulerZ) => vector.RotateXYZ(0, eulerY, eulerZ);

    public static Vector3 RotateX(this Vector3 vector, float eulerX) => vector.RotateXYZ(eulerX, 0, 0);

    public static Vector3 RotateY(this Vector3 vector, float eulerY) => vector.RotateXYZ(0, eulerY, 0);

    public static Vector3 RotateZ(this Vector3 vector, float eulerZ) => vector.RotateXYZ(0, 0, eulerZ);

    public static Vector3 ApplyRotateXYZ(ref this Vector3 vector, float eulerX, float eulerY, float eulerZ) =>
        vector = vector.RotateXYZ(eulerX, eulerY, eulerZ);

    public static Vector3 ApplyRotateXY(ref this Vector3 vector, float eulerX, float eulerY) => vector.ApplyRotateXYZ(eulerX, eulerY, 0);

    public static Vector3 ApplyRotateXZ(ref this Vector3 vector, float eulerX, float eulerZ) => vector.ApplyRotateXYZ(eulerX, 0, eulerZ);

    public static Vector3 ApplyRotateYZ(ref this Vector3 vector, float eulerY, float eulerZ) => vector.ApplyRotateXYZ(0, eulerY, eulerZ);

    public static Vector3 ApplyRotateX(ref this Vector3 vector, float eulerX) => vector.ApplyRotateXYZ(eulerX, 0, 0);

    public static Vector3 ApplyRotateY(ref this Vector3 vector, float eulerY) => vector.ApplyRotateXYZ(0, eulerY, 0);

    public static Vector3 ApplyRotateZ(ref this Vector3 vector, float eulerZ) => vector.ApplyRotateXYZ(0, 0, eulerZ);

    public static Vector3 RotateAround(this Vector3 vector, float angle, Vector3 axis) => Vector3.Transform(vector, Maths.AngleAxis(angle, axis));

    static Vector2 XY(Vector3 vector) => new(vector.X, vector.Y);

    static Vector2 XZ(Vector3 vector) => new(vector.X, vector.Z);

    static Vector2 YZ(Vector3 vector) => new(vector.Y, vector.Z);
}
