using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Advertising;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Tests;

/// <summary>The windows after a fight, and small windows that scripts show.</summary>
public sealed class ResultWindowTests : WindowTests
{
    const uint Money = (uint)EnumStock.MONEY;

    public ResultWindowTests() => WindowStage.BeginCampaign();

    static ConfLevel First => WorldNavigator.Levels[0];

    /// <summary>Shows the victory window for a level whose first two tasks are done.</summary>
    WinWindow Win(params Item[] loot)
    {
        var level = Save.Progress.GetLevel(WorldNavigator.GetFirstLocation(), First.id)!;
        G.TaskTracker.Track(level);
        level.IsCompleted = true;
        G.TaskTracker.StarOneTask!.AddValue(First.star_1_value);
        G.TaskTracker.StarTwoTask!.AddValue(First.star_2_value);
        foreach (var task in new[] { G.TaskTracker.StarOneTask, G.TaskTracker.StarTwoTask, G.TaskTracker.StarThirdTask! })
            task.CalculateReward();
        var window = UI.Show<WinWindow>();
        window.ShowAppear(WorldNavigator.GetFirstLocation(), First.id, [.. loot]);
        return window;
    }

    [Fact]
    public void The_victory_window_shows_all_coins_and_new_stars()
    {
        var window = Win(LootSpawn.Create(Money, 120), LootSpawn.Create(Money, 80), LootSpawn.Create((uint)EnumStock.UPGRADE_TOKEN, 2));
        long ofStars = First.star_1_reward + First.star_2_reward;
        Assert.Equal(200 + ofStars, window.TotalReward);
        Assert.Equal(0, G.Character.Inventory.GetTotalAmount(Money));      // the window shows the reward, but does not give it
        Assert.Equal(2, window.Transform.Find("Card/Rewards")!.GetComponentsInChildren<RewardItemView>().Count);
        Assert.False(IsSeen(window, "Next"));
        _stage.Run(1.3f);
        Assert.False(IsSeen(window, "Stars/One"));
        _stage.Run(3);
        Assert.Equal((true, true, false), (IsSeen(window, "Stars/One"), IsSeen(window, "Stars/Two"), IsSeen(window, "Stars/Three")));
        Assert.Equal($"{First.star_1_value}/{First.star_1_value}", TextOf(window, "Card/Task1/Result"));
        Assert.Equal($"+{First.star_1_reward}", TextOf(window, "Card/Task1/Reward"));
        _stage.TakeEvents();
        Assert.True(_stage.Tap(window, "Next"));
        Assert.Equal(["LevelWinWnd_GoNextLevelClick"], _stage.TakeEvents());
        Assert.True(_stage.Tap(window, "Arsenal"));
        Assert.Equal(["LevelWinWnd_GoMapClick 0"], _stage.TakeEvents());
        Assert.True(_stage.Tap(window, "Map"));
        Assert.Equal(["LevelWinWnd_GoMapClick 1"], _stage.TakeEvents());
    }

    /// <summary>The exit buttons appear later if another window follows the victory window: after a first victory, or if the chest is full.</summary>
    [Theory]
    [InlineData(true, 17, true)]
    [InlineData(true, 30, false)]
    [InlineData(false, 17, false)]
    public void The_exit_buttons_appear_early_if_no_other_window_follows(bool wasWonBefore, uint points, bool isEarly)
    {
        uint location = WorldNavigator.GetFirstLocation();
        Save.Progress.GetLevel(location, First.id)!.StarOne = wasWonBefore;
        Save.Chests.SaveChest(EnumChestPlacement.SAGA_PROGRESS, G.Configs.Get<ConfLootChest>("@chests/yard").id, location, points, 30);
        var window = Win();
        _stage.Run(4.4f);
        Assert.Equal(isEarly, IsSeen(window, "Next"));
        _stage.Run(2);
        Assert.True(IsSeen(window, "Next"));
    }

