using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Settings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Rewards for coming back, from the menu that offers them to the last touch.</summary>
public sealed class TimeRewardTests : WindowTests
{
    const string Take = "Card/Choice/Take/Button";

    public TimeRewardTests()
    {
        WindowStage.BeginCampaign();
        BuildSettings.CHEATS_ENABLE = true;
        G.TimeRewards.Init();
    }

    static DailyReward Daily => (DailyReward)G.TimeRewards.Daily;

    static int Owned(EnumStock stock) => (int)G.Character.Inventory.GetTotalAmount(stock);

    [Fact]
    public void Hours_away_and_the_day_are_paid_once_and_the_menu_comes_back()
    {
        Save.GlobalTime.LastEntryTime = NetTime.Instance.Time.AddHours(-14.05);
        Save.GlobalTime.StartedAt = DateTime.UtcNow.AddHours(-2);           // played since then
        Daily.Load(new());
        UI.Show<MainWindow>();
        _stage.Run(1);
        var offline = UI.GetWindow<OfflineWindow>()!;
        Assert.False(UI.IsShowed<MainWindow>());
        Assert.Equal("120", offline.Transform.Find("Card/Count")!.GetComponent<Label>()!.Text);
        _stage.Run(3);
        Assert.True(_stage.Tap(offline, Take));
        _stage.Run(3);
        Assert.Equal(120, Owned(EnumStock.MONEY));

        var daily = UI.GetWindow<DailyWindow>()!;
        Assert.False(UI.IsShowed<OfflineWindow>());
        Assert.Equal(["YOURS", "2/7", "3/7"], Enumerable.Range(1, 3).Select(slot => TextOf(daily, $"Card/Row1/{slot}")));
        Assert.Equal("7/7", TextOf(daily, "Card/Row3/1"));
        _stage.Run(3);
        Assert.True(_stage.Tap(daily, Take));
        _stage.Run(4);
        Assert.Equal((1, 1), (Owned(EnumStock.UPGRADE_TOKEN), Daily.DayIndex));
        Assert.True(UI.IsShowed<MainWindow>());
        Assert.False(UI.IsShowed<DailyWindow>());

        static string TextOf(Component window, string slot) => window.Transform.Find(slot)!.GetChild(0).Find("Day")!.GetComponent<Label>()!.Text;
    }

    [Theory]
    [InlineData(23, 2, false, 2)]           // hours since the last one, its day; whether one is due, and of which day
    [InlineData(30, 2, true, 2)]
    [InlineData(49, 2, true, 0)]
    public void A_missed_day_begins_the_week_again(int hours, uint day, bool isDue, int dueDay)
    {
        var (last, next) = (NetTime.Instance.Time.AddHours(-hours), NetTime.Instance.Time.AddHours(24 - hours));
        var data = new DataGame();
        data.timeRewards.daily = new() { dayIndex = day, lastEntryTime = $"{last:MM/dd/yyyy HH:mm:ss}", nextRewardTime = $"{next:MM/dd/yyyy HH:mm:ss}" };
        NetTime.Instance.IsAvailable.Value = true;
        Daily.Load(data);
        Assert.Equal((isDue, dueDay), (Daily.IsDue(), Daily.DayIndex));
    }
}
