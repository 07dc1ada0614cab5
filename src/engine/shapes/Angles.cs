// Rotations in content tables, in degrees. Positive angles turn to the left (yaw), tilt backwards (pitch) and tilt to the left (roll).
// Roll is applied first, yaw last.
namespace Korvel.Engine.Shapes;

public static class Angles
{
    public static Matrix4x4 Turn(float yaw, float pitch = 0, float roll = 0) => Matrix4x4.CreateFromYawPitchRoll(
        float.DegreesToRadians(yaw), float.DegreesToRadians(pitch), float.DegreesToRadians(roll));

    public static Matrix4x4 Turn(Vector3 angles) => Turn(angles.X, angles.Y, angles.Z);

    /// <summary>Returns yaw, pitch and roll of a rotation.</summary>
    public static Vector3 Of(in Matrix4x4 turn) => new Vector3(
        MathF.Atan2(turn.M31, turn.M33), MathF.Asin(Math.Clamp(-turn.M32, -1, 1)), MathF.Atan2(turn.M12, turn.M22)) * (180 / MathF.PI);
}
