// Chooses the pose or animation that shows what a unit is doing. Lasting poses come from the table Postures. Short actions interrupt them.
using Korvel.Engine.Animation;

namespace Korvel.Vosk;

sealed class BodyPoser
{
    const float SlowestStep = 0.35f, Leap = 20, SlideSpeed = 5, SlideLength = 2.6f, HeavyHit = 0.3f, ShotSwing = 0.055f;

    /// <summary>Height of a unit's eyes above the edge of its cover, in metres. Negative if the eyes are below the edge.</summary>
    const float EyesOut = 0.05f, EyesIn = -0.04f, EyesDown = -0.12f;

    /// <summary>Largest angle by which the weapon lags behind the unit's aim, in degrees.</summary>
    const float MostSway = 2.5f;

    /// <summary>Degrees by which the weapon sways to each side while the unit aims.</summary>
    const float Drift = 0.35f;

    /// <summary>Seconds after which the feet touch the ground in the animation "jump-down".</summary>
    const float Landing = 0.7f;

    /// <summary>A pose or animation that the body shows while a condition is true.</summary>
    /// <param name="Shows">Name of the pose. A name that begins with "~" is the name of an animation.</param>
    /// <param name="Seconds">Time that the body takes to change to this pose or animation.</param>
    /// <param name="Enter">Animation that is played before the pose, if the unit holds a weapon.</param>
    sealed record Posture(Func<BodyPoser, bool> When, string Shows, float Seconds, string Enter = "");

    /// <summary>Everything that a body can be doing. The first entry whose condition is true is shown.</summary>
    static readonly Posture[] Postures =
    [
        new(body => body.Is(BodyParameter.IsPilot), "~drive", 0.2f),
        new(body => body.Is(BodyParameter.IsHostage) && body.IsHeld, "~captive", 0.25f),
        new(body => body.Is(BodyParameter.IsHostage), "~captive-kneel", 0.25f),
        new(body => body._state.HoldsCaptive, "~holding", 0.3f),
        new(body => body.Is(BodyParameter.IsPlanting), "~planting", 0.3f, Enter: "plant-begin"),
        new(body => body.Is(BodyParameter.Confusion) && body.Holds(Arms.Blade), "~confused-blade", 0.15f),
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
        new(body => body._runs && body.Holds(Arms.Launcher), "shoulder-run", 0.2f),
        new(body => body._runs && body.HoldsBow, "bow-run", 0.2f),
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

        new(body => body.IsAtEase && body._idle >= 0 && body.HoldsBow, "~idle", 0.4f),
        new(body => body.IsAtEase && body._idle == 0, "~idle", 0.4f),
        new(body => body.IsAtEase && body._idle == 1 && !body.Holds(Arms.Short), "~idle-shoulder", 0.4f),
        new(body => body.IsAtEase && body._idle >= 1, "~idle-check", 0.4f),
        new(body => body.Holds(Arms.None), "carry", 0.28f),
        new(body => body.IsAtEase && body.Holds(Arms.Launcher), "shoulder-ease", 0.28f),
        new(body => body.IsAtEase && body.HoldsBow, "~victory-bow", 0.28f),
        new(body => body.IsAtEase && body._victory == 0 && body.Holds(Arms.Long), "~victory-neck", 0.28f),
        new(body => body.IsAtEase && body._victory == 1, "~victory-salute", 0.28f),
        new(body => body.IsAtEase && body.Holds(Arms.Short), "~victory-pistol", 0.28f),
        new(body => body.IsAtEase, "~victory", 0.28f),
        new(body => body.Holds(Arms.Blade), "blade-ready", 0.28f),
        new(body => body._state.HoldsWeaponLeft, "stand-left", 0.28f),
        new(_ => true, "stand", 0.28f),
    ];

    /// <summary>Kinds of weapons that need different poses.</summary>
    enum Arms
    {
        None, Long, Short, Heavy, Launcher, Blade,
    }

    /// <summary>Animations for attacks without bullets. The animator's parameter "MeleeAttackType" is an index in this list.</summary>
    static readonly string[] Attacks = ["strike", "slash", "throw"];

