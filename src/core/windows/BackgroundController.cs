namespace Korvel.Vosk.Core;

/// <summary>Fades the dark background behind windows in and out.</summary>
public sealed class BackgroundController : Component
{
    [Authored] Graphic _backgroundImage = null!;
    [Authored] float _maxBackgroundAlpha = 0.787f;
    [Authored] Curve _showCurve = Curve.Linear, _hideCurve = Curve.Linear;
    [Authored] float _showTime = 0.2f, _hideTime = 0.2f;

    Routine? _fade;
    float _currentProgress;

    public bool IsActive { get; private set; }

    public void Init()
    {
        SetAlpha(_backgroundImage, 0);
        _backgroundImage.Enabled = false;
        IsActive = false;
    }

    public void Show()
    {
        if (!IsActive)
            Fade(true, _showCurve, _showTime, 0, _maxBackgroundAlpha);
    }

    public void Hide()
    {
        if (IsActive)
            Fade(false, _hideCurve, _hideTime, _maxBackgroundAlpha, 0);
    }

    public static void SetAlpha(Graphic image, float alpha) => image.Color = image.Color.WithAlpha(alpha);

    void Fade(bool shows, Curve curve, float seconds, float from, float to)
    {
        IsActive = shows;
        float start = 0;
        if (_fade is { IsRunning: true })
        {
            StopRoutine(_fade);
            start = 1 - _currentProgress;
        }
        _fade = StartRoutine(Run(start, curve, seconds, from, to));
    }

    IEnumerator Run(float start, Curve curve, float seconds, float from, float to)
    {
        _backgroundImage.Enabled = true;
        _currentProgress = start;
        for (float time = seconds * start; time < seconds; time += Clock.DeltaTime)
        {
            _currentProgress = time / seconds;
            SetAlpha(_backgroundImage, from + (to - from) * curve.Evaluate(_currentProgress));
            yield return null;
        }
        SetAlpha(_backgroundImage, to);
        _backgroundImage.Enabled = to > 0;
    }
}

public sealed class ClickHandlerMediator : Component, IPointerTarget
{
    public event Action? OnClick;

    void IPointerTarget.OnClick() => OnClick?.Invoke();
}
