using System.Globalization;

namespace Korvel.Vosk;

/// <summary>The health bar of a unit. Health that was just lost or gained has a pale color for a moment.</summary>
public sealed class StatBar : BaseStatBar
{
    public enum EnumBarState
    {
        IDLE,
        DECREASING,
        INCREASING,
        IN_DECREASING_DELAY,
        IN_INCREASING_DELAY,
    }

    const float Near = 0.001f;

    /// <summary>The smallest part of the bar that is filled while the unit lives, so that the bar never looks empty.</summary>
    const float LeastPart = 0.01f;

    [Authored] float _waitDelay = 0.3f, _fillSpeed = 1;
    [Authored] Slider _mainFillImage = null!, _decreaseFillImage = null!, _increaseFillImage = null!;
    [Authored] Label _textComponent = null!;

    EnumBarState _state;
    float _currentValue, _barTarget, _barProgress;
    double _lastValueUpdateTime;
    float _currentValueText, _currentMaxText, _lastValue;
    bool _wasInited;
    Routine? _fillImageRoutine;

    SceneObject View => Transform.GetChild(0).Object;

    public override void SetValues(float current, float max)
    {
        if (current == _currentValueText && max == _currentMaxText)
            return;
        (_currentValueText, _currentMaxText) = (current, max);
        _textComponent.Text = string.Create(CultureInfo.InvariantCulture, $"{current:F0}/{max:F0}");
    }

    public override void SetValue(float t)
    {
        if (t == _lastValue)
            return;
        _lastValue = t;
        _currentValue = t > 0 && _currentMaxText > 0 ? MathF.Max(t / _currentMaxText, LeastPart) : 0;
        if (!_wasInited)
        {
            _wasInited = true;
            _barTarget = _currentValue;
            SetBarInstant(_currentValue);
            return;
        }
        _lastValueUpdateTime = Clock.Time;
        bool turnsAround = _currentValue > _barTarget
            ? _state is EnumBarState.DECREASING or EnumBarState.IN_DECREASING_DELAY
            : _state is EnumBarState.INCREASING or EnumBarState.IN_INCREASING_DELAY;
        if (turnsAround)
            SetBarInstant(_barTarget);
        _barTarget = _currentValue;
        if (_fillImageRoutine is { IsRunning: true })
        {
            HideChange();
            StopRoutine(_fillImageRoutine);
        }
        if (Object.ActiveInScene)
            _fillImageRoutine = StartRoutine(Slide());
        else
            SetBarInstant(_currentValue);       // a hidden bar cannot be animated
    }

    public void Add01() => SetValue(_currentValue + 0.2f);

    public void Remove01() => SetValue(_currentValue - 0.2f);

    public void SetBarInstant(float value)
    {
        _mainFillImage.Value = _decreaseFillImage.Value = _increaseFillImage.Value = value;
        HideChange();
        (_barProgress, _state) = (value, EnumBarState.IDLE);
    }

    public override void Show() => SetVisibleState(true);

    public override void Hide() => SetVisibleState(false);

    public override void SetVisibleState(bool state) => View.SetActive(state);

    public override void SetScale(float argsScale) => Tweens.Scale(Transform, new(argsScale), 0.3f);

    public override void SetBack(float value) { }

    public override void HitBack() { }

    /// <summary>Shows the final value at once if the bar was hidden during an animation.</summary>
    protected override void OnEnabled()
    {
        if (_wasInited)
            SetBarInstant(_barTarget);
    }

    IEnumerator Slide()
    {
        while (MathF.Abs(_barProgress - _barTarget) > Near)
        {
            bool grows = _barProgress < _barTarget, waits = Clock.Time <= _lastValueUpdateTime + _waitDelay;
            _increaseFillImage.Object.SetActive(grows);
            _decreaseFillImage.Object.SetActive(!grows);
            float next = waits ? _barProgress : Maths.MoveToward(_barProgress, _barTarget, _fillSpeed * Clock.DeltaTime);
            _increaseFillImage.Value = _barTarget;
            if (grows)
            {
                _state = waits ? EnumBarState.IN_INCREASING_DELAY : EnumBarState.INCREASING;
                _mainFillImage.Value = next;
            }
            else
            {
                _state = EnumBarState.IN_DECREASING_DELAY;
                _mainFillImage.Value = _barTarget;
                _decreaseFillImage.Value = next;
            }
            _barProgress = next;
            yield return null;
        }
        SetBarInstant(_barTarget);
    }

    void HideChange()
    {
        _increaseFillImage.Object.SetActive(false);
        _decreaseFillImage.Object.SetActive(false);
    }
}
