// Vectors, rotations and colors in scripts. A method named set_NAME returns a changed copy.
namespace Korvel.Vosk.Bindings;

[Natives("Vector2")]
public static class Vector2Members
{
    public static float x(Vector2 self) => self.X;

    public static Vector2 set_x(Vector2 self, float x) => self with { X = x };

    public static float y(Vector2 self) => self.Y;

    public static Vector2 set_y(Vector2 self, float y) => self with { Y = y };

    public static float magnitude(Vector2 self) => self.Length();

    public static float sqrMagnitude(Vector2 self) => self.LengthSquared();

    public static Vector2 normalized(Vector2 self) => self.Length() is > 1e-5f and var length ? self / length : default;

    [Named("Mult", "*")]
    public static Vector2 Mult(Vector2 self, float v) => self * v;

    [Named("Add", "+")]
    public static Vector2 Add(Vector2 self, Vector2 v) => self + v;
}

[Natives("Vector3")]
public static class Vector3Members
{
    public static float x(Vector3 self) => self.X;

    public static Vector3 set_x(Vector3 self, float x) => self with { X = x };

    public static float y(Vector3 self) => self.Y;

    public static Vector3 set_y(Vector3 self, float y) => self with { Y = y };

    public static float z(Vector3 self) => self.Z;

    public static Vector3 set_z(Vector3 self, float z) => self with { Z = z };

    public static float magnitude(Vector3 self) => self.Length();

    public static float sqrMagnitude(Vector3 self) => self.LengthSquared();

    public static Vector3 normalized(Vector3 self) => self.Normalized();

    [Named("Equals", "==")]
    public static bool Equals(Vector3 self, Vector3 v) => Maths.Same(self, v);

    [Named("Add", "+")]
    public static Vector3 Add(Vector3 self, Vector3 v) => self + v;

    [Named("Sub", "-")]
    public static Vector3 Sub(Vector3 self, Vector3 v) => self - v;

    [Named("Mult", "*")]
    public static Vector3 Mult(Vector3 self, float v) => self * v;

    public static Vector2 ToVector2(Vector3 self) => new(self.X, self.Y);

    public static float Angle(Vector3 self, Vector3 v) => Maths.Angle(self, v);

    public static float SignedAngle(Vector3 self, Vector3 v, Vector3 axis) => Maths.SignedAngle(self, v, axis);

    public static Vector3 ProjectOnPlane(Vector3 self, Vector3 planeNormal) => Maths.ProjectOnPlane(self, planeNormal);

    public static Vector3 RotateAround(Vector3 self, float angle, Vector3 axis) => Vector3.Transform(self, Maths.AngleAxis(angle, axis));
}

[Natives("Quaternion")]
public static class QuaternionMembers
{
    public static Vector3 eulerAngles(Quaternion self) => Maths.ToEuler(self);

    public static Quaternion set_eulerAngles(Quaternion self, Vector3 angles) => Maths.FromEuler(angles);

    public static float x(Quaternion self) => self.X;

    public static Quaternion set_x(Quaternion self, float x) => self with { X = x };

    public static float y(Quaternion self) => self.Y;

    public static Quaternion set_y(Quaternion self, float y) => self with { Y = y };

    public static float z(Quaternion self) => self.Z;

    public static Quaternion set_z(Quaternion self, float z) => self with { Z = z };

    public static float w(Quaternion self) => self.W;

    public static Quaternion set_w(Quaternion self, float w) => self with { W = w };

    /// <summary>Combines two rotations. Scripts can also write a + b or a * b.</summary>
    [Named("Add", "+", "Mult", "*")]
    public static Quaternion Mult(Quaternion self, Quaternion v) => self * v;

    public static Quaternion SetZ(Quaternion self, float z) => Maths.FromEuler(Maths.ToEuler(self) with { Z = z });
}

[Natives("Color")]
public static class ColorMembers
{
    public static float r(Color self) => self.R;

    public static Color set_r(Color self, float r) => self with { R = r };

    public static float g(Color self) => self.G;

    public static Color set_g(Color self, float g) => self with { G = g };