    readonly FigureBody _figure;
    readonly Animator _animator;
    readonly BodyState _state;
    readonly int _attack = Animator.HashOf(BodyParameter.MeleeAttack), _hit = Animator.HashOf(BodyParameter.Hit),
        _die = Animator.HashOf(BodyParameter.Die);
    Posture _posture = Postures[^1];
    bool _isActing, _runs, _aims, _hasPosition, _isEntering;
    readonly int _victory = Dice.Int(0, 3);
    int _idle = -1;
    string _shows = "", _name = "";
    bool _isMove;
    float _speed, _look, _untilGlance, _hurt, _sway = 1, _swayTime = Dice.Float(0, 9);
    Vector2 _trail;
    Vector3 _position;

    public BodyPoser(FigureBody figure, Animator animator, BodyState state)
    {
        _figure = figure;
        _animator = animator;
        _state = state;
        animator.Body = figure;
        animator.Triggered += PlayMoveFor;
    }

    public FigureBody Figure => _figure;

    public string HidingPose { get; init; } = "hide";

    /// <summary>Pose for driving or flying. A name that begins with "~" is an animation.</summary>
    public string PilotPose { get; init; } = "~drive";

    /// <summary>Pose of a stunned unit. A name that begins with "~" is an animation.</summary>
    public string StunnedPose { get; init; } = "~confused";

    /// <summary>Factor for how far a hit moves the body. 1 is normal.</summary>
    public float Flinching { get; init; } = 1;

    /// <summary>Whether the unit's cover is so low that the unit shoots over it.</summary>
    public bool IsBehindLowCover { get; set; }

    public bool IsDead { get; private set; }

    /// <summary>Whether an enemy holds the unit as a hostage.</summary>
    public bool IsHeld { get; set; }

    public bool IsCrouching { get; set; }

    public bool HasWeapon { get; set; }

    public bool IsAtEase { get; set; }

    /// <summary>Metres that the unit still has to run. Very large if the unit has no path.</summary>
    public float DistanceLeft { get; set; } = float.MaxValue;

    /// <summary>Whether the unit has little health left.</summary>
    public bool IsWeak { get; set; }

    /// <summary>Height of the cover's edge in metres. A hiding unit keeps its head below it. If null, the unit does not duck.</summary>
    public float? Edge { get; set; }

    public bool IsAimedAt { get; set; }

    public bool IsAiming => _aims && !IsDead;

    bool IsInDanger
    {
        get
        {
            if (IsAimedAt)
                return true;
            bool isHurt = IsWeak || _hurt > 0;
            return isHurt && Edge != null;
        }
    }

    bool IsInCover => _animator.GetBool(BodyParameter.InCoverBool);

    bool IsLeft => _animator.GetFloat(BodyParameter.CoverSide) > 0.75f;

    bool UsesSight => _aims && _state.AimsDown && Holds(Arms.Long);

    bool Is(string parameter) => _animator.GetBool(parameter);

    bool Holds(Arms arms) => arms == Held;

    /// <summary>Whether the unit holds a crossbow. Beside the body, its wide bow would cut through chest and neck.</summary>
    bool HoldsBow => HasWeapon && _state.HeldAs is EnumItemType.CROSSBOW or EnumItemType.BOW;

    Arms Held => !HasWeapon ? Arms.None : _state.HeldAs switch
    {
        EnumItemType.NONE or EnumItemType.GEAR => Arms.None,
        EnumItemType.KNIFE or EnumItemType.MACHETE => Arms.Blade,
        EnumItemType.ROCKET_LAUNCHER => Arms.Launcher,
        EnumItemType.CHAIN_GUN => Arms.Heavy,
        EnumItemType.PISTOL => Arms.Short,
        _ => Arms.Long,
    };

    /// <summary>Chooses an animation for waiting: 0 is "idle", 1 is "idle-shoulder" (or "idle-check" with a pistol), 2 is "idle-check".</summary>
    public void Idle(int kind) => _idle = kind;

