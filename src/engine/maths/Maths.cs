// Geometry in left-handed coordinates, with y up and z forward. Angles are in degrees. Scripts and levels depend on the exact
// results, even on those for zero vectors.

namespace Korvel.Engine;

public static class Maths
{
    public const float DegreesToRadians = MathF.PI / 180, RadiansToDegrees = 180 / MathF.PI;

    /// <summary>Returns a point on a smooth curve from start to end. The points previous and next decide how the curve bends.</summary>
    public static Vector3 CatmullRom(Vector3 previous, Vector3 start, Vector3 end, Vector3 next, float part) =>
        start + part / 2 * (end - previous + part * (2 * previous - 5 * start + 4 * end - next + part * (3 * start - previous - 3 * end + next)));

    public static float Clamp01(float value) => value < 0 ? 0 : value > 1 ? 1 : value;

    public static float Lerp(float from, float to, float factor) => from + (to - from) * Clamp01(factor);

    public static Vector2 Lerp(Vector2 from, Vector2 to, float factor) => from + (to - from) * Clamp01(factor);

    public static Vector3 Lerp(Vector3 from, Vector3 to, float factor) => from + (to - from) * Clamp01(factor);

    /// <summary>Returns where a value lies between two others, from 0 to 1.</summary>
    public static float InverseLerp(float from, float to, float value) => from == to ? 0 : Clamp01((value - from) / (to - from));

    /// <summary>Moves a value toward another by at most <paramref name="step"/>. A negative step moves it away.</summary>
    public static float MoveToward(float from, float to, float step) =>
        MathF.Abs(to - from) <= step ? to : from + MathF.Sign(to - from) * step;

    public static Vector3 MoveToward(Vector3 from, Vector3 to, float step)
    {
        var difference = to - from;
        float length = difference.Length();
        bool isWithinStep = step >= 0 && length <= step;
        return length == 0 || isWithinStep ? to : from + difference / length * step;
    }

    public static float Sign(float value) => value >= 0 ? 1 : -1;

    /// <summary>Like %, but the result is never negative.</summary>
    public static float Repeat(float value, float length) => Math.Clamp(value - MathF.Floor(value / length) * length, 0, length);

    /// <summary>Returns the shortest turn from one angle to another, from −180 to 180.</summary>
    public static float DeltaAngle(float from, float to)
    {
        float delta = Repeat(to - from, 360);
        return delta > 180 ? delta - 360 : delta;
    }

    /// <summary>Returns the vector with a length of 1, or zero if it is too short to have a direction.</summary>
    public static Vector3 Normalized(this Vector3 vector)
    {
        float length = vector.Length();
        return length > 1e-5f ? vector / length : Vector3.Zero;
    }

    /// <summary>Whether two points are closer than 0.01 mm. Scripts compare vectors in this way.</summary>
    public static bool Same(Vector3 a, Vector3 b) => (a - b).LengthSquared() < 9.9999994e-11f;

    public static float Angle(Vector3 a, Vector3 b)
    {
        float lengths = MathF.Sqrt(a.LengthSquared() * b.LengthSquared());
        return lengths < 1e-15f ? 0 : MathF.Acos(Math.Clamp(Vector3.Dot(a, b) / lengths, -1, 1)) * RadiansToDegrees;
    }

    /// <summary>Returns the angle from a to b. If the axis points up, a turn to the right is positive.</summary>
    public static float SignedAngle(Vector3 a, Vector3 b, Vector3 axis) =>
        Angle(a, b) * Sign(Vector3.Dot(axis, Vector3.Cross(a, b)));

    public static Vector3 ProjectOnPlane(Vector3 vector, Vector3 normal)
    {
        float length = normal.LengthSquared();
        return length < float.Epsilon ? vector : vector - normal * (Vector3.Dot(vector, normal) / length);
    }

    public static Quaternion AngleAxis(float angle, Vector3 axis) =>
        axis.LengthSquared() < 1e-12f ? Quaternion.Identity
            : Quaternion.CreateFromAxisAngle(Vector3.Normalize(axis), angle * DegreesToRadians);