    public static float b(Color self) => self.B;

    public static Color set_b(Color self, float b) => self with { B = b };

    public static float a(Color self) => self.A;

    public static Color set_a(Color self, float a) => self with { A = a };

    [Named("Equals", "==")]
    public static bool Equals(Color self, Color v) => (ToVector(self) - ToVector(v)).LengthSquared() < 9.9999994e-11f;

    [Named("Add", "+")]
    public static Color Add(Color self, Color v) => new(self.R + v.R, self.G + v.G, self.B + v.B, self.A + v.A);

    [Named("Sub", "-")]
    public static Color Sub(Color self, Color v) => new(self.R - v.R, self.G - v.G, self.B - v.B, self.A - v.A);

    static Vector4 ToVector(Color color) => new(color.R, color.G, color.B, color.A);
}

[Natives]
public static class GeometryNatives
{
    public static Vector2 NewVector2(float x, float y) => new(x, y);

    public static Vector2 Vector2_one() => Vector2.One;

    public static Vector3 NewVector3(float x, float y, float z) => new(x, y, z);

    public static Vector3 Vector3_zero() => Vector3.Zero;

    public static Vector3 Vector3_forward() => Vector3.UnitZ;

    public static Vector3 Vector3_back() => -Vector3.UnitZ;

    public static Vector3 Vector3_left() => -Vector3.UnitX;

    public static Vector3 Vector3_right() => Vector3.UnitX;

    public static Vector3 Vector3_up() => Vector3.UnitY;

    public static Vector3 Vector3_down() => -Vector3.UnitY;

    public static Vector3 Vector3_one() => Vector3.One;

    public static Quaternion Vector3_ToLook(Vector3 v) => Maths.LookRotation(v);

    public static Vector3 Vector3_ToXZ(Vector3 v) => v.WithY(0);

    public static Vector3 Vector3_Lerp(Vector3 a, Vector3 b, float t) => Maths.Lerp(a, b, t);

    public static Vector3 Vector3_MoveTowards(Vector3 v1, Vector3 v2, float maxDistance) => Maths.MoveToward(v1, v2, maxDistance);

    public static float Vector3_Distance(Vector3 a, Vector3 b) => Vector3.Distance(a, b);

    public static Vector3 ConfToVector3(ConfVec3 config) => config.GetVector();

    public static Quaternion Quaternion_AngleAxisQuaternion(float f, Vector3 v) => Maths.AngleAxis(f, v);

    public static Vector3 MultiplyQuaternionByVector(Quaternion q, Vector3 v) => v.Turned(q);

    public static Quaternion Quaternion_Lerp(Quaternion a, Quaternion b, float t) => Maths.Lerp(a, b, t);

    public static Quaternion Quaternion_Slerp(Quaternion a, Quaternion b, float t) => Maths.Slerp(a, b, t);

    public static Quaternion Quaternion_RotateTowards(Quaternion a, Quaternion b, float maxAngle) => Maths.RotateToward(a, b, maxAngle);

    public static Quaternion Quaternion_LookRotation(Vector3 forward, Vector3 upwards) => Maths.LookRotation(forward, upwards);

    public static float Quaternion_Angle(Quaternion a, Quaternion b) => Maths.Angle(a, b);

    public static Quaternion Quaternion_Inverse(Quaternion a) => Quaternion.Inverse(a);

    /// <summary>Makes a rotation from three angles in degrees.</summary>
    public static Quaternion NewQuaternion(float x, float y, float z) => Maths.FromEuler(new(x, y, z));

    public static Quaternion Quaternion_identity() => Quaternion.Identity;

    public static Color NewColor(float r, float g, float b, float a) => new(r, g, b, a);

    public static Color Color_red() => new(1, 0, 0);

    public static Color Color_green() => new(0, 1, 0);

    public static Color Color_yellow() => new(1, 235 / 255f, 4 / 255f);

    public static Color Color_blue() => new(0, 0, 1);

    public static Color Color_magenta() => new(1, 0, 1);

    public static Color Color_white() => Color.White;
}
