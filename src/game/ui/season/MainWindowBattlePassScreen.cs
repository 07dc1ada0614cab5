namespace Korvel.Vosk;

public sealed class MainWindowBattlePassScreen : MainWindowBaseScreen
{
    [Authored] BattlePassSection _battlePassSection = null!;

    public BattlePassSection BattlePass => _battlePassSection;

    public override string GetUnlockText() => Localization.Translate("Loading");

    public override bool IsUnlocked() => _battlePassSection.IsUnlocked();

    public override bool IsAvailable() => false;

    protected override void OnInit()
    {
        _battlePassSection.Init();
        G.Season.Fill(_battlePassSection);
    }

    protected override void OnOpen()
    {
        G.Metrics.AddEvent("UI", "SEASON", "Opened");
        _battlePassSection.Show();
    }

    protected override void UpdateLocalization()
    {
        _battlePassSection.UpdateLocalization();
        G.Season.Fill(_battlePassSection);
    }

    protected override void OnDispose() => G.Season.Leave(_battlePassSection);
}
