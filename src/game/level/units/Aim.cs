// How a unit aims, and where its input comes from.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

/// <summary>Degrees; angles go from the first number to the second.</summary>
public struct Aim
{
    public float HorizontalSensitivity, VerticalSensitivity, AimSensitivity;
    public Vector2 MaxHorizontalAngle, MaxVerticalAngle;
}

/// <summary>Shows how the unit aims.</summary>
public struct AimView
{
    public AimWindow? View;
}

/// <summary>Asks for an aim that follows the stick.</summary>
public struct CreateAimRequest
{
    public Entity Owner;
}

public sealed class CreateAimSystem : EntitySystem
{
    Filter _requests = null!;

    public static void CreateAim(Entity owner)
    {
        owner.Set(new Aim
        {
            HorizontalSensitivity = 0.1f, VerticalSensitivity = 0.1f, AimSensitivity = 0.25f,
            MaxHorizontalAngle = new(-25, 25), MaxVerticalAngle = new(-7, 15),
        });
        owner.Set(new AimView { View = UI.GetOrCreate<AimWindow>() });
    }

    public override void Init() => _requests = new FilterQuery().With<CreateAimRequest>().Without<DoneTag>().In(World);

    public override void Run()
    {
        foreach (var request in _requests)
        {
            CreateAim(request.Get<CreateAimRequest>().Owner);
            request.Add<DoneTag>();
        }
    }
}

/// <summary>Units with the tag go where the player pushes the stick.</summary>
public sealed class JoystickInputSystem : EntitySystem
{
    Filter _driven = null!;

    public override void Init() => _driven = new FilterQuery().With<MovementInputComponent>().With<JoystickInputComponent>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        if (_driven.Count == 0)
            return;
        var stick = JoystickInput.Instance;
        foreach (var unit in _driven)
            unit.Get<MovementInputComponent>().axis = stick.IsPressed ? stick.Axis : default;
    }
}

/// <summary>The stick was pushed somewhere in this frame: not by the finger, but by a script or a test.</summary>
public struct InputJoystickEvent
{
    public Vector2 axis;
}

/// <summary>Gives such a push to the units with its tag.</summary>
public sealed class InputJoystickSystem : EntitySystem
{
    Filter _pushes = null!, _driven = null!;

    public override void Init()
    {
        _pushes = new FilterQuery().With<InputJoystickEvent>().In(World);
        _driven = new FilterQuery().With<TRS>().With<NavAgent>().With<Unit>().With<Combatant>().With<InputJoystickTargetTag>().Without<DisabledTag>().In(World);
    }

    public override void Run()
    {
        foreach (var push in _pushes)
            foreach (var unit in _driven)
                unit.Get<MovementInputComponent>().axis = push.Get<InputJoystickEvent>().axis;
    }
}

/// <summary>Units with the tag walk where their input points, as far as the ground lets them: its x is that of the world, its y the world's z.</summary>
public sealed class NavAgentMovementSystem : EntitySystem
{
    /// <summary>They always go for a point so many metres ahead.</summary>
    const float Ahead = 1;

    Filter _walkers = null!;

    public override void Init() => _walkers =
        new FilterQuery().With<NavAgent>().With<MovementInputComponent>().With<Unit>().With<NavAgentMovementComponent>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        foreach (var unit in _walkers)
        {
            var axis = unit.Get<MovementInputComponent>().axis;
            if (unit.Get<NavAgent>().agent is not { Enabled: true } agent)
                continue;
            if (axis != default)
                agent.Destination = agent.Transform.Position + new Vector3(axis.X, 0, axis.Y) * Ahead;
            else if (agent.HasPath)
                agent.Stop();
        }
    }
}

/// <summary>Units that aim on their own turn toward whom they attack.</summary>
public sealed class UnitAimSystem : EntitySystem
{
    Filter _aiming = null!;

    public override void Init() => _aiming = new FilterQuery().With<TRS>().With<Unit>().With<UnitAimComponent>().With<Combatant>().Without<DisabledTag>().In(World);

    public override void Run()
    {
        foreach (var unit in _aiming)
        {
            if (unit.Get<Combatant>().Target is not { IsAlive: true } target || !target.Has<TRS>())
                continue;
            var body = unit.Get<TRS>().tfm!;
            var way = (target.Get<TRS>().pos - body.Position).WithY(0);
            if (way != default)
                body.Rotation = Maths.RotateToward(body.Rotation, Maths.LookRotation(way), unit.Get<UnitAimComponent>().aimSpeed * Clock.DeltaTime);
        }
    }
}
