// Holds bodies together. A joint goes with either of its bodies.
using Jitter2;
using Jitter2.Dynamics.Constraints;
using Jitter2.LinearMath;
using Body = Jitter2.Dynamics.RigidBody;

namespace Korvel.Engine;

public static class Joints
{
    /// <summary>They turn against each other about a point, no further from how they are now than so many degrees.</summary>
    /// <param name="axis">Of the second body: the way in which it lies.</param>
    public static void Ball(RigidBody one, RigidBody other, Vector3 at, Vector3 axis, float widest)
    {
        var world = Host.Current.Store<Physics>().World;
        world.CreateConstraint<BallSocket>(one.Inner, other.Inner).Initialize(Of(at));
        world.CreateConstraint<ConeLimit>(one.Inner, other.Inner).Initialize(Of(axis), AngularLimit.FromDegree(0, widest));
    }

    /// <summary>Like a knee: the second body folds toward one side of the first, and never the other way.</summary>
    /// <param name="axis">About which it folds.</param>
    /// <param name="side">Of the first body: where it folds to.</param>
    /// <param name="way">Of the second body: from the joint to its end.</param>
    public static void Hinge(RigidBody one, RigidBody other, Vector3 at, Vector3 axis, Vector3 side, Vector3 way) =>
        Hinge(Host.Current.Store<Physics>().World, one.Inner, other.Inner, at, axis, side, way);

    internal static void Hinge(World world, Body one, Body other, Vector3 at, Vector3 axis, Vector3 side, Vector3 way)
    {
        world.CreateConstraint<BallSocket>(one, other).Initialize(Of(at));
        world.CreateConstraint<HingeAngle>(one, other).Initialize(Of(axis), AngularLimit.Full);
        world.CreateConstraint<ConeLimit>(one, other).Initialize(Of(side), Of(way), AngularLimit.FromDegree(3, 92));
    }

    static JVector Of(Vector3 vector) => new(vector.X, vector.Y, vector.Z);
}
