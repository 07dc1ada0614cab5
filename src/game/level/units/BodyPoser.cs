// Chooses what shows a unit's doing: the table of postures says which pose or movement belongs to what the game has told the
// body, and acts (a blow, a fall, a jump) interrupt it.
using Korvel.Engine.Animation;

namespace Korvel.Vosk;

sealed class BodyPoser
{
    const float SlowestStep = 0.35f, Leap = 20, SlideSpeed = 5, SlideLength = 2.6f, HeavyHit = 0.3f, ShotSwing = 0.055f;

    /// <summary>Where the eyes of somebody are who hides behind an edge that the player sees: while he looks out, while he does not, and in danger.</summary>
    const float EyesOut = 0.05f, EyesIn = -0.04f, EyesDown = -0.12f;

    /// <summary>Degrees by which a loosely held weapon is beside the aim: while that moves, and while it rests.</summary>
    const float MostSway = 2.5f, Drift = 0.35f;

    /// <summary>When the feet touch the ground in "jump-down".</summary>
    const float Landing = 0.7f;

    /// <summary>What a body shows while a condition holds.</summary>
    /// <param name="Shows">A pose; with "~" before it, a movement.</param>
    /// <param name="Seconds">To get there.</param>
    /// <param name="Enter">A movement that leads to it, for whoever holds a weapon.</param>
    sealed record Posture(Func<BodyPoser, bool> When, string Shows, float Seconds, string Enter = "");

    /// <summary>What a body can be doing; the first entry that holds is shown.</summary>
    static readonly Posture[] Postures =
    [
        new(body => body.Is(BodyParameter.IsPilot), "~drive", 0.2f),
        new(body => body.Is(BodyParameter.IsHostage) && body.IsHeld, "~captive", 0.25f),
        new(body => body.Is(BodyParameter.IsHostage), "~captive-kneel", 0.25f),
        new(body => body._state.HoldsCaptive, "~holding", 0.3f),
        new(body => body.Is(BodyParameter.IsPlanting), "~planting", 0.3f, Enter: "plant-begin"),
        new(body => body.Is(BodyParameter.Confusion), "~confused", 0.15f),
        new(body => body.Is(BodyParameter.HasDanger), "~duck", 0.05f),

        new(body => body.IsCrouching && body.Holds(Arms.None), "carry-hide", 0.26f),
        new(body => body.IsCrouching && body.Holds(Arms.Blade), "blade-hide", 0.26f),
        new(body => body.IsCrouching && body.IsInCover && body.IsLeft, "hide-left", 0.26f),
        new(body => body.IsCrouching && body.IsInCover, "hide", 0.26f),
        new(body => body.IsCrouching && body._aims && body.Holds(Arms.Launcher), "shoulder-kneel", 0.3f),
        new(body => body.IsCrouching && body._aims, "kneel-aim", 0.26f),
        new(body => body.IsCrouching, "kneel", 0.26f),
        new(body => body.IsInCover && body.Holds(Arms.Long) && body.IsLeft, "stand-cover-left", 0.3f),
        new(body => body.IsInCover && body.Holds(Arms.Long), "stand-cover", 0.3f),

        new(body => body._runs && body.Holds(Arms.None), "carry-run", 0.2f),
        new(body => body._runs && body.Holds(Arms.Blade), "charge", 0.2f),
        new(body => body._runs && body._state.Movement == MovementState.Sprinting, "sprint", 0.2f),
        new(body => body._runs, "run", 0.2f),

        new(body => body._aims && body.Holds(Arms.Launcher), "shoulder", 0.3f),
        new(body => body._aims && body.Holds(Arms.Heavy), "hip", 0.25f),
        new(body => body._aims && body.Holds(Arms.Blade), "blade-ready", 0.2f),
        new(body => body.UsesSight && body._state.AimsAtPoint && body.IsBehindLowCover, "point-over-cover", 0.2f),
        new(body => body.UsesSight && body._state.AimsAtPoint, "point", 0.25f),
        new(body => body.UsesSight && body.IsBehindLowCover && body.IsLeft, "scope-over-cover-left", 0.2f),
        new(body => body.UsesSight && body.IsBehindLowCover, "scope-over-cover", 0.2f),
        new(body => body.UsesSight, "scope", 0.25f),
        new(body => body._aims && body.IsBehindLowCover && body.IsLeft, "aim-over-cover-left", 0.16f),
        new(body => body._aims && body.IsBehindLowCover, "aim-over-cover", 0.16f),
        new(body => body._aims && body._state.HoldsWeaponLeft, "aim-left", 0.2f),
        new(body => body._aims, "aim", 0.2f),

        new(body => body.IsAtEase && body._idle == 0, "~idle", 0.4f),
        new(body => body.IsAtEase && body._idle == 1, "~idle-shoulder", 0.4f),
        new(body => body.IsAtEase && body._idle == 2, "~idle-check", 0.4f),
        new(body => body.Holds(Arms.None), "carry", 0.28f),
        new(body => body.IsAtEase && body._victory == 0, "~victory-neck", 0.28f),
        new(body => body.IsAtEase && body._victory == 1, "~victory-salute", 0.28f),
        new(body => body.IsAtEase, "~victory", 0.28f),
        new(body => body.Holds(Arms.Blade), "blade-ready", 0.28f),
        new(body => body._state.HoldsWeaponLeft, "stand-left", 0.28f),
        new(_ => true, "stand", 0.28f),
    ];

