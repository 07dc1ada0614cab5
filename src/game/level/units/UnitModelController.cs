// The body of a unit. Scripts tell the body what the unit does, and the body chooses a pose. Bullets hit colliders that move with the bones.
//
//   UnitModelController.cs             creation, and the work of each frame
//   UnitModelController.Hits.cs        hits
//   UnitModelController.Falls.cs       death, the fall, and getting up
//   UnitModelController.Look.cs        colors, outline, layers
//   UnitModelController.Weapon.cs      holding, aiming, shooting, reloading
//   UnitModelController.Movement.cs    running, covers, other poses
using Korvel.Engine.Animation;
using Korvel.Util;

namespace Korvel.Vosk;

[ScriptType]
public sealed partial class UnitModelController : Component
{
    [NotForScripts] public float _animatorSpeed = 1;

    const float Weak = 0.35f;

    /// <summary>Names of the poses for crouching in cover, for driving and while stunned. A name that begins with "~" is an animation, not a pose.</summary>
    [Authored] string _hidingPose = "hide", _pilotPose = "~drive", _stunnedPose = "~confused";

    /// <summary>Factor for how far a hit moves the body. Low for the player, so that his weapon stays on its target.</summary>
    [Authored] float _flinching = 1;

    readonly BodyState _state = new();
    Animator _animator = null!;
    HitReaction? _hitReaction;
    BodyPoser? _poser;
    InHands? _hands;
    Hideout? _hideout;
    Renderer? _renderer;
    AnimEvents? _animEvents;

    /// <summary>Only scripts read this value. It does not change how the unit looks.</summary>
    public EnumHighlightType HighlightType;

    /// <summary>Finds what is in front of the unit. Null if the body has no sensor.</summary>
    [NotForScripts]
    public RaySensor? Sensor { get; private set; }

    [NotForScripts]
    public Renderer? Renderer => _renderer;

    /// <summary>Null for a body without an animated figure.</summary>
    [NotForScripts]
    public ISkin? Skin => _poser?.Figure;

    [NotForScripts]
    public Entity Unit { get; set; }

    /// <summary>What scripts want the body to do.</summary>
    [NotForScripts]
    public BodyState State => _state;

    [NotForScripts]
    public bool IsAiming => _poser is { IsAiming: true };

    AnimEvents Events => _animEvents ??= Object.GetOrCreate<AnimEvents>();

    /// <summary>The parts of the body that can be hit. Falling objects of a scene need them before Init is called.</summary>
    HitReaction Parts => _hitReaction ??= GetComponent<HitReaction>() ?? throw Missing(nameof(HitReaction));

    [NotForScripts]
    public void Init(List<ConfAnimationPack> deathAnimations, List<ConfAnimationPack> hitAnimations)
    {
        _deathConfigs = deathAnimations;
        _hitConfigs = hitAnimations;
        _animator = GetComponent<Animator>() ?? GetComponentInChildren<Animator>(inactive: true) ?? throw Missing(nameof(Animator));
        _renderer = GetComponentInChildren<Renderer>(inactive: true) ?? throw Missing(nameof(Engine.Renderer));
        Sensor = GetComponentInChildren<RaySensor>(inactive: true);
        if (GetComponentInChildren<FigureBody>(inactive: true) is { } figure)
        {
            figure.Stepped = () => AnimationEventsListener("step");
            _poser = new BodyPoser(figure, _animator, _state)
            {
                HidingPose = _hidingPose, PilotPose = _pilotPose, StunnedPose = _stunnedPose, Flinching = _flinching,
            };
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

    /// <summary>Receives an event from an animation, such as "step" when a foot touches the ground.</summary>
    [NotForScripts]
    public void AnimationEventsListener(string name) => Events.AnimationEventListener(name);

    /// <summary>Whether an animation has raised this event since the last frame.</summary>
    [NotForScripts]
    public bool HasAnimEvent(string name) => Events.list!.Contains(name);

    /// <summary>Sends an event to scripts, with the unit of this body.</summary>
    [NotForScripts]
    public void MakeEvent(string nameEvent) =>
        GameEventsService.MakeEvent(nameEvent, Transform.Parent?.Parent.GetEntityWith(EnumWorld.LEVEL).ToVal(G.VM) ?? default(Entity).ToVal(G.VM));

    protected override void OnUpdate()
    {
        Events.Tick();
        if (!_animator.IsAlive())
            return;                 // Init was not called yet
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
        poser.IsCrouching = _isSit;
        poser.HasWeapon = _gun.IsAlive() && _animator.GetBool(HasWeapon);
        poser.IsAtEase = _poseType == 0;
        poser.DistanceLeft = _navAgent is { IsActiveAndEnabled: true, HasPath: true } ? _navAgent.RemainingDistance : float.MaxValue;
        poser.IsHeld = Unit.TryGet(out ecs.Hostage hostage) && hostage.Kidnapper.IsAlive;
        poser.IsWeak = Unit.TryGet(out ecs.Health health) && health is { Current: > 0, Normalize: < Weak };
        if (Unit.Has<ecs.IsPlayerControlTag>())
        {
            _hideout ??= new Hideout(Unit);
            _hideout.Step(time, _isSit && _animator.GetBool(BodyParameter.InCoverBool));
            poser.Edge = _hideout.Edge;
            poser.IsAimedAt = _hideout.IsAimedAt;
        }
        poser.Figure.Speed = _animatorSpeed;
        poser.Step(time * _animatorSpeed);
        _hands!.Step();
        if (Settings.BuildSettings.CHEATS_ENABLE)
            RunKeys();
    }

    /// <summary>Keys for developers.</summary>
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
