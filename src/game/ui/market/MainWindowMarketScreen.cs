namespace Korvel.Vosk;

public sealed class MainWindowMarketScreen : MainWindowBaseScreen
{
    [Authored] MarketWindow _market = null!;

    public MarketWindow Market => _market;

    public override string GetUnlockText() => "";

    public override bool IsUnlocked() => true;

    public override bool IsAvailable() => _market.HaveNewItem;

    protected override void OnInit()
    {
        _market.Init();
        _market.SetMarket(new Market("@market/main"));
    }

    protected override void OnOpen()
    {
        G.Metrics.AddEvent("UI", "ARMORY", "Opened");
        _market.Open();
    }

    protected override void OnClose() => _market.Close();

    protected override void OnDispose() => _market.Dispose();

    protected override void UpdateLocalization() => _market.UpdateLocalization();
}
