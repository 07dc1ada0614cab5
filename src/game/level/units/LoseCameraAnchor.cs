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

    /// <summary>Metres: above the middle of a part, on each side of the eye, and behind it.</summary>
    const float Above = 0.1f, Beside = 0.5f, Behind = 0.3f;

    /// <summary>How fast it goes over to another seat, and after how many seconds it looks for one again.</summary>
    const float Gliding = 5, Patience = 0.2f;

    /// <summary>Seconds to its seat; the part of its distance that it keeps on the way, and how fast it comes nearer and falls back.</summary>
    const float Rising = 0.7f, Nearest = 0.4f, Closing = 5, Returning = 2.5f;

    static readonly int Walls = Layers.MaskOf("Wall", "DestructibleWall");

    Vector3 _offset, _from;
    UnitModelController? _model;
    (float Turn, float Rise) _seat, _at;
    float _rest, _risen, _near;
    bool _hasFallen;

    protected override void OnCreated() => _offset = Transform.LocalPosition;

    protected override void OnLateUpdate()
    {
        _model ??= Transform.Parent!.GetComponentInChildren<UnitModelController>();
        if (_model is not { Unit: { IsAlive: true } unit, Skin: { } body } || unit.Get<ecs.Health>().IsAlive)
        {
            (_hasFallen, _seat, _rest, _risen, _near) = (false, Seats[0], 0, 0, 1);
            _from = Transform.Position = Camera.Main?.Transform.Position ?? Transform.Position;
            return;
        }
        if ((_rest -= Clock.DeltaTime) <= 0)
        {
            Choose(body);
            _rest = Patience;
        }
        float part = _hasFallen ? Math.Min(1, Gliding * Clock.DeltaTime) : 1;
        _at = (float.Lerp(_at.Turn, _seat.Turn, part), float.Lerp(_at.Rise, _seat.Rise, part));
        _hasFallen = true;
        _risen = Math.Min(1, _risen + Clock.DeltaTime / Rising);
        var eye = Vector3.Lerp(_from, EyeAt(body, _at), Ease.InOutSine.At(_risen));
        var chest = body.Bones[(int)Bone.Chest].Position;
        float free = _risen < 1 ? FreePart(chest, eye) : 1;
        _near = Maths.MoveToward(_near, free, (free < _near ? Closing : Returning) * Clock.DeltaTime);
        Transform.Position = Vector3.Lerp(chest, eye, _near);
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
