namespace Korvel.Vosk;

/// <summary>
/// The eye behind a running unit. It keeps to the course: it looks from where the way begins to where it ends, and does not
/// swing around with the unit at every corner. On the last metres it goes over to the view that the hiding place has.
/// While the unit stands, it stands behind it as the template says.
/// </summary>
/// <remarks>
/// All of it is reckoned from the unit, never from where the eye was before: so the unit stays in the picture, wherever it
/// runs. A run begins with what the main camera sees just then, and the eye goes over to its own position from there. Where a
/// wall would come between them, it follows in the unit's steps: where somebody has run there is room, and no wall.
/// </remarks>
public sealed class RunCameraAnchor : Component
{
    /// <summary>Degrees a second; the second number is for the last metres.</summary>
    const float Turning = 120, TurningAtLast = 300, LastMetres = 8;

    /// <summary>
    /// Degrees from the course to where the unit will look from its hiding place. With less than the first, or more than the second, the
    /// eye turns there from the first step on: else it would swing to the course and back.
    /// </summary>
    const float Aslant = 40, Back = 120;

    /// <summary>Metres before the hiding place from which on it takes the view of that.</summary>
    const float Arriving = 4;

    /// <summary>Degrees that it may still have to turn when it begins to take that view.</summary>
    const float Turned = 20;

    /// <summary>Seconds after which it has arrived: until then it may still turn to where it belongs.</summary>
    const float Settling = 0.4f;

    /// <summary>Seconds from the view of the moment to its own.</summary>
    const float Joining = 0.6f;

    /// <summary>How long before a wall it leaves its course, and how long that and coming back take, in seconds.</summary>
    const float Foresight = 0.2f, Leaving = 0.15f, Returning = 0.35f;

    /// <summary>Part of the way back to the unit's steps that it takes at once for a corner.</summary>
    const float CornerStep = 0.05f;

    /// <summary>Metres: to every wall, from one of the remembered steps to the next, and how near it comes to the unit.</summary>
    const float Margin = 0.3f, Step = 0.2f, Nearest = 1;

    /// <summary>Metres a second by which it comes closer in the unit's steps, and falls back again.</summary>
    const float Closing = 16, Falling = 3;

    /// <summary>Degrees from its middle to the unit on the left, and to the abilities on its right; the picture is twice 14 wide.</summary>
    const float Widest = 8, Abilities = 9.7f;

    /// <summary>Metres from the unit's middle to its side, with all that it carries.</summary>
    const float Shoulder = 0.4f;

    /// <summary>The object of the world that has the eye's pose. What hangs on the unit would swing around with it before the view reads it.</summary>
    const string Free = "RunEye";

    /// <summary>Where the unit has been, the latest last.</summary>
    readonly List<Vector3> _steps = [];

    SceneObject _eye = null!;
    Vector3 _offset, _joinOffset, _start, _end;
    Quaternion _tilt, _joinTilt, _heading;
    float _rest = Settling, _joined = Joining, _arrived, _aside, _behind, _turn;
    NavAgent? _agent;

    protected override void OnCreated()
    {
        (_offset, _tilt, _eye) = (Transform.LocalPosition, Transform.LocalRotation, new SceneObject(Free));
        _agent = GetComponentInParent<NavAgent>();
        _heading = Transform.Parent!.Rotation;
    }

    protected override void OnLateUpdate()
    {
        var unit = Transform.Parent!;
        var runner = _agent is { HasPath: true } ? _agent : null;
        if (runner != null)
            Follow(unit.Position, runner);
        else if ((_rest += Clock.DeltaTime) > Settling)
            (_heading, _arrived, _aside) = (unit.Rotation, 0, 0);
        else if (_aside > 0)
            return;                                 // walls kept it from the hiding place's view: now the main view turns there from here

        _joined += Clock.DeltaTime;
        float part = Ease.InOutSine.At(Math.Min(1, _joined / Joining));
        var eye = unit.Position + Vector3.Transform(Vector3.Lerp(_joinOffset, _offset, part), _heading);
        var rotation = _heading * Quaternion.Slerp(_joinTilt, _tilt, part);
        if (_arrived > 0 && Cover() is { CameraPoint: { } seat, Cover: { } cover })
        {
            part = Ease.InOutSine.At(_arrived);
            eye = Vector3.Lerp(eye, unit.Position + seat.Position - cover.Position, part);
            rotation = Quaternion.Slerp(rotation, seat.Rotation, part);
        }
        Transform.Rotation = rotation;
        Transform.Position = runner != null ? BesideWalls(unit.Position, eye, runner) : eye;
        if (runner != null)
            KeepInPicture(unit.Position + runner.Velocity * Clock.DeltaTime);       // what is drawn follows one frame later
        (_eye.Transform.Position, _eye.Transform.Rotation) = (Transform.Position, Transform.Rotation);
    }

