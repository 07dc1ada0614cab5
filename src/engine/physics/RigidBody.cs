// What falls, flies and comes to rest. Its shape is that of the colliders on its object and below; without any it touches
// nothing.
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Korvel.Engine;

/// <summary>What the vector given to a body means; the last two do not count its mass.</summary>
public enum ForceMode
{
    Force = 0, Impulse = 1, VelocityChange = 2, Acceleration = 5,
}

/// <summary>Moves its object by the laws of physics while it is not kinematic; a kinematic one follows its object.</summary>
public sealed class RigidBody : Component
{
    /// <summary>The fastest turn that a push makes, in radians a second.</summary>
    const float FastestTurn = 7;

    Jitter2.Dynamics.RigidBody? _body;
    Vector3 _position;
    Quaternion _rotation;
    bool _isReshaped;
    float _speed;

    [Authored] public bool IsKinematic;
    [Authored] public float Mass = 1;

    /// <summary>Metres a second that it gains at most where something pushes it: two that overlap do not burst apart.</summary>
    [Authored] public float MaxDepenetrationVelocity = 10;

    /// <summary>The part of its speed that it loses each second; for limbs, which have no bearings.</summary>
    [Authored] public float Damping;

    /// <summary>The body in the physics library; there is one while the component is enabled.</summary>
    internal Jitter2.Dynamics.RigidBody Inner => _body!;

    public Vector3 Velocity
    {
        get => _body is { } body ? new(body.Velocity.X, body.Velocity.Y, body.Velocity.Z) : default;
        set { if (_body is { } body) body.Velocity = ToBody(value); }
    }

    public Vector3 Position
    {
        get => Transform.Position;
        set => Transform.Position = value;
    }

    public Quaternion Rotation
    {
        get => Transform.Rotation;
        set => Transform.Rotation = value;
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
        body.MotionType = MotionType.Dynamic;
        if (_isReshaped)
            Shape(body);
        if (mode is ForceMode.VelocityChange or ForceMode.Acceleration)
        {
            var turn = new Vector3(body.AngularVelocity.X, body.AngularVelocity.Y, body.AngularVelocity.Z)
                + (mode == ForceMode.Acceleration ? torque * Clock.PhysicsStep : torque);
            body.AngularVelocity = ToBody(turn.Length() > FastestTurn ? turn.Normalized() * FastestTurn : turn);
        }
        else
            body.Torque += ToBody(mode == ForceMode.Impulse ? torque / Clock.PhysicsStep : torque);
    }

    protected internal override void OnEnabled()
    {
        var physics = Host.Current.Store<Physics>();
        _body = physics.World.CreateRigidBody();
        _body.Tag = this;
        Physics.MakeRoom(_body, contacts: 7);
        _isReshaped = true;
        Put(_body);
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

    /// <summary>Tells the body that a collider has come or gone.</summary>
    internal void Reshape() => _isReshaped = true;

    internal void Before()
    {
        var body = _body!;
        if (_isReshaped)
            Shape(body);
        var type = IsKinematic ? MotionType.Kinematic : MotionType.Dynamic;
        if (body.MotionType != type)
        {
            body.MotionType = type;
            if (IsKinematic)
                (body.Velocity, body.AngularVelocity) = (JVector.Zero, JVector.Zero);
        }
        if (Transform.Position != _position || Transform.Rotation != _rotation)
            Put(body);
        _speed = Velocity.Length();
    }

    internal void After()
    {
        if (IsKinematic)
            return;
        if (_body!.Contacts.Count > 0 && Velocity.Length() is var speed && speed > MathF.Max(_speed, MaxDepenetrationVelocity))
            Velocity *= MathF.Max(_speed, MaxDepenetrationVelocity) / speed;
        var (at, turn) = (_body!.Position, _body.Orientation);
        Transform.Position = new(at.X, at.Y, at.Z);
        Transform.Rotation = new(turn.X, turn.Y, turn.Z, turn.W);
        (_position, _rotation) = (Transform.Position, Transform.Rotation);
    }

    /// <summary>Puts the body where somebody has moved its object since the last step.</summary>
    void Put(Jitter2.Dynamics.RigidBody body)
    {
        (_position, _rotation) = (Transform.Position, Transform.Rotation);
        var turn = _rotation.LengthSquared() < 1e-6f ? Quaternion.Identity : Quaternion.Normalize(_rotation);
        (body.Position, body.Orientation) = (ToBody(_position), new(turn.X, turn.Y, turn.Z, turn.W));
    }

    void Shape(Jitter2.Dynamics.RigidBody body)
    {
        _isReshaped = false;
        body.ClearShapes(MassInertiaUpdateMode.Preserve);
        foreach (var collider in GetComponentsInChildren<Collider>())
            if (collider is { IsActiveAndEnabled: true, IsTrigger: false } && ReferenceEquals(collider.AttachedBody, this))
                body.AddShape(collider.ShapeFor(Transform), MassInertiaUpdateMode.Preserve);
        body.SetMassInertia(Mass);
        if (Damping > 0)
            body.Damping = (Damping * Clock.PhysicsStep, MathF.Min(1, Damping * 6 * Clock.PhysicsStep));
    }

    static JVector ToBody(Vector3 vector) => new(vector.X, vector.Y, vector.Z);
}
