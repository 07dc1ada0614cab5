namespace Korvel.Vosk;

/// <summary>
/// Aiming by a finger that drags anywhere on the screen. The indicator follows the finger's way, or by itself an object;
/// scripts ask for the point of the world under it when they shoot.
/// </summary>
[ScriptType]
public sealed partial class PointAimWindow : ParameterlessWindow
{
    /// <summary>How far ahead the aim lies when nothing is under it.</summary>
    const float NothingHit = 10;

    /// <summary>About how far away the enemies are: at this distance the aim stays on its point when the view moves.</summary>
    const float HeldDistance = 16;

    /// <summary>Seconds in which the view still glides to where he fights: meanwhile the aim stays where it is on the glass.</summary>
    const float Gliding = 0.5f;

    /// <summary>It takes some frames at least, however long they are.</summary>
    const int GlidingFrames = 4;

    /// <summary>Units from the bottom to the top of the upright canvas. A lying one shows as much of the world on fewer.</summary>
    const float Upright = 1920;

    [Authored] RectTransform _target = null!;
    [Authored] Button _button = null!;

    /// <summary>Units of the upright canvas for each pixel of the finger's way.</summary>
    [Authored] float _sensitivity = 1;

    /// <summary>Margins that the indicator keeps by hand: left and right, bottom and top of the upright canvas.</summary>
    [Authored] Vector2 _xLimits, _yLimits;
    [Authored] float _aimSpeed, _autoAimSpeed;

    /// <summary>Pixels that the finger may move before it takes the aim over.</summary>
    [Authored] float _sensitivityDeathZone;

    bool _inAiming, _isHeld, _isAwaited, _isAutoAim, _isOverrideTargetPos;
    Vector2 _canvas, _prevMousePos, _startAimPoint, _targetPos, _stabilityForce, _drift, _overrideTargetPos;
    Transform? _autoAimTarget;
    RaySensor? _sensor;
    Vector3? _heldPoint;
    float _driftPower, _targetSpeed;
    double _holdsFrom;
    int _glides;
    Tween? _targetSpeedTweener;

    public override int ZOrder => 1;

    /// <summary>A finger is down, and moves the aim.</summary>
    public bool IsAiming => _inAiming;

    static Vector2 Finger => new(Pointer.Current.Position.X, Pointer.Current.Position.Y);

    public void SetAutoAim(bool is_enable)
    {
        _targetSpeedTweener?.Kill();
        _isAutoAim = is_enable;
        if (is_enable)
            _targetSpeedTweener = Tweens.Float(_targetSpeed, _autoAimSpeed, 1, speed => _targetSpeed = speed).OwnedBy(this);
        else
            _targetSpeed = _aimSpeed;
    }

    public void SetTarget(Transform? target) => _autoAimTarget = target;

    public void SetSensitivity(float value) => _sensitivity = value;

    public void SetDriftPower(float value) => _driftPower = value;

    /// <summary>Moves the aim aside for one frame; the last call counts.</summary>
    public void AddOffset(Vector2 offset) => _stabilityForce = offset;

    /// <summary>Lets the aim stand at a point, also outside the margins.</summary>
    public void SetOverrideTargetPos(Vector3 pos) => (_overrideTargetPos, _isOverrideTargetPos) = (new(pos.X, pos.Y), true);

    public void ShowAim()
    {
        if (!_target.Object.ActiveSelf)
            StayOnGlass();
        _target.Object.SetActive(true);
    }

    public void HideAim()
    {
        Tweens.KillAll(_target, complete: true);
        _target.Object.SetActive(false);
    }

    public void StartAiming()
    {
        _inAiming = Pointer.Current.IsHidden = true;
        _startAimPoint = _prevMousePos = Finger;
        GameEventsService.MakeEvent("Weapon_EnterCombat");
    }

    public void StopAiming()
    {
        _inAiming = _isHeld = Pointer.Current.IsHidden = false;
        GameEventsService.MakeEvent("Weapon_CloseCombat");
    }

    /// <summary>Makes the sensor; has to be called before the first question for a point of the world, more calls do no harm.</summary>
    public void InitSensor()
    {
        if (_sensor.IsAlive())
            return;
        _sensor = new SceneObject("AimSensor").AddComponent<RaySensor>();
        (_sensor.Length, _sensor.IsWorldDirection) = (float.MaxValue, true);
    }

    /// <summary>The player's own body never stops the aim, and the sight looks past it.</summary>
    public void AddPlayerToIgnore(UnitModelController player)
    {
        _sensor!.Ignored.Clear();
        _sensor.Ignored.Add(player.Object);
        _body = player.Transform;
    }

    public Vector3 GetScreenAimPos()
    {
        var canvas = UI.Canvas;
        var point = canvas.CanvasToViewportPosition(new(_target.AnchoredPosition, 0));
        return point * new Vector3(Host.Current.ScreenSize, 0);
    }

    public Vector3 GetWorldAimPos()
    {
        var aim = GetScreenAimPos();
        var ray = CameraManager.Main.ScreenRay(new(aim.X, aim.Y));
        _sensor!.Transform.Position = ray.Origin;
        _sensor.Direction = ray.Direction;
        _sensor.Cast();
        LookAlongAim();
        return _sensor.Hits.Count > 0 ? _sensor.Hits[0].Point : ray.At(NothingHit);
    }