    /// <summary>Plays an animation once. Does nothing if the unit is dead.</summary>
    public void Act(string move, float seconds = 0, float blend = 0.08f)
    {
        if (IsDead)
            return;
        _figure.Play(move, seconds, blend);
        _isActing = true;
    }

    /// <summary>Shows a jump that lands after this many seconds. Does not move the unit.</summary>
    public void Jump(float seconds) => Act("jump-down", BodyMove.Read("jump-down").Length / Landing * MathF.Max(seconds, 0.1f));

    /// <param name="side">Where the hit comes from: −1 is left, 1 is right.</param>
    /// <param name="part">Damage, as a fraction of the unit's full health.</param>
    public void Flinch(float side, bool isHead, float part)
    {
        if (IsDead)
            return;
        if (part >= HeavyHit)
            Act("stagger", 0, 0.05f);
        else
        {
            string fromSide = side switch { < -0.5f => "flinch-left", > 0.5f => "flinch-right", _ => "flinch-front" };
            _figure.Add(isHead ? "flinch-head" : fromSide, (0.7f + 2 * part) * Flinching);
        }
        _hurt = 1;
    }

    /// <summary>Throws a grenade with the left hand. Does not interrupt anything else that the unit is doing.</summary>
    public void Toss() => _figure.Add("toss", 1);

    /// <param name="move">Name of the animation that shows the fall. Empty if the body falls limp.</param>
    public void Die(string move)
    {
        if (IsDead)
            return;
        IsDead = true;
        _figure.StopUpper();
        if (move.Length > 0)
            _figure.Play(move, 0, 0.06f);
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
            Act(move, seconds);         // moves the whole body, because the unit kneels to reload
        else
            _figure.PlayUpper(move, seconds);
    }

    public void StopReload() => _figure.StopUpper();

    public void Step(float time)
    {
        Measure(time);
        _runs = _state.Movement >= MovementState.Running && _speed > SlowestStep;
        bool canAim = !_runs && !IsInCover && !_state.IsUpperBodyOff;
        bool holdsUp = _state.HoldsUp ?? (_state.Look > 0 && _state.Ready == 0);
        _aims = canAim && holdsUp && !Holds(Arms.None);
        if (!IsDead)
            Choose(time);
        DuckBehindCover(time);

        // The weapon must not jump when the unit begins or stops aiming.
        bool points = IsAiming && !_isActing && Held != Arms.Blade;
        _look = Maths.MoveToward(_look, points ? 1 : 0, time / 0.15f);
        var aim = Sway(time) * _look;
        _figure.AimYaw = aim.X;
        _figure.AimPitch = -aim.Y;
        float shot = _state.SinceShot;
        _figure.Recoil = IsDead || shot > 1 ? 0 : MathF.Exp(-shot / ShotSwing) * MathF.Cos(16 * shot);
        _hurt = Maths.MoveToward(_hurt, 0, time / 4);
        _figure.Breath = IsDead ? 0 : IsWeak ? 2 : 1 + _hurt * 0.4f;
        bool hasLegsFree = !IsDead && !_isActing && !IsCrouching;
        _figure.RunSpeed = hasLegsFree && _speed >= SlowestStep ? _speed : 0;
        _figure.StrideOffset = _animator.GetFloat(BodyParameter.MoveAnimationOffset);
        string pace = _state.Movement == MovementState.Sprinting ? BodyParameter.SprintMultiplier : BodyParameter.MoveMultiplier;
        _figure.StrideRate = _animator.GetFloat(pace) is > 0 and var rate ? rate : 1;
    }

