namespace Korvel.Vosk;

/// <summary>The settings button on the map.</summary>
public sealed class MainMenuMapUI : Component
{
    [Authored] Button _settingsButton = null!;

    public void Init() => _settingsButton.Clicked.Add(() => UI.Show<SettingsWindow>());
}