    protected override void OnDestroyed() => EngineObject.Destroy(_eye);

    void Follow(Vector3 unit, NavAgent runner)
    {
        if (runner.Destination != _end)
        {
            (_start, _end) = (unit, runner.Destination);
            Join(unit);
        }
        if (_steps.Count == 0 || Vector3.Distance(unit, _steps[^1]) > Step)
            _steps.Add(unit);
        _rest = 0;
        float left = runner.RemainingDistance;
        var course = (_end - _start).WithY(0);

        // The eye looks along the course, or, early enough, to where the unit will look from its hiding place.
        var place = Cover()?.Cover;
        float aside = place is null ? 0 : Maths.Angle(place.Forward, course);
        bool isAhead = place is not null && aside < Aslant;
        bool turnsToPlace = place is not null && (isAhead || aside > Back || left < LastMetres) && HasRoom(place.Forward, unit, runner);
        var way = isAhead || turnsToPlace ? place!.Forward : course;
        var wanted = way == Vector3.Zero ? _heading : Maths.LookRotation(way);

        // On the last metres it turns so fast that it is done when the unit arrives.
        float turn = Maths.Angle(_heading, wanted);
        float speed = turnsToPlace ? Math.Clamp(turn * runner.Velocity.Length() / MathF.Max(left, Step), Turning, TurningAtLast) : Turning;
        var heading = Maths.RotateToward(_heading, wanted, speed * Clock.DeltaTime);
        var soon = Soon(runner);
        if (!turnsToPlace || SeesUnit(heading) || !SeesUnit(_heading))
            _heading = heading;
        float arrived = turnsToPlace && turn <= Turned ? Math.Clamp(1 - left / Arriving, 0, 1) : 0;
        _arrived = Maths.MoveToward(_arrived, arrived, Clock.DeltaTime / Settling);

        bool SeesUnit(Quaternion ahead)
        {
            var behind = Vector3.Transform(_offset, ahead);
            return !IsHidden(unit, unit + behind) && !IsHidden(soon, soon + behind);
        }
    }

    /// <summary>Whether it could look there for the rest of the way. Where a wall came between, it would swing round and back at once.</summary>
    bool HasRoom(Vector3 ahead, Vector3 unit, NavAgent runner)
    {
        var behind = Vector3.Transform(_offset, Maths.LookRotation(ahead));
        if (IsHidden(unit, unit + behind))
            return false;
        for (float metres = 1, left = runner.RemainingDistance; metres < left; metres++)
            if (Ahead(runner, metres) is var at && IsHidden(at, at + behind))
                return false;
        return true;
    }

    /// <summary>Takes over what is seen now. The first steps lead from there to the unit, which is seen.</summary>
    void Join(Vector3 unit)
    {
        if (Camera.Main is not { } camera)
            return;
        _heading = Maths.LookRotation(camera.Transform.Forward.WithY(0));
        var back = Quaternion.Inverse(_heading);
        (_joinOffset, _joinTilt) = (Vector3.Transform(camera.Transform.Position - unit, back), back * camera.Transform.Rotation);
        (_joined, _arrived, _aside, _behind) = (0, 0, 0, _offset.Length());
        _steps.Clear();
        var eye = camera.Transform.Position with { Y = unit.Y };
        for (float at = 0, length = Vector3.Distance(eye, unit); at < length; at += Step)
            _steps.Add(Vector3.Lerp(eye, unit, at / length));
    }