    /// <summary>Returns the direction of the weapon, which lags a little behind the unit's aim.</summary>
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
        bool hasToSlide = _speed >= SlideSpeed && DistanceLeft < SlideLength;
        if (_runs && hasToSlide && !_isActing)
            Act("slide", BodyMove.Read("slide").Length * SlideSpeed * 1.36f / MathF.Max(_speed, SlideSpeed));
        if (_isActing)
        {
            // A unit that wants to fire ends its slide into cover early, so that the first shot is not late. A unit that hides with empty hands
            // does so, too, because the slide ends with both hands on a weapon.
            bool hidesUnarmed = IsCrouching && Holds(Arms.None);
            bool hurries = _aims || hidesUnarmed;
            bool endsSlide = hurries && _figure.PoseName == "slide" && _speed < SlideSpeed / 2;
            if (_figure.IsMoving && !endsSlide)
                return;
            _isActing = false;
        }
        var wanted = FindPosture();
        if (wanted != _posture)
        {
            _posture = wanted;
            _untilGlance = Dice.Float(3, 5);
            _isEntering = wanted.Enter.Length > 0 && !Holds(Arms.None);
            if (_isEntering)
                _figure.Play(wanted.Enter);
        }
        if (_isEntering && _figure.IsMoving)
            return;
        _isEntering = false;
        if (LooksOver(time))
            return;
        string shows = wanted.Shows switch { "hide" => HidingPose, "~drive" => PilotPose, "~confused" => StunnedPose, _ => wanted.Shows };
        Show(_state.Instead(shows), wanted.Seconds);
    }

    Posture FindPosture()
    {
        foreach (var posture in Postures)
            if (posture.When(this))
                return posture;
        return _posture;
    }

    void Show(string shows, float seconds)
    {
        if (!ReferenceEquals(shows, _shows))
        {
            _shows = shows;
            _isMove = shows[0] == '~';
            _name = shows.TrimStart('~');
        }
        if (_isMove)
            _figure.Keep(_name, seconds);
        else
            _figure.SetPose(_name, seconds);
    }

    /// <summary>Lets a hiding unit look over its cover from time to time. Returns whether the unit is looking now.</summary>
    bool LooksOver(float time)
    {
        if (_posture.Shows != "hide" || _figure.IsUpperMoving)
            return false;
        if (_figure.PoseName == "look-over")
            return _figure.IsMoving && !IsInDanger;
        _untilGlance -= time;
        if (_untilGlance > 0 || IsInDanger)
            return false;
        _untilGlance = Dice.Float(3, 5);
        _figure.Play("look-over", 0, 0.1f);
        return true;
    }

    void DuckBehindCover(float time)
    {
        bool isHidden = IsCrouching && IsInCover;
        bool hides = Edge != null && isHidden && !IsDead;
        _figure.Ducks = Maths.MoveToward(_figure.Ducks, hides ? 1 : 0, time / 0.12f);
        if (!hides)
            return;
        float fromEdge = IsInDanger ? EyesDown : _figure.PoseName == "look-over" ? EyesOut : EyesIn;
        float eyes = Edge!.Value + fromEdge;
        _figure.HighestEyes = _figure.Ducks < 1 ? eyes : Maths.MoveToward(_figure.HighestEyes, eyes, time * 0.6f);
    }

    void PlayMoveFor(int animatorTrigger)
    {
        if (animatorTrigger == _attack)
            Act(Attacks[Math.Clamp((int)_animator.GetFloat(BodyParameter.MeleeAttackType), 0, Attacks.Length - 1)]);
        else if (animatorTrigger != _hit && animatorTrigger != _die && BodyMove.Find(animatorTrigger) is { } move)
            Act(move);
    }

    /// <summary>Measures how fast the unit runs. Ignores sudden changes of position.</summary>
    void Measure(float time)
    {
        var position = _figure.Transform.Position;
        if (time > 0)
        {
            var step = _figure.Transform.ToLocalDirection((position - _position).WithY(0));
            float speed = step.Length() / time;
            if (!_hasPosition || speed > Leap)
                (speed, step) = (0, default);
            _speed += (speed - _speed) * (1 - MathF.Exp(-18 * time));
            if (step != default)
                _figure.RunDirection = Vector2.Lerp(_figure.RunDirection, Vector2.Normalize(new(step.X, step.Z)), 1 - MathF.Exp(-14 * time));
            _position = position;
        }
        _hasPosition = true;
    }
}
