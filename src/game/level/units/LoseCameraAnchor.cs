using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <summary>
/// The eye above a unit that has fallen: from behind it, as the template says, and from higher or from another side where something
/// would stand between them. It stays with the chest, wherever the body rolls and whatever falls beside it. On its way there, from
/// what the main camera sees just then, it comes nearer where it would pass through a wall.
/// </summary>
public sealed class LoseCameraAnchor : Component
{
    /// <summary>Degrees round the unit and upward, from the template's position. The first from which all of the body is seen is taken.</summary>
    static readonly (float Turn, float Rise)[] Seats =
    [
        (0, 0), (0, 10), (0, 20), (0, 32), (30, 0), (-30, 0), (30, 15), (-30, 15), (60, 0), (-60, 0), (60, 20), (-60, 20), (30, 32), (-30, 32),
        (100, 10), (-100, 10), (0, 40), (60, 38), (-60, 38), (100, 30), (-100, 30), (150, 20), (-150, 20),
        (0, -14), (0, -24),         // below a roof
    ];

    static readonly Bone[] Parts = [Bone.Head, Bone.Chest, Bone.Hips, Bone.LeftShin, Bone.RightShin];

    /// <summary>Metres that have to be free: above the middle of a part, on each side of the eye, and behind it.</summary>
    const float Above = 0.1f, Beside = 0.5f, Behind = 0.3f;

    /// <summary>Seconds from where the main camera was to the first seat, and from one look for a better seat to the next.</summary>
    const float Rising = 0.7f, Patience = 0.2f;

    /// <summary>How fast it goes over to another seat.</summary>
    const float Gliding = 5;

    /// <summary>Before a wall it keeps at least this part of its distance; how fast it comes nearer there, and falls back behind it.</summary>
    const float Nearest = 0.4f, Closing = 5, Returning = 2.5f;

    static readonly int Walls = Layers.MaskOf("Wall", "DestructibleWall");

    UnitModelController? _model;
    Vector3 _offset;                            // from the unit, as the template says
    Vector3 _from;                              // where the main camera was when the unit fell
    (float Turn, float Rise) _seat, _at;        // the chosen seat, and how far it has gone over to that
    float _untilLook;                           // seconds
    float _risen;                               // the part of its way to the first seat that it has gone
    float _distance;                            // the part of its distance that walls leave
    bool _hasSeat;

    protected override void OnCreated() => _offset = Transform.LocalPosition;

    protected override void OnLateUpdate()
    {
        _model ??= Transform.Parent!.GetComponentInChildren<UnitModelController>();
        if (_model is not { Unit: { IsAlive: true } unit, Skin: { } body } || unit.Get<ecs.Health>().IsAlive)
        {
            (_hasSeat, _seat, _untilLook, _risen, _distance) = (false, Seats[0], 0, 0, 1);
            _from = Transform.Position = Camera.Main?.Transform.Position ?? Transform.Position;
            return;
        }
        if ((_untilLook -= Clock.DeltaTime) <= 0)
        {
            Choose(body);
            _untilLook = Patience;
        }
        float part = _hasSeat ? Math.Min(1, Gliding * Clock.DeltaTime) : 1;
        _at = (float.Lerp(_at.Turn, _seat.Turn, part), float.Lerp(_at.Rise, _seat.Rise, part));
        _hasSeat = true;
        _risen = Math.Min(1, _risen + Clock.DeltaTime / Rising);
        var eye = Vector3.Lerp(_from, EyeAt(body, _at), Ease.InOutSine.At(_risen));
        var chest = body.Bones[(int)Bone.Chest].Position;
        float free = _risen < 1 ? FreePart(chest, eye) : 1;
        _distance = Maths.MoveToward(_distance, free, (free < _distance ? Closing : Returning) * Clock.DeltaTime);
        Transform.Position = Vector3.Lerp(chest, eye, _distance);
    }

    /// <summary>Of the way from the chest to the eye: up to the first wall.</summary>
    static float FreePart(Vector3 chest, Vector3 eye)
    {
        float length = Vector3.Distance(chest, eye);
        return Physics.Raycast(chest, eye - chest, out var wall, length + Behind, Walls) ? Math.Clamp((wall.Distance - Behind) / length, Nearest, 1) : 1;
    }

    /// <summary>Once it has arrived it stays, unless another seat is better.</summary>
    void Choose(ISkin body)
    {
        int least = _risen < 1 ? int.MaxValue : CountHidden(body, _seat);
        foreach (var seat in Seats)
        {
            if (least == 0)
                return;
            if (CountHidden(body, seat) is var hidden && hidden < least)
                (_seat, least) = (seat, hidden);
        }
    }

    Vector3 EyeAt(ISkin body, (float Turn, float Rise) seat)
    {
        var back = _offset.WithY(0);
        var raised = Maths.AngleAxis(seat.Rise, Vector3.Cross(back, Vector3.UnitY).Normalized());
        return body.Bones[(int)Bone.Chest].Position
            + Vector3.Transform(Vector3.Transform(_offset, raised), Transform.Parent!.Rotation * Maths.AngleAxis(seat.Turn, Vector3.UnitY));
    }

    /// <summary>Of the parts of the body; what stands right beside the eye would fill half of the picture, and counts too.</summary>
    int CountHidden(ISkin body, (float Turn, float Rise) seat)
    {
        var eye = EyeAt(body, seat);
        var chest = body.Bones[(int)Bone.Chest].Position;
        var aside = Vector3.Cross(eye - chest, Vector3.UnitY).Normalized() * Beside;
        return Parts.Count(part => IsHidden(body.Bones[(int)part].Position, eye)) + (IsHidden(chest, eye + aside) ? 1 : 0) + (IsHidden(chest, eye - aside) ? 1 : 0);
    }

    /// <summary>Asked from the part: a wall in which the eye is would not be met from there.</summary>
    static bool IsHidden(Vector3 part, Vector3 eye)
    {
        part.Y += Above;
        return Physics.Raycast(part, eye - part, out _, Vector3.Distance(part, eye) + Behind, Walls);
    }
}
