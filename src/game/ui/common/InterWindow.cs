using Korvel.Vosk.Advertising;

namespace Korvel;

/// <summary>Announces a full-screen advertisement, and gives the player coins after it.</summary>
public sealed class InterWindow : ParameterWindow<string>
{
    [Authored, SheafConfig(typeof(ConfShowInter))] string _confPath = "";
    [Authored] Label _rewardValueText = null!;
    [Authored] RawImage _moneyIcon = null!;

    Routine? _showInter;
    ConfShowInter _conf = null!;

    public override int ZOrder => -50;

    static IEnumerable<Window> Others => UI.GetVisibleStack().Where(window => window is not InterWindow);

    protected override void OnInit()
    {
        _conf = G.Configs.Get<ConfShowInter>(_confPath);
        _moneyIcon.LoadStockIcon(Money);
        Ads.OnInterstitialClosed += OnInterHide;
    }

    protected override void OnShow(string placement)
    {
        if (_showInter != null)
            return;
        _rewardValueText.Text = $"+ {_conf.reward_value}";
        _showInter = StartRoutine(Announce(placement));
    }

    protected override void OnHidden()
    {
        StopAllRoutines();
        _showInter = null;
        Dim(1);
    }

    protected override void OnDestroyed() => Ads.OnInterstitialClosed -= OnInterHide;

    static ProtoStock Money => G.Configs.Get<ProtoStock>("@stocks/money");

    IEnumerator Announce(string placement)
    {
        yield return new WaitFrameEnd();
        Dim(0);
        yield return new WaitSeconds(_conf.time_to_close);
        Ads.ShowInterstitial(placement);
        Hide();
    }

    static void Dim(float opacity)
    {
        foreach (var window in Others)
            window.Object.GetOrCreate<CanvasGroup>().Alpha = opacity;
    }

    void OnInterHide()
    {
        G.Character.Inventory.AddItem(LootSpawn.Create(Money.id, _conf.reward_value));
        UI.GetOrCreate<StockCountersWindow>().SyncCounters(skip_animation: true);
    }
}
