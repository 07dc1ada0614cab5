namespace Korvel.Vosk;

public sealed class SettingsWindow : ParameterlessWindow
{
    [Authored] Button _closeButton = null!;
    [Authored] Toggle _soundBox = null!, _vibrationBox = null!;

    public override int ZOrder => -5;

    // These three belong to controls that this window does not have, so they do nothing.
    public void OnBackupItemsClick() { }

    public void OnAdsBoxClick(bool isOn) { }

    public void OnCCPABoxClick(bool isOn) { }

    protected override void OnInit()
    {
        _closeButton.Clicked.Add(Close);
        _soundBox.SetSilently(GameSettings.SoundIsActive);
        _soundBox.Changed.Add(_ => GameSettings.SoundToggle());
        _vibrationBox.SetSilently(GameSettings.VibrationIsActive);
        CardRows.BeginVibration(_vibrationBox, 132);
    }
}
