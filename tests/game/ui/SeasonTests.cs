using System.Runtime.InteropServices;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Logs;
using Korvel.Vosk.Core;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk.Tests;

/// <summary>A season from its first to its last tier, by the finger and with the clock moved.</summary>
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

    /// <summary>The menu looks at them every second.</summary>
    [Fact]
    public void Lengths_from_afar_that_are_none_leave_the_built_in_ones_and_are_told_once()
    {
        File.WriteAllText(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), "BattlePassDuration = 0:00:00:00\nTimeBetweenBattlePasses = soon\n");
        var told = new List<string>();
        Log.OnError = told.Add;
        G.RemoteConfigs = new();
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { _stage.Run(0.02f); return loading.IsCompleted; }, 10_000));
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddDays(-20);           // two seasons were missed
        _stage.Run(2.5f);
        Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(-1);
        _stage.Run(2.5f);
        Log.OnError = null;
        Assert.Equal(2, told.Count);
        Assert.Equal(DateTime.UtcNow.AddDays(7), Save.BattlePass.RollTimestamp, TimeSpan.FromMinutes(1));
    }

    /// <summary>A clock that is wrong by so many days, and right again: during a season, and in the pause behind it.</summary>
    [Theory]
    [InlineData(365)]
    [InlineData(8)]
    [InlineData(-8)]
    [InlineData(-365)]
    public void A_wrong_clock_takes_no_season_away(int days)
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.AddExp(15);
        G.Season.Collect(1, isFree: true);
        BeWrong();
        Assert.True(Save.BattlePass.IsActiveState() && Save.BattlePass.CurrentExp() == 15 && Save.BattlePass.IsFreeRewardCollected(1));

        var next = DateTime.UtcNow.AddDays(2);
        (Save.BattlePass.EndTimestamp, Save.BattlePass.RollTimestamp) = (DateTime.UtcNow.AddSeconds(-1), next);
        G.Season.Roll();
        BeWrong();
        Assert.Equal((false, next), (Save.BattlePass.IsActiveState(), Save.BattlePass.RollTimestamp));

        void BeWrong()
        {
            SetClock(ahead: TimeSpan.FromDays(days));
            G.Season.Roll();
            G.Season.Roll();
            SetClock(ahead: TimeSpan.FromDays(-days));
            G.Season.Roll();
        }
    }

    /// <summary>A clock that goes wrong again and again by so many days, and the game is played each time.</summary>
    [Theory]
    [InlineData(8, 8)]
    [InlineData(8, 8, 8, 8, 8)]
    [InlineData(365, 8, -400)]
    [InlineData(8, -20, 30)]
    [InlineData(-8, -8)]
    [InlineData(-33, 49)]
    [InlineData(-300, 310)]
    [InlineData(-300, 310, -20)]
    [InlineData(-1100, 1099)]
    [InlineData(-12, 11)]
    public void Who_is_back_from_wrong_seasons_has_his_points_and_fetches_what_they_bring(params int[] days)
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.AddExp(15);
        G.Season.Collect(1, isFree: true);
        var (season, end) = (Save.BattlePass.GetBattlePassId(), Save.BattlePass.EndTimestamp);
        for (int time = 0; time < 2; time++)
        {
            foreach (int jump in days)
            {
                SetClock(ahead: TimeSpan.FromDays(jump));
                G.Season.Roll();
                G.Season.Roll();
            }
            SetClock(ahead: -TimeSpan.FromDays(days.Sum()), isOldFile: time == 1);
            G.Season.AddExp(5);
            Assert.Equal((season, 20 + 5 * time, end), (Save.BattlePass.GetBattlePassId(), Save.BattlePass.CurrentExp(), Save.BattlePass.EndTimestamp));
        }
        // Once each, whether he was given them as a season ended or takes them now.
        G.Season.Collect(1, isFree: true);
        G.Season.Collect(2, isFree: true);
        Assert.Equal((50, 2), (Owned.GetTotalAmount(EnumStock.MONEY), Owned.GetTotalAmount(EnumStock.UPGRADE_TOKEN)));
    }

    /// <summary>A year ahead, and then a day behind, where no season has its time: the one from next year goes on there.</summary>
    [Fact]
    public void His_own_season_comes_back_however_much_he_played_while_the_clock_was_wrong()
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.AddExp(15);
        var (season, end) = (Save.BattlePass.GetBattlePassId(), Save.BattlePass.EndTimestamp);
        foreach (int jump in new[] { 365, -366 })
        {
            SetClock(ahead: TimeSpan.FromDays(jump));
            G.Season.AddExp(40);
        }
        Assert.NotEqual(season, Save.BattlePass.GetBattlePassId());
        SetClock(ahead: TimeSpan.FromDays(1));
        G.Season.AddExp(5);
        Assert.Equal((season, 20, end), (Save.BattlePass.GetBattlePassId(), Save.BattlePass.CurrentExp(), Save.BattlePass.EndTimestamp));
    }

    /// <summary>A season that has just begun, and a clock that is set back to before that: the first one, and one behind a pause.</summary>
    [Theory]
    [InlineData(5, true)]
    [InlineData(5, false)]
    [InlineData(24 * 6, true)]
    public void A_clock_that_is_set_back_brings_no_other_season(int hours, bool isFirst)
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        G.Season.Roll();
        if (!isFirst)
        {
            Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddDays(-2);
            Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
            G.Season.Roll();
        }
        var (season, end) = (Save.BattlePass.GetBattlePassId(), Save.BattlePass.EndTimestamp);
        G.Season.AddExp(45);
        G.Season.Collect(1, isFree: true);
        long coins = Owned.GetTotalAmount(EnumStock.MONEY);
        for (int reached = 50; reached <= 60; reached += 10)
        {
            SetClock(ahead: TimeSpan.FromHours(-hours));
            G.Season.AddExp(5);
            Assert.Equal((season, reached, true), (Save.BattlePass.GetBattlePassId(), Save.BattlePass.CurrentExp(), Save.BattlePass.IsActiveState()));
            SetClock(ahead: TimeSpan.FromHours(hours));
            G.Season.AddExp(5);
            Assert.Equal((season, reached + 5, end), (Save.BattlePass.GetBattlePassId(), Save.BattlePass.CurrentExp(), Save.BattlePass.EndTimestamp));
        }
        Assert.Equal((coins, true), (Owned.GetTotalAmount(EnumStock.MONEY), Save.BattlePass.IsFreeRewardCollected(1)));
    }

    /// <summary>The clock goes ahead when all that is saved goes back.</summary>
    static void SetClock(TimeSpan ahead, bool isOldFile = false)
    {
        var data = new DataGame();
        Save.BattlePass.Save(data);
        Move(ref data.battle_pass_progress, -ahead.Ticks);
        foreach (ref var season in CollectionsMarshal.AsSpan(data.battle_pass_earlier))
            Move(ref season, -ahead.Ticks);
        if (isOldFile)
        {
            data.battle_pass_other = data.battle_pass_earlier[^1];
            data.battle_pass_earlier.RemoveAt(data.battle_pass_earlier.Count - 1);
        }
        Save.BattlePass.Load(data);

        static void Move(ref DataBattlePassProgress season, long ticks)
        {
            season.roll_timestamp += ticks;
            season.start_timestamp += season.start_timestamp == 0 ? 0 : ticks;
            season.end_timestamp += season.end_timestamp == 0 ? 0 : ticks;
        }
    }

    [Fact]
    public void Whoever_takes_one_of_several_rewards_has_them_all_a_moment_later_and_the_list_stays_where_it_is()
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        G.Season.AddExp(70);
        _stage.Run(1.5f);
        Assert.True(_stage.Tap(_menu, Page + "Tabs/REWARDS"));
        _stage.Run(1);
        var list = (RectTransform)_menu.Transform.Find(Tiers)!;
        Pointer.Current.Turn(1);
        _stage.Run(0.5f);
        float chosen = list.AnchoredPosition.Y;
        var pixel = WindowStage.PixelOf((RectTransform)list.GetChild(0).Find("Gear")!);
        Pointer.Current.Press(pixel);
        _stage.Run(0.05f);
        Pointer.Current.Release(pixel);
        _stage.Run(0.1f);
        Assert.True(Save.BattlePass.IsPassRewardCollected(1));
        Assert.False(G.Character.Equipment.IsSlotEmpty(EnumUnitEquipmentSlot.ACCESSORY));        // he had no charm, and wears it at once
        Assert.False(Save.BattlePass.IsPassRewardCollected(3));
        Assert.Single(UI.GetWindow<InfoBubbleWindow>()!.GetComponentsInChildren<UIInfoBubble>());      // what has no counter to fly to is named
        _stage.Run(6);
        Assert.All([1, 2, 3], static tier => Assert.True(Save.BattlePass.IsFreeRewardCollected(tier) && Save.BattlePass.IsPassRewardCollected(tier)));
        Assert.False(G.Season.HasRewards);
        Assert.Equal(chosen, list.AnchoredPosition.Y, 1f);
    }

    [Fact]
    public void Clothes_from_the_season_beat_what_he_wears_and_are_put_on()
    {
        var own = LootSpawn.Create(IdOf("@outfits/helmet/market"), 1);
        own.SetCraftLevel(3);
        G.Character.Equipment.EquipInSlot(own, EnumUnitEquipmentSlot.HEAD);
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        G.Season.AddExp(310);
        G.Season.Collect(8, isFree: false);
        var worn = G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.HEAD);
        Assert.Equal(IdOf("@outfits/helmet/tier_2"), worn.ProtoId);
        Assert.True(worn.CalculatePower() >= own.CalculatePower() * 1.1f);
    }

    [Fact]
    public void Every_reward_is_given_once_and_the_last_ones_when_the_season_ends()
    {
        string Text(string path) => _menu.Transform.Find(Page + path)!.GetComponent<Label>()!.Text;
        Assert.StartsWith("9min ", Text("Closed/Time/Text"));         // ten minutes until the first one
        var promised = _menu.Transform.Find(Page + "Closed/Given")!;
        Assert.Equal(("840", 15), (promised.GetChild(0).Find("Count")!.GetComponent<Label>()!.Text, promised.ChildCount));

        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        Assert.False(_menu.Transform.Find(Page + "Closed")!.Object.ActiveInScene);
        Assert.True(IsSeen(_menu, "Menu/Pass/Notify"));             // until he leaves the page
        _menu.SetActiveScreen(0);
        _stage.Run(1.5f);
        Assert.False(IsSeen(_menu, "Menu/Pass/Notify"));
        _menu.SetActiveScreen(4);
        _stage.Run(0.5f);
        Assert.Equal(("0/10", "0", "6d 23h "), (Text("Progress/Count"), Text("Progress/Badge/Level"), Text("Season/Time/Text")));

        // A won operation, two stars and a won level bring it on by 40: the first two tiers take 10 each, the third 40.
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

        // 910 points are all tiers; then each 50 bring coins.
        G.Season.AddExp(910 - 70 + 110);
        _stage.Run(2.5f);
        Assert.Equal(("10/50", "20", 50 + 60 + 2 * 60), (Text("Progress/Count"), Text("Progress/Badge/Level"), Owned.GetTotalAmount(EnumStock.MONEY)));
        UI.GetWindow<RewardOpenWindow>()!.Close();
        _stage.Run(0.5f);
        Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(-1);
        _stage.Run(2.5f);
        Assert.Equal((840 + 2 * 60, IdOf("@outfits/vest/season")), (Owned.GetTotalAmount(EnumStock.MONEY), G.Character.Equipment.GetSlotItem(EnumUnitEquipmentSlot.BODY).ProtoId));
        Assert.True(UI.IsShowed<RewardOpenWindow>());
        UI.GetWindow<RewardOpenWindow>()!.Close();
        _stage.Run(1.5f);
        Assert.True(_menu.Transform.Find(Page + "Closed")!.Object.ActiveInScene);
        Assert.Equal("You reached tier 20 of 20 and got", Text("Closed/Reached"));
        Assert.Equal($"{840 + 2 * 60}", _menu.Transform.Find(Page + "Closed/Given")!.GetChild(0).Find("Count")!.GetComponent<Label>()!.Text);
        Assert.False(UI.IsShowed<RewardOpenWindow>());

        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
        _stage.Run(2.5f);
        Assert.Equal("DEEP TROUSERS", Text("Quests/Prize/Name"));      // each season ends with another thing
        Assert.Equal((false, true), (G.Season.MayBring(IdOf("@outfits/vest/season")), G.Season.MayBring(IdOf("@outfits/trousers/season"))));
    }
}
