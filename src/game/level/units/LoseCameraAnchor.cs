using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <summary>Shows the player's body after he has fallen. The camera looks from a direction in which no wall hides the body.</summary>
public sealed class LoseCameraAnchor : Component
{
    /// <summary>Camera positions, in degrees around the unit and upwards. The first that shows the whole body is taken.</summary>
    static readonly (float Turn, float Rise)[] Directions =
    [
        (0, 0), (0, 10), (0, 20), (0, 32), (30, 0), (-30, 0), (30, 15), (-30, 15), (60, 0), (-60, 0), (60, 20), (-60, 20), (30, 32), (-30, 32),
        (100, 10), (-100, 10), (0, 40), (60, 38), (-60, 38), (100, 30), (-100, 30), (150, 20), (-150, 20),
        (0, -14), (0, -24),         // from below, for a body under a roof
    ];

    static readonly Bone[] Parts = [Bone.Head, Bone.Chest, Bone.Hips, Bone.LeftShin, Bone.RightShin];

    /// <summary>A part of the body counts as visible if the camera sees the point this many metres above it.</summary>
    const float AbovePart = 0.1f;

    /// <summary>Metres from the head's bone to the top of the helmet.</summary>
    const float HelmetHeight = 0.3f;

    /// <summary>Metres to the left and right of the camera that should be free of walls.</summary>
    const float BesideCamera = 0.5f;

    /// <summary>Metres behind the camera that should be free of walls.</summary>
    const float BehindCamera = 0.3f;

    /// <summary>Seconds that the camera takes to reach its position.</summary>
    const float Approach = 0.7f;

    /// <summary>Seconds between two searches for a better position.</summary>
    const float SearchInterval = 0.2f;

    /// <summary>How fast the camera changes to a new direction. A larger number is faster.</summary>
    const float Gliding = 5;

    /// <summary>Smallest distance from the camera to the unit, as a fraction of the usual distance.</summary>
    const float Nearest = 0.4f;

    /// <summary>How fast the camera comes closer to the unit to avoid a wall. A larger number is faster.</summary>
    const float ClosingSpeed = 5;

    /// <summary>How fast the camera returns to its usual distance after it has avoided a wall. A larger number is faster.</summary>
    const float ReturningSpeed = 2.5f;

    static readonly int Walls = Layers.MaskOf("Wall", "DestructibleWall");

    UnitModelController? _model;
    Vector3 _offset;                            // usual position of the camera, relative to the unit
    Vector3 _start;                             // where the main camera was when the unit fell
    (float Turn, float Rise) _wanted, _current;
    bool _hasDirection;
    float _untilSearch;                         // seconds until the camera looks for a better direction
    float _approached;                          // the camera's progress from _start (0) to its final position (1)
    float _distance;                            // distance from the body's chest to the camera, as a fraction of the usual distance

    protected override void OnCreated() => _offset = Transform.LocalPosition;

    protected override void OnLateUpdate()
    {
        _model ??= Transform.Parent!.GetComponentInChildren<UnitModelController>();
        if (_model is not { Unit: { IsAlive: true } unit, Skin: { } body } || unit.Get<ecs.Health>().IsAlive)
        {
            StayWithMainCamera();
            return;
        }
        _untilSearch -= Clock.DeltaTime;
        if (_untilSearch <= 0)
        {
            ChooseDirection(body);
            _untilSearch = SearchInterval;
        }
        float part = _hasDirection ? Math.Min(1, Gliding * Clock.DeltaTime) : 1;
        _current = (float.Lerp(_current.Turn, _wanted.Turn, part), float.Lerp(_current.Rise, _wanted.Rise, part));
        _hasDirection = true;
        _approached = Math.Min(1, _approached + Clock.DeltaTime / Approach);
        var camera = Vector3.Lerp(_start, PositionAt(body, _current), Ease.InOutSine.At(_approached));
        var chest = body.Bones[(int)Bone.Chest].Position;
        float free = _approached < 1 ? FreePart(chest, camera) : 1;
        _distance = Maths.MoveToward(_distance, free, (free < _distance ? ClosingSpeed : ReturningSpeed) * Clock.DeltaTime);
        Transform.Position = Vector3.Lerp(chest, camera, _distance);
    }

    void StayWithMainCamera()
    {
        _hasDirection = false;
        _wanted = Directions[0];
        _untilSearch = 0;
        _approached = CameraManager.GetActiveCamera()?.type == EnumCameraType.FIRST_PERSON ? 1 : 0;     // from the unit's own eyes, the camera jumps
        _distance = 1;
        _start = Camera.Main?.Transform.Position ?? Transform.Position;
        Transform.Position = _start;
    }

    /// <summary>Returns how much of the line from the chest to the camera is free of walls. 1 is the whole line.</summary>
    static float FreePart(Vector3 chest, Vector3 camera)
    {
        float length = Vector3.Distance(chest, camera);
        bool isWallThere = Physics.Raycast(chest, camera - chest, out var wall, length + BehindCamera, Walls);
        return isWallThere ? Math.Clamp((wall.Distance - BehindCamera) / length, Nearest, 1) : 1;
    }

    /// <summary>Chooses the direction that shows most of the body.</summary>
    void ChooseDirection(ISkin body)
    {
        int least = _approached < 1 ? int.MaxValue : CountHidden(body, _wanted);
        foreach (var direction in Directions)
        {
            if (least == 0)
                return;
            int hidden = CountHidden(body, direction);
            if (hidden < least)
                (_wanted, least) = (direction, hidden);
        }
    }

    Vector3 PositionAt(ISkin body, (float Turn, float Rise) direction)
    {
        var back = _offset.WithY(0);
        var raised = Maths.AngleAxis(direction.Rise, Vector3.Cross(back, Vector3.UnitY).Normalized());
        return body.Bones[(int)Bone.Chest].Position
            + Vector3.Transform(Vector3.Transform(_offset, raised), Transform.Parent!.Rotation * Maths.AngleAxis(direction.Turn, Vector3.UnitY));
    }

    /// <summary>Returns how many parts of the body and its helmet are hidden by walls, plus 1 for each wall close beside the camera.</summary>
    int CountHidden(ISkin body, (float Turn, float Rise) direction)
    {
        var camera = PositionAt(body, direction);
        var chest = body.Bones[(int)Bone.Chest].Position;
        var aside = Vector3.Cross(camera - chest, Vector3.UnitY).Normalized() * BesideCamera;
        int hidden = Parts.Count(part => IsHidden(body.Bones[(int)part].Position, camera));
        var head = body.Bones[(int)Bone.Head].Position;
        if (IsHidden(head + (head - chest).Normalized() * HelmetHeight, camera))
            hidden++;
        if (IsHidden(chest, camera + aside))
            hidden++;
        if (IsHidden(chest, camera - aside))
            hidden++;
        return hidden;
    }

    static bool IsHidden(Vector3 part, Vector3 camera)
    {
        part.Y += AbovePart;
        // The camera may be inside a wall. A ray from there would not hit the wall, so the ray starts at the body.
        return Physics.Raycast(part, camera - part, out _, Vector3.Distance(part, camera) + BehindCamera, Walls);
    }
}
