// Shapes that rays and overlaps meet. A collider stands where its object is: on a moving bone it moves with the bone.
using System.Numerics;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Korvel.Engine;

public abstract class Collider : Component
{
    Vector3 _position, _scale;
    Quaternion _rotation;
    RigidBodyShape? _shape;

    /// <summary>Middle of the shape, in the object's own space.</summary>
    [Authored] public Vector3 Centre;

    /// <summary>An area that only notices; queries pass through it.</summary>
    [Authored] public bool IsTrigger;

    /// <summary>The body it moves with, on its object or above it.</summary>
    public RigidBody? AttachedBody => GetComponentInParent<RigidBody>();

    public Box Bounds
    {
        get
        {
            var extents = Vector3.Zero;
            for (int corner = 0; corner < 4; corner++)
                extents = Vector3.Max(extents, Vector3.Abs(Transform.ToWorldVector(
                    HalfSize * new Vector3((corner & 1) * 2 - 1, (corner & 2) - 1, 1))));
            var centre = Transform.ToWorldPoint(Centre);
            return new(centre - extents, centre + extents);
        }
    }

    internal Jitter2.Dynamics.RigidBody? Body { get; private set; }

    /// <summary>Half the size of the box around the shape, in the object's own space.</summary>
    protected abstract Vector3 HalfSize { get; }

    protected abstract RigidBodyShape MakeShape(Vector3 scale);

    /// <summary>The point of the shape that is nearest to a point; the point itself where it lies inside.</summary>
    public virtual Vector3 ClosestPoint(Vector3 point)
    {
        var local = Transform.ToLocalPoint(point) - Centre;
        return Transform.ToWorldPoint(Vector3.Clamp(local, -HalfSize, HalfSize) + Centre);
    }

    protected internal override void OnEnabled()
    {
        var physics = Host.Current.Store<Physics>();
        Body = physics.World.CreateRigidBody();
        Body.MotionType = MotionType.Static;
        Body.Tag = this;
        physics.Colliders.Add(this);
        Place(force: true);
    }

    protected internal override void OnDisabled()
    {
        if (Body == null || !Host.Exists)
            return;
        var physics = Host.Current.Store<Physics>();
        physics.Colliders.Remove(this);
        physics.World.Remove(Body);
        (Body, _shape) = (null, null);
    }

    /// <summary>Brings the shape to where the object is now.</summary>
    internal void Place(bool force = false)
    {
        var transform = Transform;
        var (position, rotation, scale) = (transform.Position, transform.Rotation, transform.WorldScale);
        if (!force && position == _position && rotation == _rotation && scale == _scale)
            return;
        if (_shape == null || scale != _scale)
        {
            if (_shape != null)
                Body!.RemoveShape(_shape);
            _shape = MakeShape(Vector3.Abs(scale));
            Body!.AddShape(_shape, MassInertiaUpdateMode.Preserve);
        }
        (_position, _rotation, _scale) = (position, rotation, scale);
        var centre = transform.ToWorldPoint(Centre);
        Body!.Position = new JVector(centre.X, centre.Y, centre.Z);
        var turn = rotation.LengthSquared() < 1e-6f ? Quaternion.Identity : Quaternion.Normalize(rotation);
        Body.Orientation = new JQuaternion(turn.X, turn.Y, turn.Z, turn.W);
    }
}

public sealed class BoxCollider : Collider
{
    [Authored] public Vector3 Size = Vector3.One;

    protected override Vector3 HalfSize => Size / 2;

    protected override RigidBodyShape MakeShape(Vector3 scale)
    {
        var size = Vector3.Max(Size * scale, new(0.001f));
        return new BoxShape(size.X, size.Y, size.Z);
    }
}

public sealed class SphereCollider : Collider
{
    [Authored] public float Radius = 0.5f;

    protected override Vector3 HalfSize => new(Radius);

    public override Vector3 ClosestPoint(Vector3 point)
    {
        var centre = Transform.ToWorldPoint(Centre);
        float radius = Radius * Transform.WorldScale.X;
        var way = point - centre;
        return way.Length() <= radius ? point : centre + Vector3.Normalize(way) * radius;
    }

    protected override RigidBodyShape MakeShape(Vector3 scale) => new SphereShape(Radius * MathF.Max(scale.X, MathF.Max(scale.Y, scale.Z)));
}

/// <summary>Upright along the object's y axis; the height includes both round ends.</summary>
public sealed class CapsuleCollider : Collider
{
    [Authored] public float Radius = 0.3f, Height = 1.8f;

