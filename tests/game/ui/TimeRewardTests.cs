using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Windows that reward the player for the time since he last played, and for each new day. This version of the game never opens them.</summary>
public sealed class TimeRewardTests : WindowTests
{
    const string Take = "Card/Choice/Take/Button";

    public TimeRewardTests() => WindowStage.BeginCampaign();

    static int Owned(EnumStock stock) => (int)G.Character.Inventory.GetTotalAmount(stock);

    [Fact]
    public void Time_rewards_are_paid_once_and_then_the_menu_comes_back()
    {
        UI.Show<OfflineWindow, int>(120);
        _stage.Run(3);
        Assert.True(_stage.Tap(UI.GetWindow<OfflineWindow>()!, Take));
        _stage.Run(3);
        Assert.Equal((120, true, false), (Owned(EnumStock.MONEY), UI.IsShowed<MainWindow>(), UI.IsShowed<OfflineWindow>()));

        UI.Hide<MainWindow>();
        var reward = new DailyReward(G.Configs.Get<ConfDailyReward>("@time_rewards/daily_reward"));
        UI.Show<DailyWindow, DailyReward>(reward);
        var daily = UI.GetWindow<DailyWindow>()!;
        Assert.Equal(["YOURS", "2/7", "3/7"], Enumerable.Range(1, 3).Select(slot => TextOf(daily, $"Card/Row1/{slot}")));
        Assert.Equal("7/7", TextOf(daily, "Card/Row3/1"));
        _stage.Run(3);
        Assert.True(_stage.Tap(daily, Take));
        _stage.Run(4);
        Assert.Equal((1, 1), (Owned(EnumStock.UPGRADE_TOKEN), reward.DayIndex));
        Assert.Equal((true, false), (UI.IsShowed<MainWindow>(), UI.IsShowed<DailyWindow>()));

        static string TextOf(Component window, string slot) => window.Transform.Find(slot)!.GetChild(0).Find("Day")!.GetComponent<Label>()!.Text;
    }
}
