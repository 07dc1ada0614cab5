namespace Korvel.Vosk;

/// <summary>The next level. The map that it lies on is a screen on the same page, and opens and closes with it.</summary>
public sealed class MainWindowLevelInfoScreen : MainWindowBaseScreen
{
    [Authored] LevelInfoSection _levelInfoSection = null!;
    [Authored] MainWindowMapScreen _mapScreen = null!;

    public LevelInfoSection LevelInfoSection => _levelInfoSection;

    public override string GetUnlockText() => ";";

    public override bool IsUnlocked() => true;

    protected override void OnInit() => _mapScreen.Init();

    protected override void OnDispose() => _mapScreen.Dispose();

    /// <summary>Whatever changed on the other pages counts here too.</summary>
    protected override void OnOpen()
    {
        _levelInfoSection.Init();
        _mapScreen.Open();
    }

    protected override void OnClose() => _mapScreen.Close();

    protected override void UpdateLocalization() => _levelInfoSection.Init();
}

/// <summary>The campaign's map.</summary>
public sealed class MainWindowMapScreen : MainWindowBaseScreen
{
    [Authored] MapSection _map = null!;
    [Authored] MainMenuMapUI _ui = null!;

    public MapSection Map => _map;

    public MainMenuMapUI UI => _ui;

    public override string GetUnlockText() => ";";

    public override bool IsUnlocked() => true;

    protected override void OnInit() => _ui.Init();

    protected override void OnOpen() => G.Metrics.AddEvent("UI", "open_map");

    protected override void UpdateLocalization() => _map.UpdateLocalization();
}
