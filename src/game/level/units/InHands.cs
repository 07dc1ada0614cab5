// Shows objects in a unit's hands, such as a magazine during a reload. The files in content/moves say when each object appears.
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;

namespace Korvel.Vosk;

sealed class InHands
{
    readonly FigureBody _figure;
    readonly Action<string> _tell;
    readonly Dictionary<Bone, Renderer> _held = [];
    MeleeWeaponTrail? _trail;
    Demo.Scripts.Runtime.Base.Weapon? _weapon;
    Renderer? _looks;
    string _shape = "";
    bool _closesLater;

    /// <param name="tell">Receives the names of all events that do not concern the hands, such as "step".</param>
    public InHands(FigureBody figure, Action<string> tell)
    {
        (_figure, _tell) = (figure, tell);
        figure.Happened += Follow;
    }

    public Demo.Scripts.Runtime.Base.Weapon? Weapon
    {
        get => _weapon;
        set
        {
            Restore();
            _weapon = value;
            _looks = value?.GetComponentInChildren<Renderer>(inactive: true);
            _shape = _looks?.Shape ?? "";
            _trail = value?.GetComponentInChildren<MeleeWeaponTrail>(inactive: true);
            if (_trail.IsAlive())
                _trail.Emit = false;
        }
    }

    /// <summary>Shows the weapon with its magazine again, and hides everything else in the unit's hands.</summary>
    public void Restore()
    {
        if (_looks.IsAlive())
            _looks.Shape = _shape;
        foreach (var held in _held.Values)
            (held.Shape, held.Enabled) = ("", false);
        if (_trail.IsAlive())
            _trail.Emit = false;
    }

    /// <summary>While the left hand throws a grenade, hides the new magazine. Must be called once per frame.</summary>
    public void Step()
    {
        if (_held.TryGetValue(Bone.LeftHand, out var held) && held.IsAlive())
            held.Enabled = held.Shape.Length > 0 && !_figure.IsLeftHandAway;
        if (_closesLater)
            Open(false);
    }

    void Follow(MoveEvent moment)
    {
        switch (moment.Kind)
        {
            case "weapon": Open(moment.What == "open"); break;
            case "left": Hold(Bone.LeftHand, moment.What); break;
            case "right": Hold(Bone.RightHand, moment.What); break;
            case "drops": Drop(moment); break;
            case "trail" when _trail.IsAlive(): _trail.Emit = moment.What == "on"; break;
            default: _tell(moment.Kind); break;
        }
    }

    /// <summary>Hides or shows the weapon's magazine. The shape without a magazine has "-open" at the end of its name.</summary>
    void Open(bool isOpen)
    {
        _closesLater = !isOpen && _figure.IsLeftHandAway;       // the hand has to be back to put the magazine in
        if (_looks.IsAlive() && !_closesLater)
            _looks.Shape = isOpen && ShapeReader.Has(_shape + "-open") ? _shape + "-open" : _shape;
    }

    void Hold(Bone hand, string what)
    {
        string shape = ShapeOf(what);
        if (!_held.TryGetValue(hand, out var held) || !held.IsAlive())
        {
            if (shape.Length == 0)
                return;
            var thing = new SceneObject("Held") { Layer = _figure.Object.Layer };
            thing.Transform.SetParent(_figure[hand], keepWorldPose: false);
            thing.Transform.LocalPosition = new(0, -0.08f, 0.02f);
            _held[hand] = held = thing.AddComponent<Renderer>();
        }
        held.Shape = shape;
        held.Enabled = shape.Length > 0;
    }

    void Drop(MoveEvent moment)
    {
        string shape = ShapeOf(moment.What);
        if (shape.Length == 0)
            return;
        var frame = _figure[moment.From switch { "left" => Bone.LeftHand, "right" => Bone.RightHand, _ => Bone.Weapon }];
        var thing = new SceneObject("Dropped");
        (thing.Transform.Position, thing.Transform.Rotation) = (frame.ToWorldPoint(Ahead(moment.Position)), frame.Rotation);
        var looks = thing.AddComponent<Renderer>();
        looks.Shape = shape;
        float thickness = looks.ShapeBox!.Value.Size.X;
        thing.AddComponent<FallingThing>().Throw(_figure.Transform.ToWorldDirection(Ahead(moment.Speed)), _figure.Transform.Position.Y + thickness / 2);
    }

    /// <summary>Returns the name of the 3D shape for a thing such as "magazine". Empty if there is none.</summary>
    string ShapeOf(string what)
    {
        if (what == "none")
            return "";
        string own = $"{_shape}-{what}";
        if (ShapeReader.Has(own))
            return own;
        return ShapeReader.Has(what) ? what : "";
    }

    /// <summary>Converts a point from the files in content/moves, where forward is negative z.</summary>
    static Vector3 Ahead(Vector3 point) => point with { Z = -point.Z };
}

/// <summary>Something that a unit drops, such as an empty magazine. It lands on its left or right side, and disappears after some seconds.</summary>
public sealed class FallingThing : Component
{
    const float Gravity = 9.8f, Bounce = 0.35f, Seconds = 2.5f;

    /// <summary>Degrees per second by which a thing on the ground turns onto its side.</summary>
    const float Tilting = 720;

    Vector3 _speed, _turn;
    float _lowest, _age;
    bool _hasLanded;

    /// <param name="lowest">Height of the thing's middle when it lies on the ground.</param>
    public void Throw(Vector3 speed, float lowest)
    {
        (_speed, _lowest) = (speed, lowest);
        _turn = new(Dice.Float(-400, 400), Dice.Float(-200, 200), Dice.Float(-400, 400));
    }

    protected override void OnUpdate()
    {
        float time = Clock.DeltaTime;
        _age += time;
        if (_age > Seconds)
        {
            Destroy(Object);
            return;
        }
        _speed.Y -= Gravity * time;
        var position = Transform.Position + _speed * time;
        if (position.Y < _lowest)
        {
            position.Y = _lowest;
            _speed = new(_speed.X * 0.5f, -_speed.Y * Bounce, _speed.Z * 0.5f);
            _hasLanded = true;
        }
        Transform.Position = position;
        var (turn, side) = (Transform.Rotation, Transform.Right);
        var flat = Maths.FromTo(side, side.Y < 0 ? -Vector3.UnitY : Vector3.UnitY) * turn;
        Transform.Rotation = _hasLanded ? Maths.RotateToward(turn, flat, Tilting * time) : Maths.FromEuler(_turn * time) * turn;
    }
}
