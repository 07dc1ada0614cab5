namespace Korvel.Vosk.Core;

public sealed class CheckBox : Component
{
    [Authored] Button _button = null!;
    [Authored] Image _activeImage = null!, _inactiveImage = null!;
    [Authored] bool _isInteractable = true, _isChecked = true;

    /// <summary>Raised when the player taps the box, but not when code changes the state.</summary>
    public event Action<bool>? OnChangeState;

    public bool IsInteractable => _isInteractable;

    public bool IsChecked => _isChecked;

    public void SetState(bool isEnabled)
    {
        _isChecked = isEnabled;
        UpdateView();
    }

    public void SetInteractable(bool isInteractable)
    {
        _isInteractable = isInteractable;
        UpdateView();
    }

    protected override void OnFirstRun() => _button.Clicked.Add(() =>
    {
        if (!_isInteractable)
            return;
        SetState(!_isChecked);
        OnChangeState?.Invoke(_isChecked);
    });

    void UpdateView()
    {
        _activeImage.Object.SetActive(_isChecked);
        _inactiveImage.Object.SetActive(!_isChecked);
        _button.Interactable = _isInteractable;
        _button.Target = _isChecked ? _activeImage : _inactiveImage;
    }
}