    [Fact]
    public void A_star_from_an_earlier_victory_is_shown_but_not_paid_again()
    {
        Save.Progress.GetLevel(WorldNavigator.GetFirstLocation(), First.id)!.StarThree = true;
        var window = Win();
        _stage.Run(1);
        Assert.Equal((false, true), (IsSeen(window, "Stars/One"), IsSeen(window, "Stars/Three")));
        _stage.Run(4);
        Assert.Equal((true, true), (IsSeen(window, "Stars/One"), IsSeen(window, "Stars/Three")));
        Assert.Equal((true, false, false), (IsSeen(window, "Card/Task3/Held"), IsSeen(window, "Card/Task3/Done"), IsSeen(window, "Card/Task3/Missing")));
        Assert.Equal(First.star_1_reward + First.star_2_reward, window.TotalReward);
    }

    /// <summary>The victory window is behind the rewards. A player who taps once too often must not hit its buttons.</summary>
    [Fact]
    public void Buttons_that_take_a_reward_do_not_lie_over_buttons_of_the_victory_window()
    {
        var win = Win();
        (Window Window, string Claim)[] rewards =
        [
            (UI.GetOrCreate<ChestsOpenWindow>(), "Claim"), (UI.GetOrCreate<RewardOpenWindow>(), "Claim"), (UI.GetOrCreate<ProfileUpWindow>(), "Take"),
            (UI.GetOrCreate<UnlockWeaponWindow>(), "Buttons/Take"), (UI.GetOrCreate<BossDescriptionWindow>(), "Take"),
        ];
        foreach (var (window, claim) in rewards)
            foreach (string below in new[] { "Video", "Next" })
            {
                var (one, other) = ((RectTransform)window.Transform.Find(claim)!, (RectTransform)win.Transform.Find(below)!);
                float apart = MathF.Abs(one.Position.Y - other.Position.Y), touching = (one.Height + other.Height) / 2;
                Assert.True(apart >= touching, $"{window.Name}/{claim} and {below}: {apart} apart instead of {touching}");
            }
    }

    [Fact]
    public void The_coins_for_the_tasks_reach_their_counter_only_when_they_have_flown_there()
    {
        UI.Show<StockCountersWindow>();
        uint ofStars = First.star_1_reward + First.star_2_reward;
        G.Character.Inventory.AddItem(LootSpawn.Create(Money, 50 + ofStars));
        Win();
        _stage.Run(2);
        Assert.Equal("50", TextOf(UI.GetWindow<StockCountersWindow>()!, "Money/Number"));
        _stage.Run(4);
        Assert.Equal($"{50 + ofStars}", TextOf(UI.GetWindow<StockCountersWindow>()!, "Money/Number"));
    }

    [Fact]
    public void Flying_coins_disappear_when_a_window_opens()
    {
        var counters = UI.Show<StockCountersWindow>();
        counters.ShowScreenCoins();
        _stage.Run(0.5f);
        Assert.NotEmpty(Scenes.FindAll<LootStock>());
        G.Character.Inventory.AddItem(LootSpawn.Create(Money, 70));
        UI.Show<SettingsWindow>();
        _stage.Run(0.6f);
        Assert.Empty(Scenes.FindAll<LootStock>());
        Assert.Equal("70", TextOf(counters, "Money/Number"));
    }

    [Fact]
    public void The_start_of_a_level_shows_which_stars_the_player_has()
    {
        var level = Save.Progress.GetLevel(WorldNavigator.GetFirstLocation(), First.id)!;
        level.StarTwo = true;
        G.TaskTracker.Track(level);
        var window = UI.Show<GoalsWindow>();
        window.ShowBig();
        var stars = window.Transform.Find("Stars")!;
        Assert.Equal([false, true, false], Enumerable.Range(0, stars.ChildCount).Select(i => stars.GetChild(i).Find("Star")!.Object.ActiveSelf));
        var home = stars.LocalPosition;
        window.Transform.LocalPosition = new(0, 800, 0);        // above the screen
        _stage.Run(0.1f);
        Assert.Equal(home, stars.LocalPosition);
        window.Close();
    }

