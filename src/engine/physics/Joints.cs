// Connects rigid bodies. A joint disappears together with either of its bodies.
using Jitter2;
using Jitter2.Dynamics.Constraints;
using Jitter2.LinearMath;
using Body = Jitter2.Dynamics.RigidBody;

namespace Korvel.Engine;

public static class Joints
{
    /// <summary>How fast a joint stretches that is bent too far, from 0 to 1. The value is low, so that crouching figures do not jerk as they fall.</summary>
    const float Stretch = 0.04f;

    /// <summary>Connects two bodies at a point, like a shoulder.</summary>
    /// <param name="straight">What <paramref name="direction"/> would be if the joint were not bent.</param>
    /// <param name="direction">The current direction from the joint to the other end of the second body.</param>
    /// <param name="widest">Degrees by which the joint can bend.</param>
    public static void Ball(RigidBody one, RigidBody other, Vector3 at, Vector3 straight, Vector3 direction, float widest) =>
        Ball(Host.Current.Store<Physics>().World, one.Inner, other.Inner, at, straight, direction, widest);

    /// <summary>Connects two bodies at a point, like a knee. The second body can fold to one side only.</summary>
    /// <param name="axis">The axis around which the second body folds, by positive angles.</param>
    /// <inheritdoc cref="Ball(RigidBody, RigidBody, Vector3, Vector3, Vector3, float)"/>
    public static void Hinge(RigidBody one, RigidBody other, Vector3 at, Vector3 axis, Vector3 straight, Vector3 direction, float widest) =>
        Hinge(Host.Current.Store<Physics>().World, one.Inner, other.Inner, at, axis, straight, direction, widest);

    internal static void Hinge(World world, Body one, Body other, Vector3 at, Vector3 axis, Vector3 straight, Vector3 direction, float widest)
    {
        var middle = Vector3.Transform(straight, Maths.AngleAxis(widest / 2, axis));
        Ball(world, one, other, at, middle, direction, widest / 2);
        world.CreateConstraint<HingeAngle>(one, other).Initialize(Of(axis), AngularLimit.Full);
    }

    static void Ball(World world, Body one, Body other, Vector3 at, Vector3 middle, Vector3 direction, float widest)
    {
        world.CreateConstraint<BallSocket>(one, other).Initialize(Of(at));
        var limit = world.CreateConstraint<ConeLimit>(one, other);
        limit.Initialize(Of(middle), Of(direction), AngularLimit.FromDegree(0, widest));
        limit.Bias = Stretch;
    }

    static JVector Of(Vector3 vector) => new(vector.X, vector.Y, vector.Z);
}
