namespace Korvel.Vosk;

/// <summary>Shows one object while a switch is on, and another while it is off.</summary>
public sealed class SettingsToggler : Component
{
    [Authored] Toggle _toggle = null!;
    [Authored] SceneObject _active = null!, _disabled = null!;

    public void OnToggleValueChanged(bool isOn)
    {
        _active.SetActive(isOn);
        _disabled.SetActive(!isOn);
    }

    protected override void OnEnabled()
    {
        _toggle.Shown.Add(OnToggleValueChanged);
        OnToggleValueChanged(_toggle.IsOn);
    }

    protected override void OnDisabled() => _toggle.Shown.Remove(OnToggleValueChanged);
}
