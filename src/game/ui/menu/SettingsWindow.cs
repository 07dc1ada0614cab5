namespace Korvel.Vosk;

public sealed class SettingsWindow : ParameterlessWindow
{
    [Authored] Button _closeButton = null!;
    [Authored] Toggle _soundBox = null!, _vibrationBox = null!;

    public override int ZOrder => -5;

    protected override void OnInit()
    {
        _closeButton.Clicked.Add(Close);
        _soundBox.SetSilently(GameSettings.SoundIsActive);
        _soundBox.Changed.Add(_ => GameSettings.SoundToggle());
        _vibrationBox.SetSilently(GameSettings.VibrationIsActive);
        CardRows.BeginVibration(_vibrationBox, 132);
    }
}
