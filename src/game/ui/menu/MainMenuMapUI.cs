namespace Korvel.Vosk;

public sealed class MainMenuMapUI : Component
{
    [Authored] Button _settingsButton = null!;

    public void Init() => _settingsButton.Clicked.Add(() => UI.Show<SettingsWindow>());
}