    /// <summary>The amount on the button keeps changing. The player gets the amount that he saw when he touched the button.</summary>
    [Fact]
    public void The_video_after_a_victory_pays_the_amount_on_its_button()
    {
        var network = new FakeMediation();
        OutsideServices.Current.Mediation = network;
        ConsentService.Answer(true);
        Ads.Init();
        for (int click = 0; click < 30; click++)
        {
            network.Reward.Bring();
            var window = Win(LootSpawn.Create(Money, 100));
            _stage.Run(4.5f);
            RunSlowFrames(3 + click);
            long before = G.Character.Inventory.GetTotalAmount(Money);
            var pixel = WindowStage.PixelOf((RectTransform)window.Transform.Find("Video/Button")!);
            string promise = TextOf(window, "Video/Button/Text");
            Pointer.Current.Press(pixel);
            RunSlowFrames(3);
            Pointer.Current.Release(pixel);
            RunSlowFrames(1);
            network.Reward.End(isWatched: true);
            Assert.Equal(promise, $"+{UiText.Number(G.Character.Inventory.GetTotalAmount(Money) - before)} <sprite=0>");
            window.Close();
            _stage.Run(0.3f);
        }

        void RunSlowFrames(int frames)
        {
            for (; frames > 0; frames--)
                _stage.Host.Step(0.05f);
        }
    }

    sealed class Makers : IAnalyticsService
    {
        public List<string> Heard { get; } = [];

        public bool HandsDataOn => true;

        public string Notice => "How you play goes to the makers.";

        public void Report(string name, IReadOnlyDictionary<string, object?> parameters) =>
            Heard.AddRange(parameters.Select(pair => $"{name} {pair.Key}={pair.Value}"));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Feedback_of_the_player_goes_where_the_window_says(bool handsOn)
    {
        var makers = new Makers();
        if (handsOn)
            OutsideServices.Current.AppMetrics = makers;
        var question = UI.Show<GDPRWindow>();
        Assert.Equal(handsOn, TextOf(question, "Card/Notice").Contains(makers.Notice, StringComparison.Ordinal));
        _stage.Run(0.5f);
        _stage.Tap(question, "Card/Accept");
        makers.Heard.Clear();

        var window = UI.Show<RateUsWindow>();
        _stage.Run(0.5f);
        Assert.True(_stage.Tap(window, "Card/Rating/Stars/3/Full"));
        Assert.True(_stage.Tap(window, "Card/Rating/Rate"));
        Assert.Equal(Localization.Translate(handsOn ? "Rate/Sent" : "Rate/Kept", new Dictionary<string, string> { ["FILE"] = "feedback.txt" }), TextOf(window, "Card/Feedback/Note"));
        foreach (char letter in "More boats")                       // typed without touching the field; the space bar must not press a button
        {
            Keyboard.Current.Press(char.ToUpperInvariant(letter));
            Keyboard.Current.Type(letter);
            _stage.Run(0.1f);
        }
        Assert.True(_stage.Tap(window, "Card/Feedback/Send"));
        Assert.EndsWith("  3/5  More boats\n", File.ReadAllText(Path.Combine(Storage.Current.Root, "feedback.txt")));
        Assert.Equal(handsOn ? ["Progression rated_on_3=", "Feedback rated_on_3=More boats"] : [], makers.Heard);
    }

    [Fact]
    public void Leaving_the_victory_window_early_stops_everything_it_has_begun()
    {
        Win(LootSpawn.Create(Money, 10)).StartClosing();
        _stage.Run(6);
        Assert.False(UI.IsShowed<WinWindow>());
        Assert.DoesNotContain(_stage.TakeEvents(), name => name.StartsWith("LevelWinWnd", StringComparison.Ordinal));
    }

    [Fact]
    public void A_script_can_replace_the_exit_buttons_of_the_victory_window_with_a_single_one()
    {
        G.TaskTracker.Track(Save.Progress.GetLevel(WorldNavigator.GetFirstLocation(), First.id)!);
        var window = UI.Show<WinWindow>();
        window.ShowCustomizeButtonOnly("Win/Next", "Go_On");
        window.ShowAppear(WorldNavigator.GetFirstLocation(), First.id, []);
        _stage.Run(5);
        Assert.Equal((false, false), (IsSeen(window, "Next"), IsSeen(window, "Arsenal")));
        _stage.TakeEvents();
        Assert.True(_stage.Tap(window, "Customize"));
        Assert.Equal(["Go_On"], _stage.TakeEvents());
    }

