// The shapes that rays hit and rigid bodies touch. A collider follows its object, such as a bone of a moving unit.
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Korvel.Engine;

public abstract class Collider : Component
{
    static readonly int Ground = Layers.IndexOf("Ground");

    Vector3 _position, _scale, _halfSize, _center;
    Quaternion _rotation;
    RigidBodyShape? _shape;
    RigidBody? _bodyAbove;

    /// <summary>Center of the shape, relative to the object.</summary>
    [Authored] public Vector3 Center;

    /// <summary>Whether the collider only reports what enters it.</summary>
    [Authored] public bool IsTrigger;

    public RigidBody? AttachedBody => GetComponentInParent<RigidBody>();

    public Box Bounds
    {
        get
        {
            var extents = Vector3.Zero;
            for (int corner = 0; corner < 4; corner++)
                extents = Vector3.Max(extents, Vector3.Abs(Transform.ToWorldVector(
                    HalfSize * new Vector3((corner & 1) * 2 - 1, (corner & 2) - 1, 1))));
            var center = Transform.ToWorldPoint(Center);
            return new(center - extents, center + extents);
        }
    }

    internal Jitter2.Dynamics.RigidBody? Body { get; private set; }

    /// <summary>Half the size of the box around the shape, before the object's scale is applied.</summary>
    protected abstract Vector3 HalfSize { get; }

    protected abstract RigidBodyShape MakeShape(Vector3 scale);

    /// <summary>Returns the point of the shape that is nearest to the given one. A point inside the shape is returned unchanged.</summary>
    public virtual Vector3 ClosestPoint(Vector3 point)
    {
        var local = Transform.ToLocalPoint(point) - Center;
        return Transform.ToWorldPoint(Vector3.Clamp(local, -HalfSize, HalfSize) + Center);
    }

    protected internal override void OnEnabled()
    {
        var physics = Host.Current.Store<Physics>();
        Body = physics.World.CreateRigidBody();
        Body.MotionType = MotionType.Static;
        Body.Tag = this;
        if (Object.Layer == Ground)
            Physics.MakeRoom(Body, contacts: 400);          // all fallen bodies touch the ground, so it has many contacts
        physics.Colliders.Add(this);
        Follow(force: true);
        _bodyAbove = AttachedBody;
        _bodyAbove?.Reshape();
    }

    protected internal override void OnDisabled()
    {
        if (Body == null || !Host.Exists)
            return;
        var physics = Host.Current.Store<Physics>();
        physics.Colliders.Remove(this);
        physics.World.Remove(Body);
        Body = null;
        _shape = null;
        _bodyAbove?.Reshape();
    }

    protected internal override void OnDestroyed()
    {
        if (Host.Exists)
            Host.Current.Store<Physics>().Forget(this);
    }

    /// <summary>Returns the shape relative to the rigid body that it is a part of.</summary>
    internal RigidBodyShape ShapeFor(Transform body)
    {
        var back = Quaternion.Conjugate(body.Rotation);
        var middle = (Transform.ToWorldPoint(Center) - body.Position).Turned(back);
        var turn = back * Transform.Rotation;
        return new TransformedShape(MakeShape(Vector3.Abs(Transform.WorldScale)), new JVector(middle.X, middle.Y, middle.Z),
            JMatrix.CreateFromQuaternion(new JQuaternion(turn.X, turn.Y, turn.Z, turn.W)));
    }

    /// <summary>Moves the shape to the current position of the object.</summary>
    internal void Follow(bool force = false)
    {
        var transform = Transform;
        var position = transform.Position;
        var rotation = transform.Rotation;
        var scale = transform.WorldScale;
        // The scale of a moving bone varies a little because of rounding. That must not create a new shape in each frame.
        bool isResized = Vector3.DistanceSquared(scale, _scale) > 1e-8f || HalfSize != _halfSize;
        bool isMoved = position != _position || rotation != _rotation || Center != _center;
        if (!force && !isMoved && !isResized)
            return;
        if (_shape == null || isResized)
        {
            if (_shape != null)
                Body!.RemoveShape(_shape);
            _shape = MakeShape(Vector3.Abs(scale));
            Body!.AddShape(_shape, MassInertiaUpdateMode.Preserve);
            _scale = scale;
            _halfSize = HalfSize;
        }
        _position = position;
        _rotation = rotation;
        _center = Center;
        var center = transform.ToWorldPoint(Center);
        Body!.Position = new JVector(center.X, center.Y, center.Z);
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
        var center = Transform.ToWorldPoint(Center);
        float radius = Radius * Transform.WorldScale.X;
        var offset = point - center;
        return offset.Length() <= radius ? point : center + Vector3.Normalize(offset) * radius;
    }

    protected override RigidBodyShape MakeShape(Vector3 scale) => new SphereShape(Radius * MathF.Max(scale.X, MathF.Max(scale.Y, scale.Z)));
}

/// <summary>A capsule along the object's y axis. The height includes both round ends.</summary>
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
