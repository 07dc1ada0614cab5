// How units aim, and how the joystick moves units.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

/// <summary>How fast the player's aim moves, and its lowest and highest angles in degrees.</summary>
public struct Aim
{
    public float HorizontalSensitivity, VerticalSensitivity, AimSensitivity;
    public Vector2 MaxHorizontalAngle, MaxVerticalAngle;
}

public struct AimView
{
    public AimWindow? View;
}

/// <summary>Gives a unit the Aim component, and creates the window in which the player aims.</summary>
[NotInUse]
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

/// <summary>Passes the direction of the joystick to all units with JoystickInputComponent.</summary>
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

/// <summary>Not in use, because scripts tell a unit where to go.</summary>
public sealed class NavAgentMovementSystem : EntitySystem
{
    public override void Run() { }
}

/// <summary>Not in use, because scripts tell a unit where to aim.</summary>
public sealed class UnitAimSystem : EntitySystem
{
    public override void Run() { }
}

/// <summary>Simulates a push of the joystick, for scripts and tests.</summary>
[NotInUse]
public struct InputJoystickEvent
{
    public Vector2 axis;
}

/// <summary>Passes simulated pushes of the joystick to all units with InputJoystickTargetTag.</summary>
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