    [Fact]
    public void The_defeat_window_shows_its_exit_buttons_a_little_later()
    {
        var window = UI.Show<LoseWindow>();
        window.ShowAppear(1, 1, canBackToMap: true);
        _stage.Run(0.5f);
        Assert.False(IsSeen(window, "Restart"));
        _stage.Run(1);
        Assert.Equal((true, false), (IsSeen(window, "Restart"), IsSeen(window, "Ways/Map")));
        _stage.Run(2);
        Assert.True(_stage.Tap(window, "Ways/Map"));
        Assert.Equal(["LevelLoseWnd_GoMapClick 1"], _stage.TakeEvents());
        Assert.True(_stage.Tap(window, "Restart"));
        Assert.Equal(["LevelLoseWnd_RestartClick"], _stage.TakeEvents());
    }

    [Fact]
    public void The_offer_of_a_second_life_ends_after_ten_seconds()
    {
        var window = UI.GetOrCreate<ReviveWindow>();
        window.SetFreeRevive(true);
        window.SetItems([]);
        window.Show();
        _stage.Run(0.1f);
        Assert.True(IsSeen(window, "Hint"));
        _stage.Tap(window, "Revive");                   // the player meant this tap for the medkit, whose button was in the same place
        Assert.Empty(_stage.TakeEvents());
        _stage.Run(0.5f);
        Assert.True(_stage.Tap(window, "Revive"));
        Assert.Equal(["Revive_Accept"], _stage.TakeEvents());
        Assert.False(IsSeen(window, "No"));
        _stage.Run(1.6f);
        Assert.Equal("7", TextOf(window, "Time/Left"));
        Assert.True(_stage.Tap(window, "No"));
        Assert.Equal(["Revive_Cancel"], _stage.TakeEvents());

        window.Hide();
        _stage.Run(11);
        Assert.Empty(_stage.TakeEvents());
        window.Show();
        _stage.Run(1);
        Host.Current.Focus(false);                  // the countdown stops while the player uses another program
        _stage.Run(20);
        Assert.Empty(_stage.TakeEvents());
        Host.Current.Focus(true);
        _stage.Run(9.1f);
        Assert.Equal(["Revive_Cancel"], _stage.TakeEvents());
    }

    [Fact]
    public void A_touch_that_begins_before_the_time_is_up_still_gives_a_second_life()
    {
        for (float touch = 9.9f; touch < 10.05f; touch += 0.02f)
        {
            var window = UI.GetOrCreate<ReviveWindow>();
            window.SetFreeRevive(true);
            window.Show();
            _stage.Run(touch);
            var button = WindowStage.PixelOf((RectTransform)window.Transform.Find("Revive")!);
            Pointer.Current.Press(button);
            _stage.Run(0.1f);
            Pointer.Current.Release(button);
            _stage.Run(0.02f);
            string first = _stage.TakeEvents()[0];
            Assert.True(first == "Revive_Accept" || touch >= 10, $"the touch after {touch} s sent {first}");
            window.Close();
            _stage.Run(0.1f);
        }
    }

    [Fact]
    public void The_window_of_a_boss_describes_him_or_gives_his_reward()
    {
        var window = UI.GetOrCreate<BossDescriptionWindow>();
        window.SetBoss(BossHelper.GetBossConf(0)!, 1200);
        window.EnableDefaultState();
        window.Show();
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(window, "Card/Close"));
        Assert.False(window.IsVisible());
        _stage.Run(0.3f);
        window.EnableRewardState();
        window.Show();
        Assert.Equal("1 200", TextOf(window, "Card/Facts/Reward/Count"));
        Assert.False(IsSeen(window, "Card/Close"));
        Assert.True(_stage.Tap(window, "Take"));
        Assert.False(window.IsVisible());

        window.SetBoss(BossHelper.GetBossConf(0)!, 0);              // 0 coins: the player has already beaten this boss
        window.EnableDefaultState();
        window.Show();
        Assert.Equal((true, false), (IsSeen(window, "Card/Strips"), IsSeen(window, "Card/Facts/Reward")));
    }

