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

/// <summary>Does nothing: scripts say where an agent goes.</summary>
public sealed class NavAgentMovementSystem : EntitySystem
{
    public override void Run() { }
}

/// <summary>Does nothing: scripts say where a unit aims.</summary>
public sealed class UnitAimSystem : EntitySystem
{
    public override void Run() { }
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