    /// <summary>What is in the hands, as far as it changes how one stands.</summary>
    enum Arms
    {
        None, Long, Short, Heavy, Launcher, Blade,
    }

    /// <summary>Movements of the strikes, by "MeleeAttackType".</summary>
    static readonly string[] Attacks = ["strike", "slash", "throw"];

    /// <summary>Movements of a death by the parameter "Death" of a death pack; 0 leaves the choice to the body.</summary>
    static readonly string[] Deaths = ["", "death-back", "death-face", "death-side", "death-cover", "death-blast", "death-kneeling"];

    readonly FigureBody _figure;
    readonly Animator _animator;
    readonly BodyState _state;
    readonly int _attack = Animator.HashOf(BodyParameter.MeleeAttack), _hit = Animator.HashOf(BodyParameter.Hit),
        _die = Animator.HashOf(BodyParameter.Die);
    Posture _posture = Postures[^1];
    bool _isActing, _runs, _aims, _isMoved, _isHanding;
    readonly int _victory = Dice.Int(0, 3);
    int _idle = -1;
    string _shows = "", _name = "";
    bool _isMove;
    float _speed, _look, _glance, _hurt, _sway = 1, _swayTime = Dice.Float(0, 9);
    Vector2 _trail;
    Vector3 _position;

    public BodyPoser(FigureBody figure, Animator animator, BodyState state)
    {
        (_figure, _animator, _state) = (figure, animator, state);
        animator.Body = figure;
        animator.Triggered += React;
    }

    public FigureBody Figure => _figure;

    /// <summary>The pose in which the body crouches in cover.</summary>
    public string HidingPose { get; init; } = "hide";

    /// <summary>How it drives or flies something; with "~" before it, a movement.</summary>
    public string PilotPose { get; init; } = "~drive";

    /// <summary>How far a hit moves the body; 1 is an enemy's.</summary>
    public float Flinching { get; init; } = 1;

    /// <summary>It crouched behind something that it now looks over.</summary>
    public bool IsBehindLowCover { get; set; }

    public bool IsDead { get; private set; }

    /// <summary>A captive in the hands of somebody.</summary>
    public bool IsHeld { get; set; }

    public bool IsCrouching { get; set; }

    public bool HasWeapon { get; set; }

    public bool IsAtEase { get; set; }

    /// <summary>Metres to where it runs; endless when nothing leads it.</summary>
    public float WayLeft { get; set; } = float.MaxValue;

    /// <summary>Less than a third of its health is left.</summary>
    public bool IsWeak { get; set; }

    /// <summary>Height of the edge behind which it keeps its head; without one the poses alone say how high that is.</summary>
    public float? Edge { get; set; }

    /// <summary>It knows better than to look out of its cover.</summary>
    public bool IsAimedAt { get; set; }

    /// <summary>It holds its weapon on somebody.</summary>
    public bool IsAiming => _aims && !IsDead;

    bool IsInDanger => IsAimedAt || Edge != null && (IsWeak || _hurt > 0);

    bool IsInCover => _animator.GetBool(BodyParameter.InCoverBool);

    bool IsLeft => _animator.GetFloat(BodyParameter.CoverSide) > 0.75f;

    bool UsesSight => _aims && _state.AimsDown && Holds(Arms.Long);

    bool Is(string parameter) => _animator.GetBool(parameter);

    bool Holds(Arms arms) => arms == Held;

    Arms Held => !HasWeapon ? Arms.None : _state.HeldAs switch
    {
        EnumItemType.NONE or EnumItemType.GEAR => Arms.None,
        EnumItemType.KNIFE or EnumItemType.MACHETE => Arms.Blade,
        EnumItemType.ROCKET_LAUNCHER => Arms.Launcher,
        EnumItemType.CHAIN_GUN => Arms.Heavy,
        EnumItemType.PISTOL => Arms.Short,
        _ => Arms.Long,
    };

    /// <summary>One of the ways to stand around, from 0.</summary>
    public void Idle(int kind) => _idle = kind;