    /// <summary>Returns a rotation from three angles. It turns around z first, then around x, then around y.</summary>
    public static Quaternion FromEuler(Vector3 angles)
    {
        angles *= DegreesToRadians;
        return Quaternion.CreateFromYawPitchRoll(angles.Y, angles.X, angles.Z);
    }

    /// <summary>Returns the three angles of a rotation, from 0 to 360.</summary>
    public static Vector3 ToEuler(Quaternion rotation)
    {
        rotation = rotation.LengthSquared() < 1e-12f ? Quaternion.Identity : Quaternion.Normalize(rotation);
        var right = Vector3.Transform(Vector3.UnitX, rotation);
        var up = Vector3.Transform(Vector3.UnitY, rotation);
        var forward = Vector3.Transform(Vector3.UnitZ, rotation);
        float x = MathF.Asin(Math.Clamp(-forward.Y, -1, 1));
        bool upright = MathF.Abs(forward.Y) < 0.999999f;
        float y = upright ? MathF.Atan2(forward.X, forward.Z) : MathF.Atan2(-right.Z, right.X);
        float z = upright ? MathF.Atan2(right.Y, up.Y) : 0;
        return new(Positive(x), Positive(y), Positive(z));

        static float Positive(float radians)
        {
            float degrees = radians * RadiansToDegrees;
            return degrees < -0.0001f * RadiansToDegrees ? degrees + 360 : degrees;     // a rounding error below 0 must not become 360
        }
    }

    public static Quaternion LookRotation(Vector3 forward, Vector3? up = null)
    {
        forward = forward.Normalized();
        if (forward == Vector3.Zero)
            return Quaternion.Identity;
        var right = Vector3.Cross(up ?? Vector3.UnitY, forward).Normalized();
        if (right == Vector3.Zero)
            right = MathF.Abs(forward.Y) > 0.9f ? Vector3.UnitX : Vector3.Cross(Vector3.UnitY, forward).Normalized();
        var top = Vector3.Cross(forward, right);
        return Quaternion.CreateFromRotationMatrix(new Matrix4x4(
            right.X, right.Y, right.Z, 0, top.X, top.Y, top.Z, 0, forward.X, forward.Y, forward.Z, 0, 0, 0, 0, 1));
    }

    /// <summary>Rotates a vector. A quaternion of four zeros, which scripts can create, leaves it unchanged.</summary>
    public static Vector3 Turned(this Vector3 vector, Quaternion rotation)
    {
        var axis = new Vector3(rotation.X, rotation.Y, rotation.Z);
        return vector + 2 * Vector3.Cross(axis, Vector3.Cross(axis, vector) + rotation.W * vector);
    }

    /// <summary>Returns the shortest rotation from one direction to another.</summary>
    public static Quaternion FromTo(Vector3 from, Vector3 to)
    {
        (from, to) = (from.Normalized(), to.Normalized());
        if (from == Vector3.Zero || to == Vector3.Zero)
            return Quaternion.Identity;
        float dot = Vector3.Dot(from, to);
        if (dot < -0.999999f)
        {
            var aside = Vector3.Cross(from, MathF.Abs(from.X) < 0.9f ? Vector3.UnitX : Vector3.UnitY).Normalized();
            return new Quaternion(aside, 0);
        }
        return Quaternion.Normalize(new Quaternion(Vector3.Cross(from, to), 1 + dot));
    }

    public static float Angle(Quaternion a, Quaternion b)
    {
        float dot = MathF.Abs(Quaternion.Dot(a, b));
        return dot > 0.999999f ? 0 : 2 * MathF.Acos(MathF.Min(dot, 1)) * RadiansToDegrees;
    }

    public static Quaternion Lerp(Quaternion from, Quaternion to, float factor) => Quaternion.Lerp(from, to, Clamp01(factor));

    public static Quaternion Slerp(Quaternion from, Quaternion to, float factor) => Quaternion.Slerp(from, to, Clamp01(factor));

    public static Quaternion RotateToward(Quaternion from, Quaternion to, float degrees)
    {
        float angle = Angle(from, to);
        return angle == 0 ? to : Quaternion.Slerp(from, to, MathF.Min(1, degrees / angle));
    }

    public static Vector3 WithY(this Vector3 vector, float y) => new(vector.X, y, vector.Z);
}
