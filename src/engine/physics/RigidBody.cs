// Objects that fall and fly. A rigid body consists of the colliders on its object and on all children of the object.
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Korvel.Engine;

/// <summary>How a force acts on a body. VelocityChange and Acceleration ignore its mass.</summary>
public enum ForceMode
{
    Force = 0, Impulse = 1, VelocityChange = 2, Acceleration = 5,
}

/// <summary>Moves its object by the laws of physics. A kinematic body does the opposite: it follows its object.</summary>
public sealed class RigidBody : Component
{
    /// <summary>The fastest that a torque with the mode VelocityChange or Acceleration can make a body spin, in radians per second.</summary>
    const float FastestTurn = 7;

    Jitter2.Dynamics.RigidBody? _body;
    Vector3 _position;
    Quaternion _rotation;
    bool _isReshaped;
    float _speed;

    [Authored] public bool IsKinematic;
    [Authored] public float Mass = 1;

    /// <summary>Highest speed at which two overlapping bodies are pushed apart, in metres per second.</summary>
    [Authored] public float MaxDepenetrationVelocity = 10;

    /// <summary>The fraction of its speed that the body loses each second, roughly.</summary>
    [Authored] public float Damping;

    /// <summary>The body in the physics library. It exists only while the component is active.</summary>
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

    /// <summary>Pushes the body. Impulse and VelocityChange act at once, the other modes during the next physics step.</summary>
    public void AddForce(Vector3 force, ForceMode mode = ForceMode.Force)
    {
        if (_body is not { } body || IsKinematic)
            return;
        body.MotionType = MotionType.Dynamic;       // if IsKinematic has just become false, the body still has its old type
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
            UpdateShape(body);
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
        MoveToObject(_body);
        _body.BeginCollide += contact => physics.NoteCollision(this, contact);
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

    /// <summary>Rebuilds the shape of the body before the next physics step. Has to be called when the body gets or loses a collider.</summary>
    internal void Reshape() => _isReshaped = true;

    internal void BeforeStep()
    {
        var body = _body!;
        if (_isReshaped)
            UpdateShape(body);
        var type = IsKinematic ? MotionType.Kinematic : MotionType.Dynamic;
        if (body.MotionType != type)
        {
            body.MotionType = type;
            if (IsKinematic)
                (body.Velocity, body.AngularVelocity) = (JVector.Zero, JVector.Zero);
        }
        if (Transform.Position != _position || Transform.Rotation != _rotation)
            MoveToObject(body);
        _speed = Velocity.Length();
    }

    internal void AfterStep()
    {
        if (IsKinematic)
            return;
        float speed = Velocity.Length(), fastest = MathF.Max(_speed, MaxDepenetrationVelocity);
        if (_body!.Contacts.Count > 0 && speed > fastest)
            Velocity *= fastest / speed;
        var (at, turn) = (_body!.Position, _body.Orientation);
        Transform.Position = new(at.X, at.Y, at.Z);
        Transform.Rotation = new(turn.X, turn.Y, turn.Z, turn.W);
        (_position, _rotation) = (Transform.Position, Transform.Rotation);
    }

    void MoveToObject(Jitter2.Dynamics.RigidBody body)
    {
        (_position, _rotation) = (Transform.Position, Transform.Rotation);
        var turn = _rotation.LengthSquared() < 1e-6f ? Quaternion.Identity : Quaternion.Normalize(_rotation);
        (body.Position, body.Orientation) = (ToBody(_position), new(turn.X, turn.Y, turn.Z, turn.W));
    }

    void UpdateShape(Jitter2.Dynamics.RigidBody body)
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
