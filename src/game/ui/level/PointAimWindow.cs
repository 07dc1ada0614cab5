namespace Korvel.Vosk;

/// <summary>Lets the player aim by dragging a finger anywhere on the screen.</summary>
[ScriptType]
public sealed partial class PointAimWindow : ParameterlessWindow
{
    /// <summary>Metres to the point that counts as the target if nothing is under the crosshair.</summary>
    const float NothingHit = 10;

    /// <summary>Assumed distance to the target, in metres. Used to keep the crosshair on the target when the camera moves.</summary>
    const float HeldDistance = 16;

    /// <summary>Once the crosshair has been visible for this many seconds, it stays on its target even if the camera moves.</summary>
    const float GlideSeconds = 0.5f;

    /// <summary>A new crosshair stays at its place on the screen for at least this many frames, even if the camera moves.</summary>
    const int GlideFrames = 4;

    /// <summary>Canvas height for which <see cref="_sensitivity"/> and <see cref="_yLimits"/> are meant. If the canvas is smaller, both are reduced.</summary>
    const float TallHeight = 1920;

    [Authored] RectTransform _target = null!;
    [Authored] Button _button = null!;

    /// <summary>Canvas units that the crosshair moves when the finger moves by one pixel.</summary>
    [Authored] float _sensitivity = 1;

    /// <summary>Left and right margin that the crosshair does not enter, in canvas units.</summary>
    [Authored] Vector2 _xLimits;

    /// <summary>Lower and upper margin that the crosshair does not enter, in canvas units.</summary>
    [Authored] Vector2 _yLimits;
    [Authored] float _aimSpeed, _autoAimSpeed;

    /// <summary>Pixels by which the finger has to move before automatic aiming ends.</summary>
    [Authored] float _sensitivityDeathZone;

    bool _inAiming, _isHeld, _isAwaited, _isAutoAim, _isOverrideTargetPos;
    Vector2 _canvas, _prevMousePos, _startAimPoint, _targetPos, _stabilityForce, _drift, _overrideTargetPos;
    Transform? _autoAimTarget;
    RaySensor? _sensor;
    Vector3? _heldPoint;
    float _driftPower, _targetSpeed;
    double _glidesUntil;
    int _glideFramesLeft;
    Tween? _targetSpeedTweener;

    public override int ZOrder => 1;

    /// <summary>Whether a finger is down and moves the crosshair.</summary>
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

    /// <summary>Moves the crosshair by this offset, in canvas units. Of several calls in one frame, only the last one counts.</summary>
    public void AddOffset(Vector2 offset) => _stabilityForce = offset;

    /// <summary>Sends the crosshair to a point on the canvas. (0, 0) is the middle of the screen.</summary>
    public void SetOverrideTargetPos(Vector3 pos) => (_overrideTargetPos, _isOverrideTargetPos) = (new(pos.X, pos.Y), true);

    public void ShowAim()
    {
        if (!_target.Object.ActiveSelf)
            KeepOnScreen();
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

    /// <summary>Creates the sensor that finds what is under the crosshair. Has to be called before <see cref="GetWorldAimPos"/>.</summary>
    public void InitSensor()
    {
        if (_sensor.IsAlive())
            return;
        _sensor = new SceneObject("AimSensor").AddComponent<RaySensor>();
        (_sensor.Length, _sensor.IsWorldDirection) = (float.MaxValue, true);
    }

    /// <summary>Lets the player aim through his own body, and makes the body invisible in the scope.</summary>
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
        KeepOnScreen();
        _isAwaited = true;
        TakeHeldFinger();
    }

    /// <summary>Stops aiming. Unlike <see cref="StopAiming"/>, this sends no event to scripts.</summary>
    protected override void OnHidden()
    {
        EndEffects();
        RestZoomCamera();
        _heldPoint = null;                          // the crosshair must not follow the old target any more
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
            HoldAim();                              // keeps the crosshair on its target, which has moved on the screen
        }
        TakeHeldFinger();
        if (_isHeld && !Pointer.Current.IsDown)
            StopAiming();                           // the finger was down before the window appeared, so its release is not reported here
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
        {
            _targetPos = _overrideTargetPos;
            _isOverrideTargetPos = false;
        }

        _drift = _driftPower == 0 ? Vector2.Zero : RandomDirection() * _driftPower;
        _stabilityForce = Vector2.Zero;
        _target.AnchoredPosition = Maths.Lerp(_target.AnchoredPosition, _targetPos, TimeService.Instance!.DeltaTime * _targetSpeed);
    }

    protected override void OnLateUpdate()
    {
        _heldPoint = null;
        if (!_target.Object.ActiveInScene || !IsVisible())
            return;
        _glideFramesLeft--;
        bool isGliding = _glideFramesLeft > 0 || Clock.Time < _glidesUntil;
        if (isGliding || Camera.Main is not { } camera)
            return;
        var aim = UI.Canvas.CanvasToViewportPosition(new(_target.AnchoredPosition, 0));
        _heldPoint = camera.ViewportToWorld(new(aim.X, aim.Y, HeldDistance));
    }

    void KeepOnScreen() => (_glidesUntil, _glideFramesLeft) = (Clock.Time + GlideSeconds, GlideFrames);

    /// <summary>Keeps the crosshair on its target when the camera moves.</summary>
    void HoldAim()
    {
        if (_heldPoint is not { } point)
            return;
        var seen = UI.Canvas.WorldToCanvasPosition(point);
        var move = new Vector2(seen.X, seen.Y) - _target.AnchoredPosition;
        _target.AnchoredPosition += move;
        _targetPos += move;
    }

    /// <summary>Starts to aim if a finger is already down when the window appears.</summary>
    void TakeHeldFinger()
    {
        _isAwaited &= Pointer.Current.IsDown && !_inAiming;
        if (!_isAwaited || UI.IsShowed<LoadLevelWindow>() || Pointer.Find(Finger)?.Object != _button.Object)
            return;
        (_isHeld, _isAwaited) = (true, false);
        StartAiming();
    }

    /// <summary>Moves the crosshair with the finger. Automatic aiming ends when the finger has moved far enough.</summary>
    void Aim()
    {
        var finger = Finger;
        if (_isAutoAim)
        {
            if (Vector2.Distance(finger, _startAimPoint) > _sensitivityDeathZone)
                SetAutoAim(false);
            return;
        }
        _targetPos = Clamp(_targetPos + (finger - _prevMousePos) * _sensitivity * HeightFactor + _stabilityForce + _drift);
        _prevMousePos = finger;
    }

    static float HeightFactor => MathF.Min(1, UI.Canvas.Size.Y / TallHeight);

    /// <summary>Moves a point out of the margins, which the crosshair must not enter.</summary>
    Vector2 Clamp(Vector2 point)
    {
        var half = UI.Canvas.Size / 2;
        var height = _yLimits * HeightFactor;
        return new(MathF.Min(MathF.Max(point.X, _xLimits.X - half.X), half.X - _xLimits.Y),
            MathF.Min(MathF.Max(point.Y, height.X - half.Y), half.Y - height.Y));
    }

    static Vector2 RandomDirection()
    {
        float angle = Dice.Float(0, MathF.Tau);
        return new(MathF.Cos(angle), MathF.Sin(angle));
    }
}
