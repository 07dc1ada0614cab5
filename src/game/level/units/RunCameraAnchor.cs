namespace Korvel.Vosk;

/// <summary>Follows a running unit with the camera. The camera looks toward the end of the run, so that it does not swing at every corner.</summary>
/// <remarks>If a wall would hide the unit, the camera moves to the path that the unit has just run. No wall can be there.</remarks>
public sealed class RunCameraAnchor : Component
{
    /// <summary>Usual speed at which the camera turns, in degrees per second.</summary>
    const float Turning = 120;

    /// <summary>Highest speed at which the camera turns, in degrees per second.</summary>
    const float FastestTurning = 300;

    /// <summary>When this many metres of a run are left, the camera usually turns to where the unit will aim from its cover.</summary>
    const float LastMetres = 8;

    /// <summary>If the camera has to turn by fewer degrees than this, it turns at the start of the run, not at the end.</summary>
    const float SmallAngle = 40;

    /// <summary>If the camera has to turn by more degrees than this, it can turn before the last metres of the run.</summary>
    const float LargeAngle = 120;

    /// <summary>Metres before the end of a run at which the camera begins to move to its position at the cover.</summary>
    const float Arriving = 4;

    /// <summary>The camera first turns until this many degrees are left. Only then does it begin to move to its position at the cover.</summary>
    const float AlmostTurned = 20;

    /// <summary>Seconds that the camera has after a run to finish its movement.</summary>
    const float Settling = 0.4f;

    /// <summary>Seconds that the camera takes to get behind the unit at the start of a run.</summary>
    const float Joining = 0.6f;

    /// <summary>The camera begins to avoid a wall this many seconds before the wall would hide the unit.</summary>
    const float Foresight = 0.2f;

    /// <summary>Seconds that the camera takes to avoid a wall, and to return to its usual position.</summary>
    const float Leaving = 0.15f, Returning = 0.35f;

    const float CornerStep = 0.05f;

    /// <summary>Smallest distance from the camera to a wall behind it, in metres.</summary>
    const float Margin = 0.3f;

    /// <summary>Distance between two recorded positions of the running unit, in metres.</summary>
    const float Step = 0.2f;

    /// <summary>Smallest distance between the unit and the camera while the camera avoids a wall, in metres.</summary>
    const float Nearest = 1;

    /// <summary>Metres per second at which the camera comes closer to the unit, and at which it moves away again.</summary>
    const float Closing = 16, Falling = 3;

    /// <summary>How far left of the camera's direction a running unit may be, in degrees.</summary>
    const float Widest = 8;

    /// <summary>Angle between the camera's direction and the ability buttons on the right of the screen, in degrees.</summary>
    const float Abilities = 9.7f;

    /// <summary>Metres from the middle of the unit to its side, including its equipment.</summary>
    const float Shoulder = 0.4f;

    /// <summary>Name of the object that the main camera follows during a run. It does not turn with the unit.</summary>
    const string Free = "RunEye";

    /// <summary>Points of the path that the unit has just run, the oldest first.</summary>
    readonly List<Vector3> _trail = [];

    SceneObject _free = null!;
    NavAgent? _agent;

    // The camera's position and rotation relative to the unit: the usual ones, and those at the start of the run.
    Vector3 _offset, _startOffset;
    Quaternion _tilt, _startTilt;

    Vector3 _start, _end;
    Quaternion _heading;                        // horizontal direction of the camera
    float _rested = Settling;                   // seconds since the end of the run
    float _joined = Joining;                    // seconds since the start of the run
    float _arrived;                             // 0 while the camera follows the unit, 1 when the camera has reached its position at the cover
    float _detour;                              // 0 at the camera's usual position, 1 when the camera is on the path that the unit has just run
    float _detourAngle;                         // degrees by which the camera moves around the unit to avoid a wall
    float _trailLength;                         // metres from the unit back to the camera, while the camera avoids a wall

    protected override void OnCreated()
    {
        _offset = Transform.LocalPosition;
        _tilt = Transform.LocalRotation;
        _free = new SceneObject(Free);
        _agent = GetComponentInParent<NavAgent>();
        _heading = Transform.Parent!.Rotation;
    }

