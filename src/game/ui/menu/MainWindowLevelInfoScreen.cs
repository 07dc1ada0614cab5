namespace Korvel.Vosk;

/// <summary>The page with the next level and the map.</summary>
public sealed class MainWindowLevelInfoScreen : MainWindowBaseScreen
{
    [Authored] LevelInfoSection _levelInfoSection = null!;
    [Authored] MainWindowMapScreen _mapScreen = null!;

    public LevelInfoSection LevelInfoSection => _levelInfoSection;

    public override string GetUnlockText() => ";";

    public override bool IsUnlocked() => true;

    protected override void OnInit() => _mapScreen.Init();

    protected override void OnDispose() => _mapScreen.Dispose();

    /// <summary>Fills the page again, because the player may have changed something on other pages.</summary>
    protected override void OnOpen()
    {
        _levelInfoSection.Init();
        _mapScreen.Open();
    }

    protected override void OnClose() => _mapScreen.Close();

    protected override void UpdateLocalization() => _levelInfoSection.Init();
}

/// <summary>The part of <see cref="MainWindowLevelInfoScreen"/> that shows the map of the campaign.</summary>
public sealed class MainWindowMapScreen : MainWindowBaseScreen
{
    [Authored] MapSection _map = null!;
    [Authored] MainMenuMapUI _ui = null!;

    public MapSection Map => _map;

    public MainMenuMapUI UI => _ui;

    public override string GetUnlockText() => ";";

    public override bool IsUnlocked() => true;

    protected override void OnInit() => _ui.Init();

    protected override void OnOpen()
    {
        _map.Enable = true;
        G.Metrics.AddEvent("UI", "open_map");
    }

    protected override void OnClose() => _map.Enable = false;

    protected override void UpdateLocalization() => _map.UpdateLocalization();
}
