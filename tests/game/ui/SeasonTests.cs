using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Logs;
using Korvel.Vosk.Core;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk.Tests;

/// <summary>One season from its first to its last tier. Tests change the saved times instead of waiting.</summary>
public sealed class SeasonTests : WindowTests
{
    const string Page = "Pages/Content/Pass/", Tiers = Page + "Rewards/List/Content";

    MainWindow _menu;

    public SeasonTests()
    {
        WindowStage.BeginCampaign();
        G.Season.Begin();
        UI.Show<StockCountersWindow>();
        UI.Show<InfoBubbleWindow>();
        _menu = UI.Show<MainWindow>();
        _stage.Run(1.5f);
        Assert.True(_stage.Tap(_menu, "Menu/Pass"));
        _stage.Run(1.5f);
    }

    static Inventory Owned => G.Character.Inventory;

    static uint IdOf(string name) => G.Configs.Get<ConfBase>(name).id;

    public override void Dispose()
    {
        _menu.Close();
        _stage.Run(0.1f);
        base.Dispose();
    }

    /// <summary>The menu reads the season's length every second, but must report an invalid length only once.</summary>
    [Fact]
    public void Invalid_season_lengths_from_remote_settings_are_reported_once_and_not_used()
    {
        File.WriteAllText(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), "BattlePassDuration = 0:00:00:00\nTimeBetweenBattlePasses = soon\n");
        var errors = new List<string>();
        Log.OnError = errors.Add;
        G.RemoteConfigs = new();
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { _stage.Run(0.02f); return loading.IsCompleted; }, 10_000));
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddDays(-20);           // the player has missed two seasons
        _stage.Run(2.5f);
        Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(-1);
        _stage.Run(2.5f);
        Log.OnError = null;
        Assert.Equal(2, errors.Count);
        Assert.Equal(DateTime.UtcNow.AddDays(2), Save.BattlePass.RollTimestamp, TimeSpan.FromMinutes(1));
    }

    /// <summary>The device's clock is wrong by some days, then right again. The player has to get each reward exactly once.</summary>
    [Theory]
    [InlineData(365)]
    [InlineData(8)]
    [InlineData(-8)]
    [InlineData(-365)]
    public void A_wrong_clock_takes_away_no_season_rewards(int days)
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.AddExp(15);
        G.Season.Collect(1, isFree: true);
        SetClock(TimeSpan.FromDays(days));
        G.Season.Roll();
        bool isUnchanged = Save.BattlePass.IsActiveState() && Save.BattlePass.CurrentExp() == 15;
        Assert.True(days > 0 || isUnchanged);
        SetClock(-TimeSpan.FromDays(days));
        G.Season.Roll();
        Assert.True(Save.BattlePass.IsActiveState() || Save.BattlePass.RollTimestamp <= DateTime.UtcNow.AddDays(2));
        G.Season.Collect(1, isFree: true);
        G.Season.Collect(1, isFree: false);
        Assert.Equal((50, 1), (Owned.GetTotalAmount(EnumStock.MONEY), Owned.GetTotalAmount(IdOf("@outfits/charm/tier_1"))));
    }

    /// <summary>The clock was ahead when the first season began. When the original time of this season comes, it must neither end early nor come back.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(8)]
    [InlineData(12)]
    public void After_a_wrong_clock_each_season_comes_only_once(int days)
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.AddExp(15);
        SetClock(-TimeSpan.FromDays(days));
        var seen = new List<(uint Season, bool IsActive)>();
        for (int day = 0; day < 15; day++)
        {
            _stage.Run(1.5f);
            var now = (Save.BattlePass.GetBattlePassId(), Save.BattlePass.IsActiveState());
            if (seen.LastOrDefault() != now)
                seen.Add(now);
            Assert.Equal(seen.Count > 1, Owned.GetTotalAmount(EnumStock.MONEY) > 0);        // given at the end of the first season
            SetClock(TimeSpan.FromDays(1));
        }
        var (first, second) = (IdOf("@battle_passes/cold_harbour"), IdOf("@battle_passes/low_sun"));
        Assert.Equal([(first, true), (first, false), (second, true)], seen);
    }

    /// <summary>Moves the clock ahead by moving all saved times back.</summary>
    static void SetClock(TimeSpan ahead)
    {
        var data = new DataGame();
        Save.BattlePass.Save(data);
        data.battle_pass_progress = Move(data.battle_pass_progress);
        data.battle_pass_last = Move(data.battle_pass_last);
        Save.BattlePass.Load(data);

        DataBattlePassProgress Move(DataBattlePassProgress season) => season with
        {
            roll_timestamp = season.roll_timestamp - ahead.Ticks, start_timestamp = season.start_timestamp - ahead.Ticks, end_timestamp = season.end_timestamp - ahead.Ticks,
        };
    }

    [Fact]
    public void A_tap_takes_one_reward_and_the_list_scrolls_to_the_next_reward()
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        G.Season.AddExp(310);
        _stage.Run(1.5f);
        Assert.True(_stage.Tap(_menu, Page + "Tabs/REWARDS"));
        _stage.Run(1);
        var list = (RectTransform)_menu.Transform.Find(Tiers)!;
        for (int taken = 1; taken <= 8; taken++)
        {
            int tier = (taken + 1) / 2;
            var pixel = WindowStage.PixelOf((RectTransform)list.GetChild(tier - 1).Find(taken % 2 == 1 ? "Free" : "Gear")!);
            Pointer.Current.Press(pixel);
            _stage.Run(0.05f);
            Pointer.Current.Release(pixel);
            _stage.Run(1);
            Assert.Equal(taken, Enumerable.Range(1, 20).Sum(static i => (Save.BattlePass.IsFreeRewardCollected(i) ? 1 : 0) + (Save.BattlePass.IsPassRewardCollected(i) ? 1 : 0)));
        }
        Assert.Equal(3.5f * ((RectTransform)list.GetChild(0)).Height, list.AnchoredPosition.Y, 1f);
    }

    [Fact]
    public void Season_clothes_have_the_level_of_their_tier_and_are_marked_as_better_but_not_put_on()
    {
        var own = LootSpawn.Create(IdOf("@outfits/helmet/market"), 1);
        own.SetCraftLevel(3);
        G.Character.Equipment.EquipInSlot(own, EnumUnitEquipmentSlot.HEAD);
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        G.Season.AddExp(310);
        G.Season.Collect(8, isFree: false);
        Assert.True(G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.HEAD).IsSame(own));
        var given = G.Character.Inventory.GetAllItems().Find(static item => item.ProtoId == IdOf("@outfits/helmet/tier_2"));
        Assert.Equal((7u, 0u), (given.Level, given.CraftLevel));
        Assert.True(G.Character.Inventory.IsBestItemForEquip(given, G.Character.Equipment));
    }

    [Fact]
    public void Season_rewards_are_given_once_and_the_remaining_ones_at_the_end_of_the_season()
    {
        string Text(string path) => _menu.Transform.Find(Page + path)!.GetComponent<Label>()!.Text;
        Assert.StartsWith("9M ", Text("Closed/Time/Text"));         // a new player waits ten minutes for the first season

        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        Assert.False(_menu.Transform.Find(Page + "Closed")!.Object.ActiveInScene);
        Assert.Equal(("0/10", "0", "6D 23H "), (Text("Progress/Count"), Text("Progress/Badge/Level"), Text("Season/Time/Text")));

        // An operation, two stars and a won level give 40 points. The first two tiers take 10 each, the third takes 40.
        G.LMemory.SetInt(Season.Operations, 1);
        GameEventsService.MakeTaskEvent(EnumGoalsType.LOCATION_COLLECT_STAR, 2, 0);
        G.Season.AddExp(Season.WinExp);
        _stage.Run(1.5f);
        Assert.Equal(("20/40", "2"), (Text("Progress/Count"), Text("Progress/Badge/Level")));
        G.Season.AddExp(30);
        _stage.Run(1.5f);
        Assert.Equal(("10/50", "3"), (Text("Progress/Count"), Text("Progress/Badge/Level")));

        Assert.True(_stage.Tap(_menu, Page + "Tabs/REWARDS"));
        _stage.Run(1);
        var free = _menu.Transform.Find(Tiers)!.GetChild(0).Find("Free")!;
        for (int i = 0; i < 2; i++)
        {
            free.GetComponent<Button>()!.Clicked.Raise();
            _stage.Run(0.2f);
            Assert.Equal(50, Owned.GetTotalAmount(EnumStock.MONEY));
        }

        // 910 points are enough for all tiers.
        G.Season.AddExp(910);
        _stage.Run(2.5f);
        Assert.Equal(("max", "20", 50), (Text("Progress/Count"), Text("Progress/Badge/Level"), Owned.GetTotalAmount(EnumStock.MONEY)));
        UI.Show<TutorialWindow>();              // a lesson does not keep the rewards waiting
        Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(-1);
        _stage.Run(2.5f);
        Assert.Equal((840, 1), (Owned.GetTotalAmount(EnumStock.MONEY), Owned.GetTotalAmount(IdOf("@outfits/vest/season"))));
        Assert.True(UI.IsShowed<RewardOpenWindow>());
        UI.GetWindow<RewardOpenWindow>()!.Close();
        _stage.Run(1.5f);
        Assert.True(_menu.Transform.Find(Page + "Closed")!.Object.ActiveInScene);
        Assert.False(UI.IsShowed<RewardOpenWindow>());

        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        G.Season.AddExp(1000);
        G.Season.Collect(20, isFree: false);
        Assert.Equal(1, Owned.GetTotalAmount(IdOf("@outfits/trousers/season")));       // the second season ends with trousers, the first one with a vest
    }
}