    protected override Vector3 HalfSize => new(Radius, MathF.Max(Height / 2, Radius), Radius);

    protected override RigidBodyShape MakeShape(Vector3 scale)
    {
        float radius = Radius * MathF.Max(scale.X, scale.Z);
        return new CapsuleShape(radius, MathF.Max(Height * scale.Y - radius * 2, 0.001f));
    }
}

/// <summary>What the vector given to a body means; the last two do not count its mass.</summary>
public enum ForceMode
{
    Force = 0, Impulse = 1, VelocityChange = 2, Acceleration = 5,
}

/// <summary>
/// Moves its object by the laws of physics while it is not kinematic; a kinematic one follows its object. It takes its
/// shape from the colliders on its object.
/// </summary>
public sealed class RigidBody : Component
{
    Jitter2.Dynamics.RigidBody? _body;

    [Authored] public bool IsKinematic;
    [Authored] public float Mass = 1;

    public Vector3 Velocity
    {
        get => _body is { } body ? new(body.Velocity.X, body.Velocity.Y, body.Velocity.Z) : default;
        set { if (_body is { } body) body.Velocity = new(value.X, value.Y, value.Z); }
    }

    public Vector3 Position
    {
        get => Transform.Position;
        set
        {
            Transform.Position = value;
            if (_body is { } body)
                body.Position = new(value.X, value.Y, value.Z);
        }
    }

    public Quaternion Rotation
    {
        get => Transform.Rotation;
        set
        {
            Transform.Rotation = value;
            if (_body is { } body)
                body.Orientation = new(value.X, value.Y, value.Z, value.W);
        }
    }

    /// <summary>Forces and accelerations last one physics step. A kinematic body ignores all of them.</summary>
    public void AddForce(Vector3 force, ForceMode mode = ForceMode.Force)
    {
        if (_body is not { } body || IsKinematic)
            return;
        body.MotionType = MotionType.Dynamic;       // it may have become free just now
        if (mode is ForceMode.Impulse or ForceMode.VelocityChange)
            Velocity += mode == ForceMode.Impulse ? force / Mass : force;
        else
            body.AddForce(ToBody(mode == ForceMode.Acceleration ? force * Mass : force));
    }

    public void AddTorque(Vector3 torque, ForceMode mode = ForceMode.Force)
    {
        if (_body is not { } body || IsKinematic)
            return;
        body.MotionType = MotionType.Dynamic;       // it may have become free just now
        if (mode is ForceMode.VelocityChange or ForceMode.Acceleration)
            body.AngularVelocity += ToBody(mode == ForceMode.Acceleration ? torque * Clock.PhysicsStep : torque);
        else
            body.Torque += ToBody(mode == ForceMode.Impulse ? torque / Clock.PhysicsStep : torque);
    }

    static Jitter2.LinearMath.JVector ToBody(Vector3 vector) => new(vector.X, vector.Y, vector.Z);

    protected internal override void OnEnabled()
    {
        var physics = Host.Current.Store<Physics>();
        _body = physics.World.CreateRigidBody();
        _body.Tag = this;
        var bounds = GetComponent<Collider>() is { } collider ? collider.Bounds : new Box(Transform.Position - new Vector3(0.1f), Transform.Position + new Vector3(0.1f));
        var size = Vector3.Max(bounds.Size, new(0.02f));
        _body.AddShape(new BoxShape(size.X, size.Y, size.Z));
        _body.SetMassInertia(Mass);
        var at = Transform.Position;
        _body.Position = new(at.X, at.Y, at.Z);
        _body.BeginCollide += contact => physics.NoteBump(this, contact);
        physics.Bodies.Add(this);
    }

    protected internal override void OnDisabled()
    {
        if (_body == null || !Host.Exists)
            return;
        var physics = Host.Current.Store<Physics>();
        physics.Bodies.Remove(this);
        physics.World.Remove(_body);
        _body = null;
    }

    internal void Before()
    {
        _body!.MotionType = IsKinematic ? MotionType.Kinematic : MotionType.Dynamic;
        if (IsKinematic)
            _body.Position = new(Transform.Position.X, Transform.Position.Y, Transform.Position.Z);
    }

    internal void After()
    {
        if (IsKinematic)
            return;
        var (at, turn) = (_body!.Position, _body.Orientation);
        Transform.Position = new(at.X, at.Y, at.Z);
        Transform.Rotation = new(turn.X, turn.Y, turn.Z, turn.W);
    }
}
