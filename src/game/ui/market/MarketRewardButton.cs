using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>Gives coins for watching a video. Hidden until a video is ready.</summary>
public sealed class MarketRewardButton : Component
{
    const string Placement = "market";

    [Authored] Button _button = null!;
    [Authored] Label _text = null!;
    [Authored] int _rewardAmount;

    protected override void OnCreated() => _text.Text = $"+{_rewardAmount} <sprite=0>";

    protected override void OnEnabled() => WaitForVideo();

    void WaitForVideo()
    {
        _button.Object.SetActive(false);
        _button.Clicked.RemoveAll();
        if (IsActiveAndEnabled)
            StartRoutine(Wait());
    }

    IEnumerator Wait()
    {
        while (!Ads.HasReward())
            yield return null;
        _button.Object.SetActive(true);
        _button.Clicked.Add(ShowVideo);
    }

    void ShowVideo()
    {
        bool isEarned = false;
        Ads.ShowReward(Placement, () =>
        {
            isEarned = true;
            Give();
        }, _ => WaitForVideo(), () =>
        {
            if (!isEarned)
                WaitForVideo();
        });
    }

    void Give()
    {
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, (uint)_rewardAmount));
        G.SaveGameState();
        _button.Object.SetActive(false);
        if (!IsActiveAndEnabled)            // the market is closed if a level has started during the video
            return;
        var counters = UI.GetOrCreate<StockCountersWindow>();
        counters.Show();
        StartRoutine(WaitForCoins(counters.FlyCoins()));
    }

    IEnumerator WaitForCoins(Routine flying)
    {
        yield return flying;
        WaitForVideo();
    }
}