    [Fact]
    public void Links_in_a_text_open_a_web_page()
    {
        var opened = new List<string>();
        _stage.Host.AddressOpened += page => opened.Add(page.AbsoluteUri);
        var window = UI.Show<GDPRWindow>();
        var notice = window.Transform.Find("Card/Notice")!;
        notice.GetComponent<Localize>()!.Term = "";
        var text = notice.GetComponent<Label>()!;
        text.Text = "<link=\"https://example.org/a\"><u>" + string.Concat(Enumerable.Repeat("words to touch ", 12)) + "</u></link>";
        _stage.Run(0.1f);
        Assert.True(_stage.Tap(window, "Card/Notice"));
        Assert.Equal(["https://example.org/a"], opened);
        text.Text = "only words, as many as it takes to reach the middle of the text and go on after it, so that something is touched";
        _stage.Tap(window, "Card/Notice");
        Assert.Single(opened);
        Assert.Throws<ArgumentException>(() => _stage.Host.OpenAddress("file:///bin/sh"));
    }

    [Fact]
    public void A_lesson_moves_out_of_the_way_of_a_sign()
    {
        var signs = UI.Show<TransformContainerWindow>();
        var window = UI.Show<TutorialWindow>();
        window.ShowTextTutorial("Teach/Lamp");
        _stage.Run(0.1f);
        var lesson = (RectTransform)window.Transform.Find("Place/Lesson")!;
        float height = lesson.Position.Y;
        var sign = Assets.Create<UIFollowItem>("UI/Elements/FollowItem").Transform;
        signs.AddTransform(sign);
        sign.Position = lesson.Position + new Vector3(200, 10, 0);
        _stage.Run(0.1f);
        Assert.InRange(lesson.Position.Y + lesson.Size.Y / 2, sign.Position.Y - 100, sign.Position.Y - 32);

        signs.RemoveTransform(sign);
        _stage.Run(0.1f);
        window.ShowTextTutorial("Teach/Lamp");
        _stage.Run(0.1f);
        Assert.Equal(height, lesson.Position.Y, 1f);
    }

    [Fact]
    public void A_strict_lesson_leaves_only_its_own_button_usable()
    {
        UI.Show<MainWindow>();
        var menu = UI.GetWindow<MainWindow>()!;
        _stage.Run(0.2f);
        var window = UI.GetOrCreate<TutorialWindow>();
        window.Show();
        var (settings, play) = (menu.Transform.Find("Pages/Content/Level/Settings")!, menu.Transform.Find("Pages/Content/Level/Card/Play")!);
        window.SetTarget(play, EnumSide.UP, canUseBlockingScreen: true);
        window.SetTarget(play);
        Assert.Single(window.GetComponentsInChildren<TutorialFinger>());
        Assert.False(_stage.Tap(menu, "Pages/Content/Level/Settings"));
        Assert.False(UI.IsShowed<SettingsWindow>());
        Assert.True(_stage.Tap(menu, "Pages/Content/Level/Card/Play"));
        Assert.Equal(["Level_Play"], _stage.TakeEvents());

        window.ClearTarget(play);
        window.SetTarget(settings);
        Assert.Equal(settings.Position, window.GetComponentInChildren<TutorialFinger>()!.Transform.Position);
        Assert.True(_stage.Tap(menu, "Pages/Content/Level/Settings"));
        Assert.True(UI.IsShowed<SettingsWindow>());

        // The end of a strict lesson unlocks the other buttons, even if a finger still points at one of them.
        window.SetTarget(play, canUseBlockingScreen: true);
        window.ClearTarget(play);
        _stage.Run(0.1f);
        Assert.False(IsSeen(window, "Locks"));

        // The lesson ends if the button that it points at is removed.
        window.SetTarget(play, canUseBlockingScreen: true);
        menu.Close();
        _stage.Run(0.1f);
        Assert.Null(window.GetComponentInChildren<TutorialFinger>());
        Assert.False(IsSeen(window, "Locks"));
    }
}
