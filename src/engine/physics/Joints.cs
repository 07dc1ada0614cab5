// Connects rigid bodies. A joint disappears together with either of its bodies.
using Jitter2;
using Jitter2.Dynamics.Constraints;
using Jitter2.LinearMath;
using Body = Jitter2.Dynamics.RigidBody;

namespace Korvel.Engine;

public static class Joints
{
    /// <summary>Connects two bodies at a point, like a shoulder.</summary>
    /// <param name="axis">The direction in which the second body points.</param>
    /// <param name="widest">Degrees by which the second body can turn away from the axis.</param>
    public static void Ball(RigidBody one, RigidBody other, Vector3 at, Vector3 axis, float widest)
    {
        var world = Host.Current.Store<Physics>().World;
        world.CreateConstraint<BallSocket>(one.Inner, other.Inner).Initialize(Of(at));
        world.CreateConstraint<ConeLimit>(one.Inner, other.Inner).Initialize(Of(axis), AngularLimit.FromDegree(0, widest));
    }

    /// <summary>Connects two bodies at a point, like a knee. The second body can fold to one side only.</summary>
    /// <param name="axis">The axis around which the second body turns.</param>
    /// <param name="side">The direction in which the second body folds, such as backwards for a knee.</param>
    /// <param name="direction">The direction from the joint to the other end of the second body.</param>
    public static void Hinge(RigidBody one, RigidBody other, Vector3 at, Vector3 axis, Vector3 side, Vector3 direction) =>
        Hinge(Host.Current.Store<Physics>().World, one.Inner, other.Inner, at, axis, side, direction);

    internal static void Hinge(World world, Body one, Body other, Vector3 at, Vector3 axis, Vector3 side, Vector3 direction)
    {
        world.CreateConstraint<BallSocket>(one, other).Initialize(Of(at));
        world.CreateConstraint<HingeAngle>(one, other).Initialize(Of(axis), AngularLimit.Full);
        world.CreateConstraint<ConeLimit>(one, other).Initialize(Of(side), Of(direction), AngularLimit.FromDegree(3, 92));
    }

    static JVector Of(Vector3 vector) => new(vector.X, vector.Y, vector.Z);
}