    Vector3 BesideWalls(Vector3 unit, Vector3 eye, NavAgent runner)
    {
        var soon = Soon(runner);
        bool isHidden = IsHidden(unit, eye) || IsHidden(soon, eye + soon - unit);
        _turn = _aside > 0 ? _turn : 0;
        _aside = Maths.MoveToward(_aside, isHidden ? 1 : 0, Clock.DeltaTime / (isHidden ? Leaving : Returning));
        float free = _offset.Length();
        while (free > Nearest && (IsHidden(unit, Behind(unit, free)) || IsHidden(soon, Behind(unit, free))))
            free -= Step;
        _behind = Maths.MoveToward(_behind, free, (free < _behind ? Closing : Falling) * Clock.DeltaTime);
        // On its way from one to the other it does not cut corners either.
        while (_aside is > 0 and < 1 && IsHidden(unit, Aside()))
            _aside = MathF.Min(1, _aside + CornerStep);
        return Aside();

        Vector3 Aside() => _aside > 0 ? unit + Around(eye - unit, Behind(unit, _behind) - unit, Ease.InOutSine.At(_aside)) : eye;
    }

    /// <summary>From one side of the unit to another it goes round it: straight on, it would pass through its back.</summary>
    Vector3 Around(Vector3 from, Vector3 to, float part)
    {
        _turn += Maths.DeltaAngle(_turn, Maths.SignedAngle(from.WithY(0), to.WithY(0), Vector3.UnitY));     // never suddenly the other way round
        var way = Vector3.Transform(from, Quaternion.CreateFromAxisAngle(Vector3.UnitY, _turn * part * Maths.DegreesToRadians));
        float length = float.Lerp(1, to.WithY(0).Length() / from.WithY(0).Length(), part);
        return (way * length).WithY(float.Lerp(from.Y, to.Y, part));
    }

    /// <summary>Whether a wall stands between the unit's head and the eye, or right behind that.</summary>
    bool IsHidden(Vector3 unit, Vector3 eye)
    {
        var head = unit + Vector3.UnitY * _offset.Y;
        return Physics.Raycast(head, eye - head, out _, Vector3.Distance(head, eye) + Margin, Layers.MaskOf("Wall"));
    }

    /// <summary>The point above the unit's steps, so many metres back.</summary>
    Vector3 Behind(Vector3 unit, float metres)
    {
        var at = unit;
        for (int i = _steps.Count - 1; i >= 0; i--)
        {
            float length = Vector3.Distance(at, _steps[i]);
            if (length >= metres)
            {
                at = Vector3.Lerp(at, _steps[i], metres / length);
                break;
            }
            (at, metres) = (_steps[i], metres - length);
        }
        return at + Vector3.UnitY * _offset.Y;
    }

    static Vector3 Soon(NavAgent runner) => Ahead(runner, runner.Velocity.Length() * Foresight);

    /// <summary>Where the unit will be so many metres further on its way.</summary>
    static Vector3 Ahead(NavAgent runner, float metres)
    {
        float left = runner.RemainingDistance - metres;
        var path = runner.Path;
        for (int i = path.Count - 1; i > 0; i--)
        {
            float length = Vector3.Distance(path[i], path[i - 1]);
            if (left <= length)
                return length == 0 ? path[i] : Vector3.Lerp(path[i], path[i - 1], MathF.Max(0, left) / length);
            left -= length;
        }
        return path[0];
    }

    /// <summary>Whatever a wall has made of its position, it turns so far that the unit is neither at the edge nor behind the abilities.</summary>
    void KeepInPicture(Vector3 unit)
    {
        var (ahead, way) = (Transform.Forward.WithY(0), (unit - Transform.Position).WithY(0));
        float aside = MathF.Atan2(ahead.Z * way.X - ahead.X * way.Z, Vector3.Dot(ahead, way)) / Maths.DegreesToRadians;
        float left = Widest * MathF.Min(1, Vector3.Distance(unit, Transform.Position) / _offset.Length());      // near by it is wider itself
        float right = MathF.Max(-left, Abilities - MathF.Atan2(Shoulder, way.Length()) / Maths.DegreesToRadians);
        float excess = aside - Math.Clamp(aside, -left, right);
        Transform.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, excess * Maths.DegreesToRadians) * Transform.Rotation;
    }

    /// <summary>Where the unit will hide; none when it runs to something else.</summary>
    ecs.CoverLink? Cover()
    {
        var unit = Transform.Parent!.GetComponentInChildren<UnitModelController>()?.Unit ?? default;
        return unit.TryGet(out ecs.CurrentCover current) && current.Entity.TryGet(out ecs.CoverLink link) && link.Cover is not null ? link : null;
    }
}
