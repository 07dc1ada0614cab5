namespace Korvel.Vosk;

/// <summary>Shows a crosshair that fades in, and arrows that point to targets.</summary>
public sealed class AimPanel : ParameterlessWindow
{
    [Authored] Graphic _back = null!, _aim = null!;
    [Authored] SceneObject _aimView = null!;
    [Authored] float _backAlpha, _backDelay, _showTime;
    [Authored] UIWorldPositionIndicators _indicators = null!;

    Sequence? _seq;

    public override int ZOrder => 1;

    public UIWorldPositionIndicators Indicators => _indicators;

    public void EnableAim()
    {
        _seq?.Tween.Kill();
        _aimView.SetActive(true);
        _seq = new Sequence().OwnedBy(this)
            .Append(Tweens.Fade(_aim, 1, _showTime).Eased(Ease.InSine))
            .Join(Tweens.Fade(_back, _backAlpha, _showTime).Delayed(_backDelay));
    }

    public void DisableAim(bool hard)
    {
        _seq?.Tween.Kill();
        if (hard)
        {
            _back.Color = _back.Color.WithAlpha(0);
            _aim.Color = _aim.Color.WithAlpha(0);
            _aimView.SetActive(false);
            return;
        }
        _seq = new Sequence().OwnedBy(this)
            .Append(Tweens.Fade(_back, 0, _showTime / 2))
            .Join(Tweens.Fade(_aim, 0, _showTime / 2).Delayed(_backDelay))
            .Call(() => _aimView.SetActive(false));
    }
}

/// <summary>Shows arrows that point from the middle of the screen to their targets.</summary>
public sealed class UIWorldPositionIndicators : Component
{
    [Authored] RectTransform _indicatorTemplate = null!;

    readonly List<(Transform Target, RectTransform Arrow)> _indicators = [];

    public RectTransform Rect => (RectTransform)Transform;

    public Transform IndicatorsContainer => Transform.GetChild(0);

    public bool HasIndicatorFor(Transform? target) => _indicators.Exists(listed => listed.Target == target);

    public void AddIndicatorFor(Transform? target)
    {
        if (target.IsAlive() && !HasIndicatorFor(target))
            _indicators.Add((target, Assets.Create(_indicatorTemplate, IndicatorsContainer)));
    }

    public void RemoveIndicatorFor(Transform? target)
    {
        int known = _indicators.FindIndex(listed => listed.Target == target);
        if (known < 0)
            return;
        Destroy(_indicators[known].Arrow.Object);
        _indicators.RemoveAt(known);
    }

    /// <summary>Points each arrow in the direction in which the camera has to turn to see the target.</summary>
    protected override void OnUpdate()
    {
        var camera = CameraManager.Main.Transform;
        for (int i = _indicators.Count - 1; i >= 0; i--)
        {
            var (target, arrow) = _indicators[i];
            if (!target.IsAlive())
            {
                Destroy(arrow.Object);
                _indicators.RemoveAt(i);
                continue;
            }
            var direction = camera.ToLocalPoint(target.Position + Vector3.UnitY) with { Z = 0 };
            arrow.LocalEuler = new(0, 0, Maths.SignedAngle(Vector3.UnitY, direction, Vector3.UnitZ));
        }
    }
}
