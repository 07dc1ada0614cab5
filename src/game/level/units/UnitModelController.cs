// The body of a unit. Scripts tell it what the unit does; it keeps that as parameters and plain state, chooses poses from it
// and moves the bones, so that the colliders that are hit stand where the player sees them.
//
//   UnitModelController.cs             set-up, the work of each frame
//   UnitModelController.Hits.cs        where it was hit, how it staggers, dies and rises again
//   UnitModelController.Look.cs        colors, outline, layers
//   UnitModelController.Weapon.cs      holding, aiming, shooting, reloading
//   UnitModelController.Movement.cs    running, covers, other ways to stand
using Korvel.Engine.Animation;
using Korvel.Util;

namespace Korvel.Vosk;

[ScriptType]
public sealed partial class UnitModelController : Component
{
    [NotForScripts] public float _animatorSpeed = 1;

    const float Weak = 0.35f;

    /// <summary>Enemies go lower than the player, who is seen from behind: their cover is all that protects them.</summary>
    [Authored] string _hidingPose = "hide", _pilotPose = "~drive";

    /// <summary>How far a hit moves it. The player's weapon stays on what he aims at.</summary>
    [Authored] float _flinching = 1;

    readonly BodyState _state = new();
    Animator _animator = null!;
    HitReaction _hitReaction = null!;
    BodyPoser? _poser;
    InHands? _hands;
    Hideout? _hideout;
    Renderer? _renderer;
    AnimEvents? _animEvents;

    /// <summary>Kept for scripts; the body itself does not use it.</summary>
    public EnumHighlightType HighlightType;

    /// <summary>The eyes; none for a unit that sees nothing.</summary>
    [NotForScripts]
    public RaySensor? Sensor { get; private set; }

    [NotForScripts]
    public Renderer? Renderer => _renderer;

    /// <summary>The figure that is drawn.</summary>
    [NotForScripts]
    public ISkin? Skin => _poser?.Figure;

    /// <summary>The unit whose body it is.</summary>
    [NotForScripts]
    public Entity Unit { get; set; }

    /// <summary>What it was last told to do.</summary>
    [NotForScripts]
    public BodyState State => _state;

    /// <summary>It holds its weapon on somebody.</summary>
    [NotForScripts]
    public bool IsAiming => _poser is { IsAiming: true };

    AnimEvents Events => _animEvents ??= Object.GetOrCreate<AnimEvents>();

    [NotForScripts]
    public void Init(List<ConfAnimationPack> deathAnimations, List<ConfAnimationPack> hitAnimations)
    {
        (_deathConfigs, _hitConfigs) = (deathAnimations, hitAnimations);
        _animator = GetComponent<Animator>() ?? GetComponentInChildren<Animator>(inactive: true) ?? throw Missing(nameof(Animator));
        _hitReaction = GetComponent<HitReaction>() ?? throw Missing(nameof(HitReaction));
        _renderer = GetComponentInChildren<Renderer>(inactive: true) ?? throw Missing(nameof(Engine.Renderer));
        Sensor = GetComponentInChildren<RaySensor>(inactive: true);
        if (GetComponentInChildren<FigureBody>(inactive: true) is { } figure)
        {
            figure.Stepped = () => AnimationEventsListener("step");
            _poser = new BodyPoser(figure, _animator, _state) { HidingPose = _hidingPose, PilotPose = _pilotPose, Flinching = _flinching };
            _hands = new InHands(figure, AnimationEventsListener);
        }
        _renderer.Materials = [.. _renderer.Materials.Select(material => material.Copy())];
        _materials = [.. _renderer.Materials.Select(material => material.Copy())];
        _baseColor = _materials.Length > 0 ? _materials[0].GetColor(BASE_COLOR) : Color.White;
        _highlight = Object.GetOrCreate<Outline>();
        RestoreHighlightData();
        _highlight.Enabled = false;
        InitFPS();
        _animatorSpeed = 1;
    }

    public bool AnimatorIsInitialized() => _animator.IsAlive() && _animator.IsInitialized;

    public void SetSpeed(float value) => _animatorSpeed = value;

    /// <summary>Called by clips of the animator.</summary>
    [NotForScripts]
    public void AnimationEventsListener(string name) => Events.AnimationEventListener(name);

    /// <summary>True for one whole frame after the event came.</summary>
    [NotForScripts]
    public bool HasAnimEvent(string name) => Events.list!.Contains(name);

    /// <summary>Tells scripts of a moment in a clip, with the unit it happened to.</summary>
    [NotForScripts]
    public void MakeEvent(string nameEvent) =>
        GameEventsService.MakeEvent(nameEvent, Transform.Parent?.Parent.GetEntityWith(EnumWorld.LEVEL).ToVal(G.VM) ?? default(Entity).ToVal(G.VM));

    protected override void OnUpdate()
    {
        Events.Tick();
        if (!_animator.IsAlive())
            return;                 // nobody has set it up yet
        float time = TimeService.Instance?.DeltaTime ?? Clock.DeltaTime;
        UpdateLook();
        StepHitLight(time);
        UpdateMovement(time);
        _state.Step(time * _animatorSpeed);
        _animator.Speed = _animatorSpeed;
        _animator.SetFloat(BodyParameter.PoseType, Maths.Lerp(_animator.GetFloat(BodyParameter.PoseType), _poseType, time * _poseTypeChangeSpeed));
        _state.Hands = Maths.Lerp(_state.Hands, _state.HandsTarget, time * _handsIkChangeSpeed);
        if (_poser is not { } poser)
            return;
        (poser.IsCrouching, poser.HasWeapon, poser.IsAtEase) = (_isSit, _gun.IsAlive() && _animator.GetBool(HasWeapon), _poseType == 0);
        poser.WayLeft = _navAgent is { IsActiveAndEnabled: true, HasPath: true } ? _navAgent.RemainingDistance : float.MaxValue;
        poser.IsHeld = Unit.Has<ecs.Hostage>() && Unit.Get<ecs.Hostage>().Kidnapper.IsAlive;
        poser.IsWeak = Unit.Has<ecs.Health>() && Unit.Get<ecs.Health>() is { Current: > 0, Normalize: < Weak };
        if (Unit.Has<ecs.IsPlayerControlTag>())
        {
            _hideout ??= new Hideout(Unit);
            _hideout.Step(time, _isSit && _animator.GetBool(BodyParameter.InCoverBool));
            (poser.Edge, poser.IsAimedAt) = (_hideout.Edge, _hideout.IsAimedAt);
        }
        poser.Figure.Speed = _animatorSpeed;
        poser.Step(time * _animatorSpeed);
        if (Settings.BuildSettings.CHEATS_ENABLE)
            RunKeys();
    }

    /// <summary>Obeys the keys of developers: H lowers and raises the weapon, J takes the sight to the eye, K changes the weapon.</summary>
    void RunKeys()
    {
        var keys = Keyboard.Current;
        if (keys.WentDown('H'))
            SetReady(_state.Action != ActionState.Ready);
        if (keys.WentDown('J'))
            SetScopeAim(!_aiming);
        if (keys.WentDown('K'))
            PlayChangeWeaponAnimation(-1);
    }

    protected override void OnLateUpdate()
    {
        if (_gun.IsAlive() && _fpCamera.IsAlive() && _aimForward.IsAlive())
            _fpCamera.Forward = (_aimForward.Position - _gun.Transform.Position).Normalized();
    }

    NullReferenceException Missing(string component) => new($"The body \"{Object.GetFullPath()}\" has no {component}");
}