    protected override void OnLateUpdate()
    {
        var unit = Transform.Parent!;
        var runner = _agent is { HasPath: true } ? _agent : null;
        if (runner != null)
            Follow(unit.Position, runner);
        else if (HasToWait(unit))
            return;

        _joined += Clock.DeltaTime;
        float part = Ease.InOutSine.At(Math.Min(1, _joined / Joining));
        var position = unit.Position + Vector3.Transform(Vector3.Lerp(_startOffset, _offset, part), _heading);
        var rotation = _heading * Quaternion.Slerp(_startTilt, _tilt, part);
        if (_arrived > 0 && FindCover() is { CameraPoint: { } coverCamera, Cover: { } cover })
        {
            part = Ease.InOutSine.At(_arrived);
            position = Vector3.Lerp(position, unit.Position + coverCamera.Position - cover.Position, part);
            rotation = Quaternion.Slerp(rotation, coverCamera.Rotation, part);
        }
        Transform.Rotation = rotation;
        Transform.Position = runner != null ? AvoidWalls(unit.Position, position, runner) : position;
        if (runner != null)
            KeepOnScreen(unit.Position + runner.Velocity * Clock.DeltaTime);        // where the unit is when this frame is drawn
        _free.Transform.Position = Transform.Position;
        _free.Transform.Rotation = Transform.Rotation;
    }

    protected override void OnDestroyed() => EngineObject.Destroy(_free);

    /// <summary>Whether the camera stays where it is. It does so for a moment if it was avoiding a wall when the run ended.</summary>
    bool HasToWait(Transform unit)
    {
        _rested += Clock.DeltaTime;
        if (_rested <= Settling)
            return _detour > 0;
        _heading = unit.Rotation;
        _arrived = 0;
        _detour = 0;
        return false;
    }

    void Follow(Vector3 unit, NavAgent runner)
    {
        if (runner.Destination != _end)
        {
            (_start, _end) = (unit, runner.Destination);
            StartFromMainCamera(unit);
        }
        if (_trail.Count == 0 || Vector3.Distance(unit, _trail[^1]) > Step)
            _trail.Add(unit);
        _rested = 0;
        float left = runner.RemainingDistance;
        var course = (_end - _start).WithY(0);

        var cover = FindCover()?.Cover;
        float angle = cover is null ? 0 : Maths.Angle(cover.Forward, course);
        bool isAhead = cover is not null && angle < SmallAngle;
        bool isTimeToTurn = isAhead || angle > LargeAngle || left < LastMetres;
        bool turnsToCover = cover is not null && isTimeToTurn && HasRoom(cover.Forward, unit, runner);
        var direction = isAhead || turnsToCover ? cover!.Forward : course;
        var wanted = direction == Vector3.Zero ? _heading : Maths.LookRotation(direction);

        // The camera should finish its turn before the unit arrives at the cover.
        float turn = Maths.Angle(_heading, wanted);
        float speed = turnsToCover ? Math.Clamp(turn * runner.Velocity.Length() / MathF.Max(left, Step), Turning, FastestTurning) : Turning;
        var heading = Maths.RotateToward(_heading, wanted, speed * Clock.DeltaTime);
        var soon = PositionSoon(runner);
        if (!turnsToCover || SeesUnit(heading) || !SeesUnit(_heading))
            _heading = heading;
        float arrived = turnsToCover && turn <= AlmostTurned ? Math.Clamp(1 - left / Arriving, 0, 1) : 0;
        _arrived = Maths.MoveToward(_arrived, arrived, Clock.DeltaTime / Settling);

        bool SeesUnit(Quaternion ahead)
        {
            var offset = Vector3.Transform(_offset, ahead);
            return !IsHidden(unit, unit + offset) && !IsHidden(soon, soon + offset);
        }
    }

    /// <summary>Whether the unit stays visible until the end of the run if the camera looks in this direction.</summary>
    bool HasRoom(Vector3 direction, Vector3 unit, NavAgent runner)
    {
        var offset = Vector3.Transform(_offset, Maths.LookRotation(direction));
        if (IsHidden(unit, unit + offset))
            return false;
        for (float metres = 1, left = runner.RemainingDistance; metres < left; metres++)
        {
            var later = PositionAfter(runner, metres);
            if (IsHidden(later, later + offset))
                return false;
        }
        return true;
    }

    void StartFromMainCamera(Vector3 unit)
    {
        if (Camera.Main is not { } camera)
            return;
        _heading = Maths.LookRotation(camera.Transform.Forward.WithY(0));
        var back = Quaternion.Inverse(_heading);
        _startOffset = Vector3.Transform(camera.Transform.Position - unit, back);
        _startTilt = back * camera.Transform.Rotation;
        _joined = 0;
        _arrived = 0;
        _detour = 0;
        _trailLength = _offset.Length();
        _trail.Clear();
        // The trail begins with the straight line from the camera to the unit.
        var from = camera.Transform.Position with { Y = unit.Y };
        for (float at = 0, length = Vector3.Distance(from, unit); at < length; at += Step)
            _trail.Add(Vector3.Lerp(from, unit, at / length));
    }

