using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

public sealed class MenuWindowTests : WindowTests
{
    const string Page = "Pages/Content/Level/", Map = Page + "Map/Yard(Clone)/";

    public MenuWindowTests() => WindowStage.BeginCampaign();

    static Progress.Location Location => Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation());

    static void Win(int level, int stars)
    {
        var won = Location.GetLevel(WorldNavigator.Levels[level].id)!;
        won.IsCompleted = true;
        won.StarOne = stars > 0;
        won.StarTwo = stars > 1;
        won.StarThree = stars > 2;
    }

    MainWindow ShowMenu()
    {
        var menu = UI.Show<MainWindow>();
        _stage.Run(0.2f);
        return menu;
    }

    [Fact]
    public void A_locked_page_shows_its_lock_from_the_first_frame() =>
        Assert.Equal((true, false), (IsSeen(UI.Show<MainWindow>(), "Menu/Operations/Locked"), IsSeen(UI.GetWindow<MainWindow>()!, "Menu/Campaign/Locked")));

    /// <summary>The map of a location also prepares the loading screen of the next location.</summary>
    [Fact]
    public void Images_for_loading_screens_are_drawn_while_the_map_is_open()
    {
        var places = Host.Current.Store<PlaceList>();
        places.IsDrawn = true;
        ShowMenu();
        _stage.Run(2);            // until the menu has stopped moving
        var town = WorldNavigator.Locations[1];
        var place = Assert.Single(places.UpcomingPlaces, static place => place.File == "town1");
        Assert.Null(LocationPicture.Of(town));

        place.IsReady = true;
        _stage.Run(0.3f);
        Assert.NotNull(LocationPicture.Of(town));
        Assert.DoesNotContain(place, places.UpcomingPlaces);
    }

    [Fact]
    public void Vibration_can_be_switched_only_if_the_device_can_vibrate()
    {
        var window = UI.Show<SettingsWindow>();
        _stage.Run(0.5f);
        Assert.False(IsSeen(window, "Card/Vibration"));
        window.Close();
        _stage.Run(0.5f);

        Host.Current.Store<Vibration.Devices>().Device = new Shaker();
        window = UI.Show<SettingsWindow>();
        _stage.Run(0.5f);
        Assert.True(_stage.Tap(window, "Card/Vibration/Switch"));
        Assert.False(GameSettings.VibrationIsActive);
    }

    sealed class Shaker : IHapticDevice
    {
        public void Play(Haptic kind) { }

        public void PlayContinuous(float intensity, float sharpness, float duration, Haptic fallbackOldiOS, Component? host,
            bool alsoRumble, int controllerID, bool threaded, bool fullIntensity) { }

        public void Stop(bool onlyContinuous) { }
    }

    [Fact]
    public void The_map_shows_how_far_the_player_has_come()
    {
        Win(0, stars: 2);
        var menu = ShowMenu();
        Assert.Equal("1. NORDKAI YARD", TextOf(menu, Page + "Title"));
        Assert.Equal("2 / 7", TextOf(menu, Page + "Stars/View/Way/Count"));
        Assert.Equal("2 - NORDKAI YARD", TextOf(menu, Page + "Card/Title"));
        Assert.True(IsSeen(menu, Map + "Level1/Number"));
        Assert.True(IsSeen(menu, Map + "Level1/Stars/Two"));
        Assert.False(IsSeen(menu, Map + "Level1/Stars/Three"));
        Assert.False(IsSeen(menu, Map + "Level2/Lock"));
        Assert.True(IsSeen(menu, Map + "Next"));
        Assert.Equal("LEVEL 2", TextOf(menu, Map + "Next/Text"));

        // When all levels of a location are won, the menu offers the first level of the next location.
        uint first = 0;
        foreach (var conf in WorldNavigator.Locations)
        {
            Assert.Equal(first, conf.start_level_index);
            first = conf.finish_level_index + 1;
            menu.GetLevelSection()!.Init();
            _stage.Run(0.1f);
            int number = WorldNavigator.GetLocationSequenceNumber(conf.id);
            string map = Page + $"Map/{conf.map_path.Split('/')[^1]}(Clone)/";
            Assert.StartsWith($"{number}. ", TextOf(menu, Page + "Title"));
            Assert.StartsWith($"{conf.start_level_index + (number == 1 ? 2 : 1)} - ", TextOf(menu, Page + "Card/Title"));
            Assert.True(IsSeen(menu, map + "Next"));

            var location = Save.Progress.EnsureLocation(conf.id);
            Assert.Equal((int)(conf.finish_level_index - conf.start_level_index + 1), location.LevelsCount);
            for (uint i = conf.start_level_index; i <= conf.finish_level_index; i++)
                location.SetLevelCompleted(WorldNavigator.Levels[(int)i].id, true);
        }
        menu.GetLevelSection()!.Init();
        _stage.Run(0.1f);
        Assert.Equal($"{WorldNavigator.Levels.Count} - HAVRIK DEEP", TextOf(menu, Page + "Card/Title"));
        Assert.False(IsSeen(menu, Page + $"Map/{WorldNavigator.Locations[^1].map_path.Split('/')[^1]}(Clone)/Next"));
    }

    [Fact]
    public void A_level_added_by_an_update_does_not_set_the_player_back()
    {
        var data = new DataGame();
        Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation());
        Save.Progress.Save(data);
        var saved = data.progress.locations[0].levels;
        saved.RemoveAt(3);
        for (int i = 0; i < 4; i++)
            saved[i] = saved[i] with { is_completed = true };
        Save.Progress.Load(data);

        var menu = ShowMenu();
        Assert.StartsWith("6 - ", TextOf(menu, Page + "Card/Title"));
        Assert.Equal("LEVEL 6", TextOf(menu, Map + "Next/Text"));
        Assert.Equal((true, false), (IsSeen(menu, Map + "Level4/Number"), IsSeen(menu, Map + "Level4/Stars")));
        Assert.True(menu.Transform.Find(Map + "Level4")!.GetComponent<Button>()!.CanBePressed);
    }

    [Fact]
    public void Arrows_lead_to_the_maps_of_all_locations_that_the_player_has_reached()
    {
        var first = WorldNavigator.Locations[0];
        for (uint i = first.start_level_index; i <= first.finish_level_index; i++)
            Win((int)i, stars: 1);
        var menu = ShowMenu();
        Assert.Equal((true, false), (IsSeen(menu, Page + "Earlier"), IsSeen(menu, Page + "Later")));
        Assert.StartsWith("2. ", TextOf(menu, Page + "Title"));
        Assert.True(_stage.Tap(menu, Page + "Earlier"));
        _stage.Run(0.1f);
        Assert.Equal((false, true), (IsSeen(menu, Page + "Earlier"), IsSeen(menu, Page + "Later")));
        Assert.StartsWith("1. ", TextOf(menu, Page + "Title"));
        Assert.True(IsSeen(menu, Map + "Level1/Number"));
        Assert.False(IsSeen(menu, Map + "Next"));

        Assert.True(_stage.Tap(menu, Page + "Card/Info"));
        Assert.Contains($"LEVEL {first.finish_level_index + 1}<", TextOf(UI.GetWindow<LevelInfoWindow>()!, "Card/Title"));
    }

    [Fact]
    public void A_swipe_shows_the_next_map_or_the_next_page_if_there_is_no_such_map()
    {
        var first = WorldNavigator.Locations[0];
        for (uint i = first.start_level_index; i <= first.finish_level_index; i++)
            Win((int)i, stars: 1);
        var menu = ShowMenu();
        foreach (var (from, swipe, map, page) in new (string From, Vector2 Swipe, string Map, int Page)[]
        {
            ("Map", new(40, 0), "2. ", 0),              // the swipe is too short
            ("Map", new(30, 300), "2. ", 0),            // a swipe upwards does nothing
            ("Map", new(300, 20), "1. ", 0),
            ("Map", new(-300, 20), "2. ", 0),
            ("Card/Info", new(300, 0), "1. ", 0),       // the swipe begins on a button, which must not react
            ("Map", new(-300, 0), "2. ", 0),
            ("Map", new(-300, 0), "2. ", 1),            // there is no third map yet, so the swipe leads to the next page
        })
        {
            var start = WindowStage.PixelOf((RectTransform)menu.Transform.Find(Page + from)!);
            Pointer.Current.Press(start);
            _stage.Run(0.02f);
            Pointer.Current.Move(start + swipe);
            _stage.Run(0.02f);
            Pointer.Current.Release(start + swipe);
            _stage.Run(0.5f);
            Assert.StartsWith(map, TextOf(menu, Page + "Title"));
            Assert.Equal(page, menu.GetActiveScreen());
            Assert.False(UI.GetWindow<LevelInfoWindow>()?.IsVisible() ?? false);
        }
    }

    [Fact]
    public void The_price_of_a_level_is_red_while_there_is_too_little_energy()
    {
        var menu = ShowMenu();
        Assert.Contains("red", TextOf(menu, Page + "Card/Play/Cost"));
        EnergyHelper.AddCurrentEnergy(10);
        Assert.DoesNotContain("red", TextOf(menu, Page + "Card/Play/Cost"));
        G.Character.Inventory.ConsumeItem((uint)EnumStock.ENERGY, 10);
        Assert.Contains("red", TextOf(menu, Page + "Card/Play/Cost"));
    }

    [Fact]
    public void The_level_card_shows_changes_made_on_another_page()
    {
        var menu = ShowMenu();
        string power = TextOf(menu, Page + "Card/Power");
        menu.SetActiveScreen(1);
        _stage.Run(0.1f);
        G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/helmet/tier_1"));
        menu.SetActiveScreen(0);
        _stage.Run(0.1f);
        Assert.NotEqual(power, TextOf(menu, Page + "Card/Power"));
    }

    /// <summary>The menu stays open while the player changes the language, so it has to renew its texts.</summary>
    [Fact]
    public void A_new_language_changes_the_texts_of_all_pages_at_once()
    {
        var menu = ShowMenu();
        G.Character.Inventory.AddItem(LootSpawn.Create(G.Configs.Get<ConfBase>("@outfits/vest/tier_1").id, 1));
        var lesson = UI.Show<TutorialWindow>();
        lesson.ShowTextTutorial("Teach/Arsenal");
        _stage.Run(0.2f);
        try
        {
            Localization.Current.Language = "de";
            _stage.Run(0.2f);
            Assert.Equal(Localization.FindIn("de", "Teach/Arsenal"), TextOf(lesson, "Place/Lesson/Text"));
            var german = TextsOf(menu);
            menu.Close();
            _stage.Run(0.2f);
            Assert.Equal(TextsOf(ShowMenu()), german);
            Assert.Equal(("0,35", "MARKTSTRASSE"), (UiText.Decimal(0.35f, "0.##"), Localization.Translate("Levels/Town1").InCapitals()));
        }
        finally
        {
            Localization.Current.Language = "en";
        }

        static List<string> TextsOf(Window window) => [.. window.Transform.GetComponentsInChildren<Label>().Select(static label => label.Text)];
    }

    [Fact]
    public void Every_level_is_part_of_one_location() =>
        Assert.Equal(Enumerable.Range(0, WorldNavigator.Levels.Count), WorldNavigator.Locations.SelectMany(static location =>
            Enumerable.Range((int)location.start_level_index, (int)(location.finish_level_index - location.start_level_index) + 1)));

    [Fact]
    public void A_level_can_be_started_from_its_card_and_from_its_description()
    {
        Win(0, stars: 1);
        var menu = ShowMenu();
        Assert.True(_stage.Tap(menu, Page + "Card/Play"));
        Assert.Equal(["Level_Play"], _stage.TakeEvents());

        Assert.True(_stage.Tap(menu, Page + "Card/Info"));
        var info = UI.GetWindow<LevelInfoWindow>()!;
        Assert.Contains("LEVEL 2<", TextOf(info, "Card/Title"));
        Assert.Equal(3, info.Transform.Find("Card/Tasks")!.ChildCount);
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(info, "Card/Play"));
        Assert.Equal([$"Level_Play {Location.ProtoID} {WorldNavigator.Levels[1].id}"], _stage.TakeEvents());
        _stage.Tap(info, "Card/Close");
        _stage.Run(0.4f);
        Assert.False(UI.IsShowed<LevelInfoWindow>());

        // A won level can be played again for its missing stars.
        UI.Show<LevelInfoWindow, uint, (int, Progress.Level)>(Location.ProtoID, (1, Location.GetLevel(WorldNavigator.Levels[0].id)!));
        _stage.Run(0.3f);
        Assert.True(_stage.Tap(UI.GetWindow<LevelInfoWindow>()!, "Card/Play"));
        Assert.Equal([$"Level_Play {Location.ProtoID} {WorldNavigator.Levels[0].id}"], _stage.TakeEvents());
        Assert.Equal(1, UI.GetWindow<LevelInfoWindow>()!.Transform.Find("Card/Tasks")!.GetComponentsInChildren<StarElement>()
            .Count(row => row.Transform.Find("Star")!.Object.ActiveInScene));
    }

    [Fact]
    public void A_card_that_is_still_closing_opens_again_after_a_tap()
    {
        var menu = ShowMenu();
        _stage.Tap(menu, Page + "Card/Info");
        _stage.Run(0.5f);
        _stage.Tap(UI.GetWindow<LevelInfoWindow>()!, "Card/Close");
        Assert.True(_stage.Tap(menu, Page + "Card/Info"));
        _stage.Run(1);
        Assert.True(UI.IsShowed<LevelInfoWindow>());
    }

    [Fact]
    public void A_level_with_all_its_stars_can_play_itself_once_or_ten_times()
    {
        Win(0, stars: 3);
        ShowMenu();
        EnergyHelper.AddCurrentEnergy(30);
        UI.Show<LevelInfoWindow, uint, (int, Progress.Level)>(Location.ProtoID, (1, Location.GetLevel(WorldNavigator.Levels[0].id)!));
        _stage.Run(0.5f);
        var info = UI.GetWindow<LevelInfoWindow>()!;
        Assert.Equal((false, true, true), (IsSeen(info, "Card/Play"), IsSeen(info, "Card/Auto1"), IsSeen(info, "Card/Auto10")));
        Assert.Equal("<color=on-amber>5</color>", TextOf(info, "Card/Auto1/Cost"));
        Assert.Equal("<color=red-low>50</color>", TextOf(info, "Card/Auto10/Cost"));
        _stage.TakeEvents();
        Assert.True(_stage.Tap(info, "Card/Auto10"));
        Assert.True(_stage.Tap(info, "Card/Auto1"));
        string level = $"{Location.ProtoID} {WorldNavigator.Levels[0].id}";
        Assert.Equal(["Level_AutoPlay 10 " + level, "Level_AutoPlay 1 " + level], _stage.TakeEvents());
    }

    /// <summary>The colors of a level are those that its enemies can have. If there are none, the icon "None" is shown.</summary>
    [Fact]
    public void A_level_shows_its_colors_on_its_card_and_in_its_description()
    {
        foreach (var (colors, shown) in new (EnumColorMarkType[], string[])[]
        {
            ([], ["None"]), ([EnumColorMarkType.NONE], ["None"]),
            ([EnumColorMarkType.RED, EnumColorMarkType.RED, EnumColorMarkType.BLUE], ["Red", "Blue"]), ([EnumColorMarkType.PURPLE, EnumColorMarkType.GREEN], ["Green", "Purple"]),
        })
        {
            WorldNavigator.Levels[0].color_marks = [.. colors];
            var menu = ShowMenu();
            menu.GetLevelSection()!.Init();
            Assert.True(_stage.Tap(menu, Page + "Card/Info"));
            foreach (var labels in new[] { menu.Transform.Find(Page + "Card/Colors")!, UI.GetWindow<LevelInfoWindow>()!.Transform.Find("Card/Colors")! })
                Assert.Equal(shown, from label in labels where label.Object.ActiveSelf select label.Object.Name);
            UI.Close<LevelInfoWindow>();
            _stage.Run(0.5f);
        }
    }

    /// <summary>The smallest and the largest of 2,000 random rewards have to be the limits that the card of the level shows.</summary>
    [Fact]
    public void The_card_of_a_level_shows_the_real_limits_of_its_rewards()
    {
        foreach (uint id in WorldNavigator.Levels.Select(static level => level.reward_loot_table).Distinct())
        {
            var sheet = G.Configs.Get<ConfLootSheet>(id);
            var rolls = Enumerable.Range(0, 2000).Select(_ => LootHelper.GenerateLoot(sheet).ToLookup(static item => item.ProtoId, static item => item.Amount)).ToList();
            foreach (var (least, most) in LootHelper.GetPossibleLoot(sheet).Where(static possible => possible.Most.Stock != null))
            {
                var came = rolls.ConvertAll(roll => roll[most.ProtoId].Sum());
                Assert.Equal((least.Amount, most.Amount), (came.Min(), came.Max()));
            }
        }
        Win(0, stars: 1);
        var rewards = ShowMenu().Transform.Find(Page + "Card/Rewards/Row")!;
        Assert.Equal(("40–60", LootHelper.GetPossibleLoot(G.Configs.Get<ConfLootSheet>(WorldNavigator.Levels[1].reward_loot_table)).Count), (rewards.GetComponentInChildren<Label>()!.Text, rewards.ChildCount));
    }

    [Fact]
    public void Collecting_enough_stars_gives_a_reward_once()
    {
        uint money = (uint)EnumStock.MONEY;
        for (int i = 0; i < 3; i++)
            Win(i, stars: 3);
        var menu = ShowMenu();
        long before = G.Character.Inventory.GetTotalAmount(money);
        Assert.True(_stage.Tap(menu, Page + "Stars/View/Claim"));
        long reward = G.Character.Inventory.GetTotalAmount(money) - before;
        Assert.True(reward > 0);
        _stage.Run(1);
        var window = UI.GetWindow<RewardOpenWindow>()!;
        Assert.Equal(1, window.Transform.Find("Items")!.ChildCount);
        Assert.True(_stage.Tap(window, "Claim"));
        _stage.Run(0.1f);
        Assert.False(UI.IsShowed<RewardOpenWindow>());
        Assert.False(IsSeen(menu, Page + "Stars/View/Claim"));
        Assert.Equal("9 / 13", TextOf(menu, Page + "Stars/View/Way/Count"));
        Assert.Equal(before + reward, G.Character.Inventory.GetTotalAmount(money));
    }

    [Fact]
    public void A_closed_menu_leaves_no_animations_or_listeners_behind()
    {
        long Listeners() => _stage.Host.Store<Tweens>().Count;
        for (int i = 0; i < 10; i++)
        {
            ShowMenu().Close();
            _stage.Run(0.2f);
        }
        Assert.Equal(0, Listeners());
        Localization.Current.Language = "none";
        G.Character.UpdateProfileLevel();
        Localization.Current.Language = "en";
    }
}
