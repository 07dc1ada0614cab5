namespace Korvel.Vosk;

/// <summary>
/// A place behind a running unit that keeps to the course: it looks from where the way begins to where it ends, and does not
/// swing around with the unit at every corner. On the last metres it turns to where the unit will look from its hiding place.
/// While the unit stands, it stands behind it as the template says.
/// </summary>
public sealed class RunCameraAnchor : Component
{
    const float Turning = 120, LastMetres = 6;

    /// <summary>Seconds after which it has arrived: until then it may still turn to its place.</summary>
    const float Settling = 0.4f;

    Vector3 _offset, _start, _end;
    Quaternion _tilt, _heading;
    float _rest = Settling;
    NavAgent? _agent;

    protected override void OnCreated()
    {
        (_offset, _tilt) = (Transform.LocalPosition, Transform.LocalRotation);
        _agent = GetComponentInParent<NavAgent>();
        _heading = Transform.Parent!.Rotation;
    }

    protected override void OnLateUpdate()
    {
        var unit = Transform.Parent!;
        if (_agent is { HasPath: true } agent)
        {
            _rest = 0;
            if (agent.Destination != _end)
                (_start, _end) = (unit.Position, agent.Destination);
            var way = agent.RemainingDistance < LastMetres && Ahead() is { } ahead ? ahead : (_end - _start).WithY(0);
            if (way != Vector3.Zero)
                _heading = Maths.RotateToward(_heading, Maths.LookRotation(way), Turning * Clock.DeltaTime);
        }
        else if ((_rest += Clock.DeltaTime) > Settling)
            _heading = unit.Rotation;
        Transform.Position = BeforeWalls(unit.Position + Vector3.UnitY * _offset.Y, unit.Position + Vector3.Transform(_offset, _heading));
        Transform.Rotation = _heading * _tilt;
    }

    /// <summary>At a corner it comes closer to the unit, so that it never looks at a wall from behind.</summary>
    static Vector3 BeforeWalls(Vector3 unit, Vector3 place)
    {
        const float margin = 0.3f;
        float length = Vector3.Distance(unit, place);
        return Physics.Raycast(unit, place - unit, out var wall, length + margin, Layers.MaskOf("Wall"))
            ? Vector3.Lerp(unit, place, MathF.Max(0, wall.Distance - margin) / length) : place;
    }

    /// <summary>Where the hiding place looks to; none when the unit runs to something else.</summary>
    Vector3? Ahead() => Transform.Parent!.GetComponentInChildren<UnitModelController>()?.Unit is { IsAlive: true } unit && unit.Has<ecs.CurrentCover>()
        && unit.Get<ecs.CurrentCover>().Entity is { IsAlive: true } cover && cover.Has<ecs.TRS>() ? cover.Get<ecs.TRS>().forward : null;
}
