namespace Korvel.Vosk;

/// <summary>The next level.</summary>
public sealed class MainWindowLevelInfoScreen : MainWindowBaseScreen
{
    [Authored] LevelInfoSection _levelInfoSection = null!;

    public LevelInfoSection LevelInfoSection => _levelInfoSection;

    public override string GetUnlockText() => ";";

    public override bool IsUnlocked() => true;

    /// <summary>Whatever changed on the other pages counts here too.</summary>
    protected override void OnOpen() => _levelInfoSection.Init();

    protected override void UpdateLocalization() => _levelInfoSection.Init();
}
