// Turns in degrees, as all tables write them: yaw to the left, pitch backwards, roll to the left; rolled first, yawed last.
namespace Korvel.Engine.Shapes;

using Color = System.Numerics.Vector3;
using Ink = System.Numerics.Vector4;

public static class Angles
{
    public static Matrix4x4 Turn(float yaw, float pitch = 0, float roll = 0) => Matrix4x4.CreateFromYawPitchRoll(
        float.DegreesToRadians(yaw), float.DegreesToRadians(pitch), float.DegreesToRadians(roll));
}
