// The crosshair, and the mark that confirms a hit.
namespace Korvel.Vosk;

public sealed partial class PointAimWindow
{
    const float Grow = 1.15f, ShortGrow = 0.15f, CrosshairSize = 10;

    static readonly Color Hit = new(1, 0, 0);

    const float WhiteRingAlpha = 0.55f, ColoredRingAlpha = 0.95f;

    [Authored] Image _crosshair = null!;

    /// <summary>A ring around the crosshair. It turns red when a shot has hit.</summary>
    [Authored] Image _ring = null!;
    [Authored] Sprite? _defaultWeaponPoint;
    [Authored] RectTransform _hitMarkerContainer = null!;
    [Authored] CanvasGroup _group = null!;

    Vector2 _startHitMarkerRect;
    Sequence? _hitMarkerSequence, _crosshairSequence;

    public void SetCrosshair(string path) => _crosshair.Sprite = Assets.Load<Sprite>(path);

    public void SetCrosshairSize(float size)
    {
        _crosshair.Rect.Size = new(size);
        var around = _target.Size * (size / CrosshairSize);
        _ring.Rect.Size = ((RectTransform)_crosshair.Transform.Parent!).Size = around;
    }

    public void ResetCrosshair()
    {
        SetCrosshairSize(CrosshairSize);
        _crosshair.Sprite = _defaultWeaponPoint;
    }

    public void SetCrosshairColor(Color color)
    {
        _crosshair.Color = color;
        _ring.Color = color.WithAlpha(color == Color.White ? WhiteRingAlpha : ColoredRingAlpha);
    }

    /// <summary>Shows a mark for a shot that has hit. When hits follow quickly, the mark grows.</summary>
    public void StartHitMarkerSequence()
    {
        _hitMarkerSequence?.Tween.Kill();
        _group.Alpha = 1;
        var grown = Vector2.Min(_hitMarkerContainer.Size * Grow, _startHitMarkerRect * 2);
        _hitMarkerSequence = new Sequence()
            .Call(() => SetCrosshairColor(Hit))
            .Append(Resize(grown, ShortGrow).Eased(Ease.OutSine))
            .Call(() => SetCrosshairColor(Color.White))
            .Append(Resize(_startHitMarkerRect, ShortGrow * grown.Length() / _startHitMarkerRect.Length()).Eased(Ease.InSine))
            .Pause(0.1f)
            .Append(Tweens.Fade(_group, 0, 0.3f).Eased(Ease.InSine))
            .OwnedBy(_target);
    }

    /// <summary>Animates the crosshair after a shot: it shrinks to half its size at once, and then grows back.</summary>
    public void StartCrosshairSequence(float time)
    {
        _crosshairSequence?.Tween.Kill(complete: true);
        var frame = _crosshair.Transform.Parent!;
        var end = frame.LocalScale;
        _crosshairSequence = new Sequence()
            .Call(() => frame.LocalScale = end * 0.5f)
            .Append(Tweens.Scale(frame, end, time * 0.45f).Eased(Ease.InSine))
            .OwnedBy(this);
    }

    void PrepareEffects()
    {
        _group.Alpha = 0;
        SetCrosshairColor(Color.White);
        _startHitMarkerRect = _hitMarkerContainer.Size;
    }

    void EndEffects()
    {
        _hitMarkerSequence?.Tween.Kill(complete: true);
        SetCrosshairColor(Color.White);
    }

    Tween Resize(Vector2 size, float seconds) => Tweens.Vector(() => new(_hitMarkerContainer.Size, 0),
        value => _hitMarkerContainer.Size = new(value.X, value.Y), new(size, 0), seconds);
}
