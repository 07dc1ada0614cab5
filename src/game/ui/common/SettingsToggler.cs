namespace Korvel.Vosk;

/// <summary>How a switch looks: one thing is seen while it is on, another while it is off.</summary>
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