    /// <summary>Plays a movement once, whatever the body does; then it is what the game wants again.</summary>
    public void Act(string move, float seconds = 0, float blend = 0.08f)
    {
        if (IsDead)
            return;
        _figure.Play(move, seconds, blend);
        _isActing = true;
    }

    /// <summary>Shows a jump, while somebody moves the unit through the air for so many seconds.</summary>
    public void Jump(float seconds) => Act("jump-down", BodyMove.Read("jump-down").Length / Landing * MathF.Max(seconds, 0.1f));

    /// <param name="side">−1 from its left, 1 from its right.</param>
    /// <param name="part">Of its whole health.</param>
    public void Flinch(float side, bool isHead, float part)
    {
        if (IsDead)
            return;
        if (part >= HeavyHit)
            Act("stagger", 0, 0.05f);
        else
            _figure.Add(isHead ? "flinch-head" : side < -0.5f ? "flinch-left" : side > 0.5f ? "flinch-right" : "flinch-front", (0.7f + 2 * part) * Flinching);
        _hurt = 1;
    }

    /// <param name="move">How it falls; nothing when something else moves it.</param>
    public void Die(string move)
    {
        if (IsDead)
            return;
        IsDead = true;
        _figure.StopUpper();
        if (move.Length > 0)
            _figure.Play(move, 0, 0.06f);
    }

    /// <summary>Chooses how it dies by where the hit came from, as the body sees it: to the right, ahead.</summary>
    /// <param name="hasWallBehind">Nobody falls backwards into a wall.</param>
    public string DeathFrom(Vector2 side, bool isThrown, bool canSlump, bool hasWallBehind)
    {
        int wanted = (int)_animator.GetFloat(BodyParameter.Death);
        if (wanted > 0 && wanted < Deaths.Length)
            return Deaths[wanted];
        return isThrown && !hasWallBehind ? "death-blast" : canSlump ? "death-cover"
            : MathF.Abs(side.X) > MathF.Abs(side.Y) * 1.2f ? "death-side"
            : side.Y < 0 || hasWallBehind || Dice.Int(0, 3) == 0 ? "death-face" : "death-back";
    }

    public void Revive()
    {
        IsDead = false;
        Act("get-up");
    }

    public void Reload(BodyClip clip, float speed)
    {
        string move = clip.Move.Length > 0 ? clip.Move : _state.Held switch
        {
            EnumItemType.PISTOL => "reload-pistol",
            EnumItemType.SHOTGUN => "reload-shotgun",
            EnumItemType.SNIPER_RIFLE => "reload-sniper",
            EnumItemType.CROSSBOW or EnumItemType.BOW => "reload-crossbow",
            EnumItemType.CHAIN_GUN => "reload-machine-gun",
            EnumItemType.ROCKET_LAUNCHER => "reload-launcher",
            _ => "reload-rifle",
        };
        float seconds = clip.Seconds / MathF.Max(speed, 0.01f);
        if (Held is Arms.Heavy or Arms.Launcher)
            Act(move, seconds);         // on one knee, with the whole body
        else
            _figure.PlayUpper(move, seconds);
    }

    public void StopReload() => _figure.StopUpper();

    public void Step(float time)
    {
        Measure(time);
        _runs = _state.Movement >= MovementState.Running && _speed > SlowestStep;
        _aims = !Holds(Arms.None) && !IsInCover && !_runs && !_state.IsUpperBodyOff && (_state.HoldsUp ?? (_state.Look > 0 && _state.Ready == 0));
        if (!IsDead)
            Choose(time);
        Duck(time);

        // Aim and recoil fade in and out with the pose, or the weapon would jump.
        bool points = _aims && !IsDead && !_isActing && Held != Arms.Blade;
        _look = Maths.MoveToward(_look, points ? 1 : 0, time / 0.15f);
        var aim = Sway(time) * _look;
        (_figure.AimYaw, _figure.AimPitch) = (aim.X, -aim.Y);
        float shot = _state.SinceShot;
        _figure.Recoil = IsDead || shot > 1 ? 0 : MathF.Exp(-shot / ShotSwing) * MathF.Cos(16 * shot);
        _hurt = Maths.MoveToward(_hurt, 0, time / 4);
        _figure.Breath = IsDead ? 0 : IsWeak ? 2 : 1 + _hurt * 0.4f;
        _figure.RunSpeed = IsDead || _isActing || IsCrouching || _speed < SlowestStep ? 0 : _speed;
        _figure.StrideOffset = _animator.GetFloat(BodyParameter.MoveAnimationOffset);
        string pace = _state.Movement == MovementState.Sprinting ? BodyParameter.SprintMultiplier : BodyParameter.MoveMultiplier;
        _figure.StrideRate = _animator.GetFloat(pace) is > 0 and var rate ? rate : 1;
    }

