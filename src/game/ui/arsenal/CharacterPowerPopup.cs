namespace Korvel.Vosk;

/// <summary>Shows a change of the player's power. A number counts from the old value to the new one.</summary>
public sealed class CharacterPowerPopup : Component
{
    [Authored] float _showTime = 0.15f, _animationDelay = 0.15f, _animationTime = 0.6f, _afterAnimationDelay = 0.7f, _hideTime = 0.3f;
    [Authored] CanvasGroup _group = null!;
    [Authored] Color _incColor = Color.White, _decColor = Color.White;
    [Authored] Label _totalValue = null!, _additionalValue = null!;

    /// <summary>An arrow that points right in its sprite. Here it points up or down.</summary>
    [Authored] Image? _arrow;

    bool _isPlaying;
    float _totalPlayTime;
    int _targetTotalValue, _beforeAnimationValue, _currentTotalValue;

    public float GetStartAnimationTime() => _showTime + _animationDelay;

    public float GetFinishAnimationTime() => GetStartAnimationTime() + _animationTime;

    public float GetStartHideTime() => GetFinishAnimationTime() + _afterAnimationDelay;

    public float GetPlayTime() => GetStartHideTime() + _hideTime;

    public void Show() => _group.Alpha = 1;

    public void Hide() => _group.Alpha = 0;

    /// <summary>Counts to the player's new power. If the popup is still counting, it goes on from the number on the screen.</summary>
    public void Play(int newValue, int prevValue)
    {
        if (_isPlaying)
        {
            _beforeAnimationValue = _currentTotalValue;
            _totalPlayTime = MathF.Min(_totalPlayTime, GetStartAnimationTime());
        }
        else
        {
            _beforeAnimationValue = prevValue;
            _totalPlayTime = 0;
            _isPlaying = true;
        }
        _targetTotalValue = newValue;
        int difference = newValue - prevValue;
        _additionalValue.Text = $"{(difference > 0 ? "+" : "-")}{Math.Abs(difference)}";
        _additionalValue.Color = difference > 0 ? _incColor : _decColor;
        if (_arrow.IsAlive())
        {
            _arrow.Color = _additionalValue.Color;
            _arrow.Transform.LocalEuler = new(0, 0, difference > 0 ? 90 : -90);
        }
        Evaluate();
    }

    public void ForceStop()
    {
        (_isPlaying, _totalPlayTime) = (false, GetPlayTime());
        Evaluate();
    }

    protected override void OnUpdate()
    {
        if (!_isPlaying)
            return;
        _totalPlayTime += Clock.DeltaTime;
        if (_totalPlayTime >= GetPlayTime())
            ForceStop();
        else
            Evaluate();
    }

    void Evaluate()
    {
        float hidden = (_totalPlayTime - GetStartHideTime()) / _hideTime;
        _group.Alpha = Maths.Clamp01(hidden < 0 ? _totalPlayTime / _showTime : 1 - hidden);
        float part = _animationTime <= 0 ? 0 : Maths.Clamp01((_totalPlayTime - GetStartAnimationTime()) / _animationTime);
        _currentTotalValue = (int)(_beforeAnimationValue + part * (_targetTotalValue - _beforeAnimationValue));
        _totalValue.Text = UiText.Number(_currentTotalValue);
    }
}
