namespace Korvel.Vosk;

/// <summary>
/// The eye behind a running unit. It keeps to the course: it looks from where the way begins to where it ends, and does not
/// swing around with the unit at every corner. On the last metres it goes over to the view that the hiding place has.
/// While the unit stands, it stands behind it as the template says.
/// </summary>
/// <remarks>
/// All of it is reckoned from the unit, never from where the eye was before: so the unit stays in the picture, wherever it
/// runs. A run begins with what the main camera sees just then, and the eye goes over to its own place from there.
/// </remarks>
public sealed class RunCameraAnchor : Component
{
    const float Turning = 120, LastMetres = 8;

    /// <summary>Where a wall would stand between it and the unit now or so many seconds later, it looks from another side. It goes there faster, as to its last place.</summary>
    const float Foresight = 0.12f, Hurrying = 300;

    /// <summary>Nearer than this part of its distance it does not come: there nothing is seen but the back of a head.</summary>
    const float Nearest = 0.35f;

    /// <summary>The other sides: degrees beside the course.</summary>
    static readonly float[] Sides = [0, 20, -20, 40, -40, 60, -60, 80, -80];

    /// <summary>Seconds after which it has arrived: until then it may still turn to its place.</summary>
    const float Settling = 0.4f;

    /// <summary>Degrees between its middle and the unit; the picture is twice 14 wide.</summary>
    const float Widest = 8;

    /// <summary>Metres before the hiding place from which on it takes the view of that.</summary>
    const float Arriving = 4;

    /// <summary>Seconds from the view of the moment to its own.</summary>
    const float Joining = 0.6f;

    /// <summary>Metres to every wall, and by how much of its distance it goes back in a second when a wall has let it go.</summary>
    const float Margin = 0.3f, Release = 1.2f;

    Vector3 _offset, _joinOffset, _end, _start;
    Quaternion _tilt, _joinTilt, _heading;
    float _rest = Settling, _joined = Joining, _reach = 1, _arrived;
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
            if (agent.Destination != _end)
            {
                (_start, _end) = (unit.Position, agent.Destination);
                Join(unit.Position);
            }
            _rest = 0;
            float left = agent.RemainingDistance;
            bool arrives = left < LastMetres && Cover() is not null;
            var way = arrives ? Cover()!.Value.Cover!.Forward : (_end - _start).WithY(0);
            _arrived = Math.Clamp(1 - left / Arriving, 0, 1);
            if (way != Vector3.Zero)
            {
                bool hurries = arrives || !IsFree(unit.Position, agent, _heading);
                _heading = Maths.RotateToward(_heading, Clear(unit.Position, agent, Maths.LookRotation(way)), (hurries ? Hurrying : Turning) * Clock.DeltaTime);
            }
        }
        else if ((_rest += Clock.DeltaTime) > Settling)
            (_heading, _arrived) = (unit.Rotation, 0);
        _joined += Clock.DeltaTime;
        float part = Ease.InOutSine.At(Math.Min(1, _joined / Joining));
        var offset = Vector3.Lerp(_joinOffset, _offset, part);
        Transform.Position = BeforeWalls(unit.Position + Vector3.UnitY * offset.Y, unit.Position + Vector3.Transform(offset, _heading));
        Transform.Rotation = _heading * Quaternion.Slerp(_joinTilt, _tilt, part);
        if (_arrived > 0 && Cover() is { CameraPoint: { } seat, Cover: { } cover })
        {
            part = Ease.InOutSine.At(_arrived);
            Transform.Position = Vector3.Lerp(Transform.Position, unit.Position + seat.Position - cover.Position, part);
            Transform.Rotation = Quaternion.Slerp(Transform.Rotation, seat.Rotation, part);
        }
        if (_agent is { HasPath: true } runner)
            KeepInPicture(unit.Position + runner.Velocity * Clock.DeltaTime);       // what is drawn follows one frame later
    }

    /// <summary>Whatever a wall has made of its place, it turns so far that the unit is not at the edge.</summary>
    void KeepInPicture(Vector3 unit)
    {
        var (ahead, way) = (Transform.Forward.WithY(0).Normalized(), (unit - Transform.Position).WithY(0).Normalized());
        float aside = MathF.Atan2(ahead.Z * way.X - ahead.X * way.Z, Vector3.Dot(ahead, way)) / Maths.DegreesToRadians;
        float widest = Widest * MathF.Min(1, Vector3.Distance(unit, Transform.Position) / _offset.Length());        // near by he is wider himself
        float excess = aside - Math.Clamp(aside, -widest, widest);
        Transform.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, excess * Maths.DegreesToRadians) * Transform.Rotation;
    }

    /// <summary>Takes over what is seen now.</summary>
    void Join(Vector3 unit)
    {
        if (Camera.Main is not { } camera)
            return;
        _heading = Maths.LookRotation(camera.Transform.Forward.WithY(0));
        var back = Quaternion.Inverse(_heading);
        (_joinOffset, _joinTilt) = (Vector3.Transform(camera.Transform.Position - unit, back), back * camera.Transform.Rotation);
        (_joined, _reach, _arrived) = (0, 1, 0);
    }

    /// <summary>Returns the course, or what is nearest to it without a wall before the unit. Where it came from there is none.</summary>
    Quaternion Clear(Vector3 unit, NavAgent agent, Quaternion course)
    {
        foreach (float side in Sides)
        {
            var heading = course * Quaternion.CreateFromAxisAngle(Vector3.UnitY, side * Maths.DegreesToRadians);
            if (IsFree(unit, agent, heading))
                return heading;
        }
        return agent.Velocity.WithY(0) is var way && way != Vector3.Zero ? Maths.LookRotation(way) : course;
    }

    bool IsFree(Vector3 unit, NavAgent agent, Quaternion heading)
    {
        var back = Vector3.Transform(_offset.WithY(0), heading);
        return !IsWall(unit) && !IsWall(unit + agent.Velocity * Foresight);

        bool IsWall(Vector3 from) =>
            Physics.Raycast(from + Vector3.UnitY * _offset.Y, back, out _, back.Length() + Margin, Layers.MaskOf("Wall"));
    }

    /// <summary>At a corner it comes closer to the unit, so that it never looks at a wall from behind.</summary>
    Vector3 BeforeWalls(Vector3 unit, Vector3 place)
    {
        float length = Vector3.Distance(unit, place);
        float free = Physics.Raycast(unit, place - unit, out var wall, length + Margin, Layers.MaskOf("Wall"))
            ? MathF.Max(Nearest, (wall.Distance - Margin) / length) : 1;
        _reach = MathF.Min(free, _reach + Release * Clock.DeltaTime);
        return Vector3.Lerp(unit, place, _reach);
    }

    /// <summary>Where the unit will hide; none when it runs to something else.</summary>
    ecs.CoverLink? Cover() => Transform.Parent!.GetComponentInChildren<UnitModelController>()?.Unit is { IsAlive: true } unit && unit.Has<ecs.CurrentCover>()
        && unit.Get<ecs.CurrentCover>().Entity is { IsAlive: true } cover && cover.Has<ecs.CoverLink>() && cover.Get<ecs.CoverLink>() is { Cover: not null } link ? link : null;
}