    protected override void OnCreated()
    {
        var listener = _button.Object.AddComponent<PointerListener>();
        listener.Pressed += _ => StartAiming();
        listener.Released += _ => StopAiming();
        Host.Current.Store<CameraDirector>().Settled += HoldAim;
        SetAutoAim(true);
        PrepareEffects();
    }

    protected override void OnShowed()
    {
        WakeZoomCamera();
        StayOnGlass();
        _isAwaited = true;
        TakeHeldFinger();
    }

    /// <summary>No event: who hides the window knows that the fight is over.</summary>
    protected override void OnHidden()
    {
        EndEffects();
        RestZoomCamera();
        _heldPoint = null;                          // the view goes elsewhere
        _inAiming = _isHeld = Pointer.Current.IsHidden = false;
    }

    protected override void OnDestroyed()
    {
        Host.Current.Store<CameraDirector>().Settled -= HoldAim;
        if (_sensor.IsAlive())
            Destroy(_sensor.Object);
        if (_zoomCamera.IsAlive())
            Destroy(_zoomCamera.Object);
    }

    protected override void OnUpdate()
    {
        if (_canvas != UI.Canvas.Size)
        {
            _canvas = UI.Canvas.Size;
            HoldAim();                              // its old place may lie outside the margins of a canvas of another shape
        }
        TakeHeldFinger();
        if (_isHeld && !Pointer.Current.IsDown)
            StopAiming();                           // it went down elsewhere, so this window is not told that it was lifted
        if (_inAiming)
            Aim();
        if (_isAutoAim)
        {
            if (!_autoAimTarget.IsAlive())
                return;
            var point = UI.Canvas.WorldToCanvasPosition(_autoAimTarget.Position);
            _targetPos = new Vector2(point.X, point.Y) + _stabilityForce;
        }
        if (_isOverrideTargetPos)
            (_isOverrideTargetPos, _targetPos) = (false, _overrideTargetPos);

        _drift = _driftPower == 0 ? Vector2.Zero : RandomDirection() * _driftPower;
        _stabilityForce = Vector2.Zero;
        _target.AnchoredPosition = Maths.Lerp(_target.AnchoredPosition, _targetPos, TimeService.Instance!.DeltaTime * _targetSpeed);
    }

    protected override void OnLateUpdate()
    {
        _heldPoint = null;
        if (!_target.Object.ActiveInScene || !IsVisible() || --_glides > 0 || Clock.Time < _holdsFrom || Camera.Main is not { } camera)
            return;
        var aim = UI.Canvas.CanvasToViewportPosition(new(_target.AnchoredPosition, 0));
        _heldPoint = camera.ViewportToWorld(new(aim.X, aim.Y, HeldDistance));
    }

    void StayOnGlass() => (_holdsFrom, _glides) = (Clock.Time + Gliding, GlidingFrames);

    /// <summary>
    /// What was aimed at stays under the aim: it moves on the glass as much as the world behind it, when the player hides,
    /// comes out or his weapon kicks.
    /// </summary>
    void HoldAim()
    {
        if (_heldPoint is not { } point)
            return;
        var seen = UI.Canvas.WorldToCanvasPosition(point);
        var way = new Vector2(seen.X, seen.Y) - _target.AnchoredPosition;
        _target.AnchoredPosition += way;
        _targetPos += way;
    }

    /// <summary>
    /// A finger that already lies on the glass aims at once: whoever looked on for a moment need not press anew. Behind a loading screen nobody
    /// would hear it yet.
    /// </summary>
    void TakeHeldFinger()
    {
        _isAwaited &= Pointer.Current.IsDown && !_inAiming;
        if (!_isAwaited || UI.IsShowed<LoadLevelWindow>() || Pointer.Find(Finger)?.Object != _button.Object)
            return;
        (_isHeld, _isAwaited) = (true, false);
        StartAiming();
    }

    /// <summary>
    /// The whole way since the touch counts once the finger has taken over. The same way turns the aim by the same angle in every window.
    /// </summary>
    void Aim()
    {
        var finger = Finger;
        if (_isAutoAim)
        {
            if (Vector2.Distance(finger, _startAimPoint) > _sensitivityDeathZone)
                SetAutoAim(false);
            return;
        }
        _targetPos = Clamp(_targetPos + (finger - _prevMousePos) * _sensitivity * Lowness + _stabilityForce + _drift);
        _prevMousePos = finger;
    }

    /// <summary>The height of a lying canvas as a part of the upright one.</summary>
    static float Lowness => MathF.Min(1, UI.Canvas.Size.Y / Upright);

    /// <summary>Up and down it reaches the same of the world in every window.</summary>
    Vector2 Clamp(Vector2 point)
    {
        var half = UI.Canvas.Size / 2;
        var height = _yLimits * Lowness;
        return new(MathF.Min(MathF.Max(point.X, _xLimits.X - half.X), half.X - _xLimits.Y),
            MathF.Min(MathF.Max(point.Y, height.X - half.Y), half.Y - height.Y));
    }

    static Vector2 RandomDirection()
    {
        float angle = Dice.Float(0, MathF.Tau);
        return new(MathF.Cos(angle), MathF.Sin(angle));
    }
}
