namespace Korvel.Vosk;

public sealed class MainMenuMapUI : Component
{
    [Authored] Button _settingsButton = null!;

    public void Init() => _settingsButton.Clicked.Add(() => UI.Show<SettingsWindow>());

    /// <summary>Does nothing: the settings button is always visible.</summary>
    public void Show() { }
}