    /// <summary>Whoever does not look through his sight holds the weapon loosely: it trails behind his aim and never quite rests.</summary>
    Vector2 Sway(float time)
    {
        _sway = Maths.MoveToward(_sway, _state.SwaysFreely ? 1 : 0, time / 0.25f);
        _swayTime += time;
        var aim = _state.AimInput;
        _trail = Vector2.Lerp(_trail, aim, 1 - MathF.Exp(-14 * time));
        var behind = _trail - aim;
        if (behind.Length() > MostSway)
            behind *= MostSway / behind.Length();
        return aim + (behind + new Vector2(MathF.Sin(1.3f * _swayTime), MathF.Sin(2.1f * _swayTime)) * Drift) * _sway;
    }

    void Choose(float time)
    {
        if (_runs && !_isActing && _speed >= SlideSpeed && WayLeft < SlideLength)
            Act("slide", BodyMove.Read("slide").Length * SlideSpeed * 1.36f / MathF.Max(_speed, SlideSpeed));
        if (_isActing)
        {
            // Who slides into his cover with the finger down comes out of it at once: the first shot does not wait.
            bool rises = _aims && _figure.PoseName == "slide" && _speed < SlideSpeed / 2;
            if (_figure.IsMoving && !rises)
                return;
            _isActing = false;
        }
        var wanted = _posture;
        foreach (var posture in Postures)
            if (posture.When(this))
            {
                wanted = posture;
                break;
            }
        if (wanted != _posture)
        {
            (_posture, _glance) = (wanted, Dice.Float(3, 5));
            _isHanding = wanted.Enter.Length > 0 && !Holds(Arms.None);
            if (_isHanding)
                _figure.Play(wanted.Enter);
        }
        if (_isHanding && _figure.IsMoving)
            return;
        _isHanding = false;
        if (LooksOver(time))
            return;
        string shows = _state.Instead(wanted.Shows switch { "hide" => HidingPose, "~drive" => PilotPose, _ => wanted.Shows });
        if (!ReferenceEquals(shows, _shows))
            (_shows, _isMove, _name) = (shows, shows[0] == '~', shows.TrimStart('~'));
        if (_isMove)
            _figure.Keep(_name, wanted.Seconds);
        else
            _figure.SetPose(_name, wanted.Seconds);
    }

    /// <summary>Whoever hides wants to know what the others do.</summary>
    bool LooksOver(float time)
    {
        if (_posture.Shows != "hide" || _figure.IsUpperMoving)
            return false;
        if (_figure.PoseName == "look-over")
            return _figure.IsMoving && !IsInDanger;
        _glance -= time;
        if (_glance > 0 || IsInDanger)
            return false;
        _glance = Dice.Float(3, 5);
        _figure.Play("look-over", 0, 0.1f);
        return true;
    }

    /// <summary>Covers differ in height, and whatever the body does behind one, reloading too, its head stays down.</summary>
    void Duck(float time)
    {
        bool hides = Edge != null && !IsDead && IsCrouching && IsInCover;
        _figure.Ducks = Maths.MoveToward(_figure.Ducks, hides ? 1 : 0, time / 0.12f);
        if (!hides)
            return;
        float eyes = Edge!.Value + (IsInDanger ? EyesDown : _figure.PoseName == "look-over" ? EyesOut : EyesIn);
        _figure.HighestEyes = _figure.Ducks < 1 ? eyes : Maths.MoveToward(_figure.HighestEyes, eyes, time * 0.6f);
    }

    /// <summary>Scripts can play every movement by setting a trigger of its name.</summary>
    void React(int trigger)
    {
        if (trigger == _attack)
            Act(Attacks[Math.Clamp((int)_animator.GetFloat(BodyParameter.MeleeAttackType), 0, Attacks.Length - 1)]);
        else if (trigger != _hit && trigger != _die && BodyMove.Find(trigger) is { } move)
            Act(move);
    }

    /// <summary>
    /// Legs follow the ground that passes below them, whoever moves the unit: its agent, a script, or nobody. A jump to
    /// another position is no step.
    /// </summary>
    void Measure(float time)
    {
        var position = _figure.Transform.Position;
        if (time > 0)
        {
            var way = _figure.Transform.ToLocalDirection((position - _position).WithY(0));
            float speed = way.Length() / time;
            if (!_isMoved || speed > Leap)
                (speed, way) = (0, default);
            _speed += (speed - _speed) * (1 - MathF.Exp(-18 * time));
            if (way != default)
                _figure.RunDirection = Vector2.Lerp(_figure.RunDirection, Vector2.Normalize(new(way.X, way.Z)), 1 - MathF.Exp(-14 * time));
            _position = position;
        }
        _isMoved = true;
    }
}