    /// <summary>Corrects a position of the camera, so that no wall hides the unit.</summary>
    Vector3 AvoidWalls(Vector3 unit, Vector3 position, NavAgent runner)
    {
        var soon = PositionSoon(runner);
        bool isHidden = IsHidden(unit, position) || IsHidden(soon, position + soon - unit);
        if (_detour <= 0)
            _detourAngle = 0;
        _detour = Maths.MoveToward(_detour, isHidden ? 1 : 0, Clock.DeltaTime / (isHidden ? Leaving : Returning));
        float free = FreeTrail(unit, soon);
        _trailLength = Maths.MoveToward(_trailLength, free, (free < _trailLength ? Closing : Falling) * Clock.DeltaTime);
        var trail = PointOnTrail(unit, _trailLength);
        // Skips positions of the camera from which a corner hides the unit.
        while (_detour is > 0 and < 1 && IsHidden(unit, Between(position, trail, unit)))
            _detour = MathF.Min(1, _detour + CornerStep);
        return _detour > 0 ? Between(position, trail, unit) : position;
    }

    /// <summary>Returns how far behind the unit the camera can be and still see it, in metres.</summary>
    float FreeTrail(Vector3 unit, Vector3 soon)
    {
        float metres = _offset.Length();
        while (metres > Nearest)
        {
            var point = PointOnTrail(unit, metres);
            if (!IsHidden(unit, point) && !IsHidden(soon, point))
                break;
            metres -= Step;
        }
        return metres;
    }

    /// <summary>Returns a point between two positions of the camera, on a curve around the unit. A straight line would pass through the unit.</summary>
    Vector3 Between(Vector3 from, Vector3 to, Vector3 unit)
    {
        float part = Ease.InOutSine.At(_detour);
        from -= unit;
        to -= unit;
        // The signed angle can jump from 180 to −180 degrees. The camera must not jump with it.
        _detourAngle += Maths.DeltaAngle(_detourAngle, Maths.SignedAngle(from.WithY(0), to.WithY(0), Vector3.UnitY));
        var offset = Vector3.Transform(from, Quaternion.CreateFromAxisAngle(Vector3.UnitY, _detourAngle * part * Maths.DegreesToRadians));
        float length = float.Lerp(1, to.WithY(0).Length() / from.WithY(0).Length(), part);
        return unit + (offset * length).WithY(float.Lerp(from.Y, to.Y, part));
    }

    /// <summary>Whether a wall is between the unit's head and the camera, or close behind the camera.</summary>
    bool IsHidden(Vector3 unit, Vector3 camera)
    {
        var head = unit + Vector3.UnitY * _offset.Y;
        return Physics.Raycast(head, camera - head, out _, Vector3.Distance(head, camera) + Margin, Layers.MaskOf("Wall"));
    }

    /// <summary>Returns the point that is this many metres behind the unit on its path.</summary>
    Vector3 PointOnTrail(Vector3 unit, float metres)
    {
        var at = unit;
        for (int i = _trail.Count - 1; i >= 0; i--)
        {
            float length = Vector3.Distance(at, _trail[i]);
            if (length >= metres)
            {
                at = Vector3.Lerp(at, _trail[i], metres / length);
                break;
            }
            at = _trail[i];
            metres -= length;
        }
        return at + Vector3.UnitY * _offset.Y;
    }

    static Vector3 PositionSoon(NavAgent runner) => PositionAfter(runner, runner.Velocity.Length() * Foresight);

    /// <summary>Returns where the unit will be after this many metres of its path.</summary>
    static Vector3 PositionAfter(NavAgent runner, float metres)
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

    /// <summary>Turns the camera if the unit would be at the edge of the screen or behind the ability buttons.</summary>
    void KeepOnScreen(Vector3 unit)
    {
        var ahead = Transform.Forward.WithY(0);
        var toUnit = (unit - Transform.Position).WithY(0);
        float angle = MathF.Atan2(ahead.Z * toUnit.X - ahead.X * toUnit.Z, Vector3.Dot(ahead, toUnit)) / Maths.DegreesToRadians;
        // A unit close to the camera looks wider, so its middle has to be closer to the middle of the screen.
        float left = Widest * MathF.Min(1, Vector3.Distance(unit, Transform.Position) / _offset.Length());
        float right = MathF.Max(-left, Abilities - MathF.Atan2(Shoulder, toUnit.Length()) / Maths.DegreesToRadians);
        float excess = angle - Math.Clamp(angle, -left, right);
        Transform.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitY, excess * Maths.DegreesToRadians) * Transform.Rotation;
    }

    /// <summary>Returns the cover to which the unit runs, or null.</summary>
    ecs.CoverLink? FindCover()
    {
        var unit = Transform.Parent!.GetComponentInChildren<UnitModelController>()?.Unit ?? default;
        if (!unit.TryGet(out ecs.CurrentCover current) || !current.Entity.TryGet(out ecs.CoverLink link))
            return null;
        return link.Cover is null ? null : link;
    }
}
