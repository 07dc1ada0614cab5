// Draws windows with their real contents: starts the game, and plays until the window can be opened.
using Korvel.Autogen;
using Korvel.Engine.Entities;
using Korvel.Vosk;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;
using Korvel.Vosk.Tests;
using quill;
using Level = Korvel.Vosk.Progress.Level;

namespace Korvel.Pictures;

sealed class GameWindows(Host host)
{
    const float Step = 1 / 60f;

    /// <summary>How to get to a window: Begin plays the game until the window can be opened, and Open opens it.</summary>
    sealed record Way(Action<GameWindows> Begin, Action? Open = null);

    static readonly Way Menu = new(static game => game.ShowMenu()), Fight = new(static game => game.Play()),
        Won = new(static game => game.End(win: true)), Lost = new(static game => game.End(win: false));

    static readonly OrderedDictionary<string, Way> Ways = new()
    {
        ["GDPRWindow"] = new(static game => game.Start()),
        ["MenuBegins"] = new(static game => game.Start(), static () => Press("GDPRWindow", "Card/Accept")),
        ["MainWindow"] = Menu,
        ["BossMap"] = Menu with { Open = static () => Reach(0, 5) },
        ["SecondMap"] = Menu with { Open = static () => Reach(1) },
        ["ThirdMap"] = Menu with { Open = static () => Reach(2) },
        ["FourthMap"] = Menu with { Open = static () => Reach(3) },
        ["FifthMap"] = Menu with { Open = static () => Reach(4) },
        ["Arsenal"] = Menu with { Open = static () => Page(1) },
        ["Market"] = Menu with { Open = static () => Page(2) },
        ["MarketBest"] = Menu with { Open = static () => { Save.Upgrades.SetLevel(G.Configs.Get<ConfItemStats>("@upgrades/pistol").id, 7); Page(2); } },
        ["MarketClothes"] = Menu with { Open = static () => { Page(2); Scenes.FindFirst<MarketWindow>()!.SetActiveSection(2); } },
        ["MarketPoor"] = Menu with { Open = static () => { G.Character.Inventory.ConsumeItem((uint)EnumStock.MONEY, 2460); Page(2); Scenes.FindFirst<MarketWindow>()!.SetActiveSection(2); } },
        ["MarketWorn"] = Menu with { Open = static () => { Wear("@outfits/vest/market"); Wear("@outfits/helmet/tier_3"); Page(2); Scenes.FindFirst<MarketWindow>()!.SetActiveSection(2); } },
        ["MarketWon"] = Menu with { Open = static () => { Page(2); ChooseOffer("@weapons/crossbow/tier_1"); } },
        ["Operations"] = Menu with { Open = static () => { Reach(2); Page(3); } },
        ["Pass"] = Menu with { Open = static () => { BeginSeason(); Page(4); } },
        ["PassRewards"] = Menu with { Open = static () => { BeginSeason(); Page(4); Scenes.FindFirst<BattlePassSection>()!.SetActiveTab(BattlePassSection.BattlePassTab.REWARDS); } },
        ["PassLeft"] = Menu with { Open = static () => EndSeason() },
        ["PassBreak"] = new(static game => { game.ShowMenu(); EndSeason(); game.Run(2); UI.Close<RewardOpenWindow>(); game.Run(1); }, static () => Page(4)),
        ["PassClosed"] = Menu with { Open = static () => Page(4) },
        ["LevelInfoWindow"] = Menu with { Open = static () => ShowLevel(1) },
        ["AutoPlay"] = Menu with { Open = static () => ShowLevel(0) },
        ["SettingsWindow"] = Menu with { Open = static () => UI.Show<SettingsWindow>() },
        ["Qualities"] = new(static game => { game.ShowMenu(); UI.Show<SettingsWindow>(); game.Run(1); }, static () => UI.GetWindow<SettingsWindow>()!.Transform.Find("Card/Quality/Choice")!.GetComponent<Dropdown>()!.OnClick()),
        ["EnergyAddWindow"] = Menu with { Open = static () => UI.Show<EnergyAddWindow>() },
        ["ProfileUpWindow"] = Menu with { Open = static () => UI.Show<ProfileUpWindow, Character, int>(G.Character, 1) },
        ["BossDescriptionWindow"] = Menu with { Open = static () => ShowBoss(0, 150, isBeaten: false) },
        ["BossBegins"] = Menu with { Open = static () => { ShowBoss(0, 150, isBeaten: false); UI.GetWindow<BossDescriptionWindow>()!.EnableFightState(); } },
        ["SecondBoss"] = Menu with { Open = static () => ShowBoss(1, 220, isBeaten: false) },
        ["ThirdBoss"] = Menu with { Open = static () => ShowBoss(2, 300, isBeaten: false) },
        ["FourthBoss"] = Menu with { Open = static () => ShowBoss(3, 400, isBeaten: false) },
        ["FifthBoss"] = Menu with { Open = static () => ShowBoss(4, 500, isBeaten: false) },
        ["BossReward"] = Menu with { Open = static () => ShowBoss(0, 150, isBeaten: true) },
        ["BossBeatenBefore"] = Menu with { Open = static () => ShowBoss(0, 0, isBeaten: false) },
        ["ItemInfoWindow"] = Menu with { Open = static () => { Page(1); UI.Show<ItemInfoWindow, InventoryItemView, bool>(Scenes.FindFirst<InventoryItemView>()!, true); } },
        ["OtherWeapon"] = new(static game => { game.ShowMenu(); Page(1); game.Run(1); }, static () => WearOther()),
        ["ChooseSlot"] = Menu with { Open = static () => { Page(1); Scenes.FindFirst<ArsenalSection>()!.SetEquipItemState(Thing("@weapons/shotgun/tier_1")); } },
        ["Accessory"] = Menu with { Open = static () => ShowInArsenal(Thing("@outfits/charm/tier_1")) },
        ["Shotgun"] = Menu with { Open = static () => ShowInArsenal(Thing("@weapons/shotgun/tier_1")) },
        ["BestWeapon"] = Menu with { Open = static () => ShowInArsenal(BlueRifle) },
        ["ChestInfoWindow"] = Menu with { Open = static () => UI.Show<ChestInfoWindow, ConfLootChest>(Chest) },
        ["ChestsOpenWindow"] = Menu with { Open = static () => OpenChest() },
        ["RewardOpenWindow"] = Menu with { Open = static () => GiveReward() },
        ["SimpleConfirmationWindow"] = Menu with { Open = static () => WindowsHelper.ShowConfirmationWindow("DontHaveEnoughResources") },
        ["ConfirmationWindow"] = Menu with { Open = static () => { Page(2); Scenes.FindFirst<MarketWindow>()!.SetActiveSection(2); AskToBuy(); } },
        ["UnlockFeaturesWindow"] = Menu with { Open = static () => ShowFeature() },
        ["UnlockWeaponWindow"] = Menu with { Open = static () => UI.GetOrCreate<UnlockWeaponWindow>().ShowAppear(0.33f, 1, Thing("@weapons/shotgun/tier_1")) },
        ["BetterWeapon"] = Menu with { Open = static () => OfferBetter() },
        ["ColoredWeapon"] = Menu with { Open = static () => UI.GetOrCreate<UnlockWeaponWindow>().ShowAppear(0.33f, 1, BlueRifle) },
        ["ItemRewardWindow"] = Menu with { Open = static () => OfferThing() },
        ["SliderControlWindow"] = Menu with { Open = static () => { UI.GetWindow<MainWindow>()!.Hide(); UI.Show<SliderControlWindow, IReadOnlyList<uint>>([1, 2, 3]); } },
        ["Blocks"] = Menu with { Open = static () => ShowPartsOfWindows() },
        ["RateUsWindow"] = Menu with { Open = static () => UI.Show<RateUsWindow>() },
        ["RateWhy"] = Menu with { Open = static () => { UI.Show<RateUsWindow>(); Press("RateUsWindow", "Card/Rating/Stars/3/Full"); Press("RateUsWindow", "Card/Rating/Rate"); } },
        ["CampaignEndWindow"] = Menu with { Open = static () => UI.Show<CampaignEndWindow>() },
        ["CheatsWindow"] = Menu with { Open = static () => ShowCheats("Open") },
        ["RemoteValues"] = Menu with { Open = static () => { ShowCheats("Open"); Press("CheatsWindow", "Menu/Values"); Press("CheatsWindow", "Values/Add"); Press("CheatsWindow", "Values/Rows/Content/Row(Clone)"); } },
        ["DailyWindow"] = Menu with { Open = static () => ShowDay(2) },
        ["OfflineWindow"] = Menu with { Open = static () => { UI.Hide<MainWindow>(); UI.Show<OfflineWindow, int>(120); } },
        ["LoadLevelWindow"] = Menu with { Open = static () => UI.Show<LoadLevelWindow>() },
        ["LoadOperation"] = new(static game => { game.ShowMenu(); Reach(1); Page(3); game.Run(6); }, static () => Load("@operations/dead_calm")),
        ["Clip"] = Menu with { Open = static () => PlayClip().Forget() },
        ["GoalsWindow"] = new(static game => game.Enter(null)),
        ["Fight"] = Fight,
        ["BoostersWindow"] = new(static game => game.UseAbility()),
        ["Abilities"] = new(static game => game.Play(null, "@outfits/vest/tier_1", "@outfits/belt/tier_1"), static () => Units(isPlayer: true)[0].Get<ecs.Stamina>().current = 60),
        ["WeaponOnBack"] = Fight with { Open = static () => UI.GetWindow<PlayerWindow>()!.Ammo.SetActiveCount(EnumUnitEquipmentSlot.WEAPON_1, 3) },
        ["AimPanel"] = Fight with { Open = static () => PointAround() },
        ["OperationWindow"] = new(static game => game.Operate("DeadCalm")),
        ["LongWatch"] = new(static game => game.Operate("LongWatch")),
        ["HoldTheMast"] = new(static game => game.Operate("HoldTheMast")),
        ["LevelPauseWindow"] = Fight with { Open = static () => Press("LevelPauseWindow", "Pause") },
        ["PauseLeave"] = new(static game => { game.Play(); Press("LevelPauseWindow", "Pause"); game.Run(0.5f); }, static () => Press("LevelPauseWindow", "Panel/Card/Map")),
        ["ReviveWindow"] = new(static game => game.Fall()),
        ["HostageHit"] = new(static game => game.MeetHostage(), static () => HitHostage()),
        ["WinWindow"] = Won,
        ["PauseOfOperation"] = new(static game => game.Operate("DeadCalm"), static () => Press("LevelPauseWindow", "Pause")),
        ["LoseWindow"] = Lost,
        ["WinOfLevelTwo"] = new(static game => { game.End(win: true, level: 1); game.Run(7); }, static () => Press("ProfileUpWindow", "Take")),
        ["Promotion"] = new(static game => { game.End(win: true, level: 3); GainLevel(); game.Run(9); }, static () => Press("UnlockWeaponWindow", "Buttons/Take")),
        ["BossLeaves"] = new(static game => { game.End(win: true, level: 5); game.Run(9); }),
        ["LossToTheStacker"] = new(static game => game.End(win: false, level: 5)),
        ["LossOfLevelEleven"] = new(static game => game.End(win: false, level: 10)),
        ["LossOfOperation"] = new(static game => game.LoseOperation()),
    };

    static void GainLevel() => G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, (uint)G.Character.GetRequiredExpForLevel()));

    static void BeginSeason()
    {
        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddHours(-5);
        G.Season.AddExp(280);
    }

    static void EndSeason()
    {
        BeginSeason();
        G.Season.AddExp(700);
        Save.BattlePass.EndTimestamp = DateTime.UtcNow.AddSeconds(-1);
    }

    static readonly Vector2[] Sizes = [new(720, 1280), new(590, 1280), new(1280, 720)];

    /// <summary>Plays the video that players watch for a reward.</summary>
    static async Task PlayClip()
    {
        var clips = new ClipPlayer();
        await clips.Prepare();
        await clips.Play(isForReward: true);
    }

    static Item BlueRifle => Season.Make(G.Configs.Get<ConfBattlePass>("@battle_passes/cold_harbour").tiers[9], isFree: false);

    static ConfLootChest Chest => G.Configs.Get<ConfLootChest>("@chests/yard");

    static void ShowCheats(string button)
    {
        Settings.BuildSettings.CHEATS_ENABLE = true;
        UI.Show<CheatsWindow>();
        Press("CheatsWindow", button);
        CheatsBotSection.Bot.Tests.Clear();
        Press("CheatsWindow", "Menu/Bot/Add");
    }

    public static bool Has(string name) => Ways.ContainsKey(name);

    /// <summary>The names of all windows that can be drawn.</summary>
    public static IEnumerable<string> Names => Ways.Keys.Union(Resources.LoadAll<Window>("UI/Windows").Select(static window => window.Name));

    /// <summary>Starts a new game, plays until the window can be opened, and opens it.</summary>
    public void Show(string name)
    {
        var way = Ways.GetValueOrDefault(name) ?? Menu with { Open = () => WindowNatives.ShowWindow(name) };
        way.Begin(this);
        way.Open?.Invoke();
    }

    /// <summary>Draws these windows, or all if there are no names. Each file shows one window on a phone, on a narrower phone and in landscape.</summary>
    public static void DrawAll(IReadOnlyCollection<string> names, Func<HostOptions> options, PictureCamera camera, string folder, string language)
    {
        foreach (string name in names.Count > 0 ? names : Ways.Keys)
        {
            using var host = new Host(options());
            Localization.Current.Language = language;
            var game = new GameWindows(host);
            game.Show(name);
            game.Run(1.5f);
            var pictures = new List<byte[]>();
            var small = new SortedSet<string>();
            foreach (var size in Sizes)
            {
                host.ScreenSize = camera.Size = size;
                game.Run(0.5f);
                pictures.Add(camera.Take());
                small.UnionWith(Scenes.FindAll<Label>().Where(IsShrunkTooFar).Select(static label => label.Text));
            }
            string file = Path.Combine(folder, name + ".png");
            PictureCamera.Save(pictures, Sizes, file);
            Console.WriteLine(host.Errors.Count == 0 ? file : $"{file}, with errors: {string.Join(' ', host.Errors)}");
            foreach (string text in small)
                Console.WriteLine($"    too small to read, because it is too long for its place: {text.ReplaceLineEndings(" ")}");
        }
    }

    /// <summary>Whether a text is hard to read, because it had to shrink to fit into its label.</summary>
    static bool IsShrunkTooFar(Label label)
    {
        const float Least = 24, LeastPart = 0.4f;
        if (!label.Object.ActiveInScene || label.Text.Length == 0 || label.LeastPixels != 0)
            return false;
        bool isTooSmall = label.LineHeight * label.Transform.WorldScale.Y < Least;
        return label.LineHeight < label.Size * (isTooSmall ? 1 : LeastPart);
    }

    void Start()
    {
        Scenes.Load("loader");
        Until("the question for consent", 20, static () => G.ECS != null && UI.IsShowed<GDPRWindow>());
        Run(1);
    }

    /// <summary>Opens the menu of a player who has won two levels and owns a few items.</summary>
    void ShowMenu()
    {
        Start();
        var location = Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation());
        foreach (int won in new[] { 0, 1 })
        {
            var level = location.GetLevel(WorldNavigator.Levels[won].id)!;
            level.IsCompleted = level.StarOne = true;
            level.StarTwo = level.StarThree = won == 0;
        }
        foreach (string thing in new[] { "@weapons/pistol/tier_1", "@weapons/rifle/tier_1", "@weapons/sniper_rifle/tier_1", "@outfits/helmet/tier_1", "@outfits/vest/tier_1" })
            G.Character.Inventory.AddItem(Thing(thing));
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, 2480));
        G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.UPGRADE_TOKEN, 12));
        Press("GDPRWindow", "Card/Accept");
        Until("the menu", 20, static () => UI.IsShowed<MainWindow>() && !G.MainLoaderIsVisible);
        UI.GetWindow<MainWindow>()!.GetLevelSection()!.Init();
        UI.GetWindow<StockCountersWindow>()?.SyncCounters(true);
        Run(2);
    }

    void Enter(int? level, params string[] things)
    {
        ShowMenu();
        foreach (string name in things)
        {
            if (G.Configs.Get<ConfBase>(name) is ConfBooster booster)
                G.Character.Inventory.AddItem(new Item(booster.id, 1));
            else
                G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>(name));
        }
        if (level is { } number)
        {
            var conf = WorldNavigator.Levels[number];
            var location = WorldNavigator.GetLocationOf(conf)!;
            Reach(WorldNavigator.Locations.IndexOf(location));
            GameEventsService.MakeEvent("Level_Play", Val.NewInt(G.VM, location.id), Val.NewInt(G.VM, conf.id));
        }
        else
            GameEventsService.MakeEvent("Level_Play");
        Run(2);
        if (UI.IsShowed<BossDescriptionWindow>())
            Press("BossDescriptionWindow", "Card/Close");
        Until("the level", 40, static () => UI.IsShowed<PlayerWindow>() && !UI.IsShowed<LoadLevelWindow>());
    }

    void Play(int? level = null, params string[] things)
    {
        Enter(level, things);
        Until("the first enemies", 40, static () => Enemies().Count > 0);
        Run(4);
    }

    void Operate(string name)
    {
        ShowMenu();
        Reach(2);
        foreach (string other in new[] { "long_watch", "hold_the_mast" })
            G.Configs.Get<ConfSpecialOperation>("@operations/" + other).require_level = G.Configs.Get<ConfSpecialOperation>("@operations/dead_calm").require_level;
        Page(3);
        Run(1);
        Scenes.FindAll<OperationView>().Find(view => view.Object.Name == name)!.GetComponentInChildren<Button>()!.Clicked.Raise();
        Until("the operation", 40, static () => UI.IsShowed<OperationWindow>() && Enemies().Count > 1);
        Run(6);
    }

    void LoseOperation()
    {
        Operate("DeadCalm");
        Hurt(Units(isPlayer: true)[0], by: Enemies()[0]);
        Until("the defeat", 10, static () => UI.IsShowed<LoseWindow>());
    }

    /// <summary>Throws a grenade in a fight. After that, the player does not have enough charge for another ability.</summary>
    void UseAbility()
    {
        Play(null, "@outfits/vest/tier_1", "@outfits/belt/tier_1", "@outfits/charm/tier_1", "@boosters/double", "@boosters/plate");
        Scenes.FindAll<BoosterView>().Find(static view => view.Object.Name.EndsWith("Grenade", StringComparison.Ordinal))!.GetComponent<Button>()!.OnClick();
        Run(1);
    }

    void Fall()
    {
        Play();
        Hurt(Units(isPlayer: true)[0], by: Enemies()[0]);
        Until("the second life", 10, static () => UI.IsShowed<ReviveWindow>());
    }

    /// <summary>Plays until an enemy has taken a hostage. Kills all other enemies when they reach their covers.</summary>
    void MeetHostage()
    {
        Play(LevelList.NumberOf("town_4") - 1);
        Until("the hostage", 200, static () => Captor is { IsAlive: true } captor && captor.Get<ecs.Kidnapper>().Hostage.Has<ecs.Hostage>(), static () =>
        {
            foreach (var enemy in Enemies())
                if (!enemy.Has<ecs.Kidnapper>() && GameDriver.State(enemy) is ("cover" or "fire"))
                    GameDriver.Strike(enemy);
        });
        Run(1.5f);
    }

    static Entity Captor => Enemies().Find(static enemy => enemy.Has<ecs.Kidnapper>());

    /// <summary>Hurts the hostage as a shot by the player would, and moves the crosshair to the kidnapper's head.</summary>
    static void HitHostage()
    {
        GameDriver.Hit(Captor.Get<ecs.Kidnapper>().Hostage);
        var head = CameraManager.Main.WorldToScreen(GameDriver.PartOf(Captor, "Head"));
        UI.GetWindow<PointAimWindow>()!.SetOverrideTargetPos(new((new Vector2(head.X, head.Y) / Host.Current.ScreenSize - new Vector2(0.5f)) * UI.Canvas.Size, 0));
    }

    /// <summary>Does so much damage to a unit that it falls, and tells the scripts who the attacker is.</summary>
    static void Hurt(Entity unit, Entity by)
    {
        new ConfQuill { module = "goals", fn = "goals.HurtBy" }.Execute(by.ToVal(G.VM)).Release();
        GameDriver.Strike(unit, by);
    }

    /// <summary>Begins a level, and soon ends it by killing either all enemies (for a victory) or the player.</summary>
    void End(bool win, int? level = null)
    {
        Play(level);
        bool Ended() => win ? UI.IsShowed<WinWindow>() : UI.IsShowed<LoseWindow>();
        for (float left = 120; !Ended(); left -= 0.5f)
        {
            if (left < 0)
                throw new TimeoutException("The level does not end");
            if (UI.IsShowed<ReviveWindow>())
                GameEventsService.MakeEvent("Revive_Cancel");
            foreach (var unit in win ? Enemies() : Units(isPlayer: true))
                Hurt(unit, by: win ? Units(isPlayer: true)[0] : Enemies()[0]);
            Run(0.5f);
        }
    }

    static List<Entity> Enemies() => Units(isPlayer: false);

    static List<Entity> Units(bool isPlayer)
    {
        var found = new List<Entity>();
        foreach (var unit in new FilterQuery().With<ecs.Unit>().In(G.ECS!.Get(EnumWorld.LEVEL).World))
            if (unit.Has<ecs.IsPlayerControlTag>() == isPlayer && unit.Get<ecs.Health>().IsAlive)
                found.Add(unit);
        return found;
    }

    static void OfferBetter()
    {
        var item = Thing("@weapons/rifle/tier_1");
        item.SetCraftLevel(5);
        G.Character.Inventory.AddItem(item);
        UI.GetOrCreate<UnlockWeaponWindow>().ShowAppear(0.33f, 1, item);
    }

    static Item Thing(string name) => LootSpawn.Create(G.Configs.Get<ConfBase>(name).id, 1);

    static void Page(int page) => UI.GetWindow<MainWindow>()!.SetActiveScreen(page);

    /// <summary>Unlocks a location by marking all earlier levels as won.</summary>
    /// <param name="further">How many levels of the location itself are marked as won.</param>
    static void Reach(int location, int further = 0)
    {
        foreach (var level in WorldNavigator.Levels.Take((int)WorldNavigator.Locations[location].start_level_index + further))
            Save.Progress.EnsureLocation(WorldNavigator.GetLocationOf(level)!.id).SetLevelCompleted(level.id, true);
        UI.GetWindow<MainWindow>()!.GetLevelSection()!.Init();
    }

    static void ShowLevel(int index)
    {
        var location = Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation());
        UI.Show<LevelInfoWindow, uint, (int, Level)>(location.ProtoID, (index + 1, location.GetLevel(WorldNavigator.Levels[index].id)!));
    }

    static void ShowBoss(int number, uint reward, bool isBeaten)
    {
        var window = UI.GetOrCreate<BossDescriptionWindow>();
        window.SetBoss(BossHelper.GetBossConf(number)!, reward);
        if (isBeaten)
            window.EnableRewardState();
        else
            window.EnableDefaultState();
        window.Show();
    }

    static void OpenChest()
    {
        var window = UI.GetOrCreate<ChestsOpenWindow>();
        window.InitChest(Chest, LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>(Chest.loot_sheet)));
        window.Show();
    }

    static void ShowInArsenal(Item item)
    {
        Page(1);
        var cell = Scenes.FindFirst<InventoryItemView>()!;
        cell.SetItem(item);
        UI.Show<ItemInfoWindow, InventoryItemView, bool>(cell, true);
    }

    static void ShowDay(int index)
    {
        UI.Hide<MainWindow>();
        UI.Show<DailyWindow, DailyReward>(new(G.Configs.Get<ConfDailyReward>("@time_rewards/daily_reward")) { DayIndex = index });
    }

    static void GiveReward()
    {
        var window = UI.GetOrCreate<RewardOpenWindow>();
        window.AddItems(LootSpawn.Create((uint)EnumStock.MONEY, 200));
        window.Show();
    }

    static void OfferThing()
    {
        UI.GetWindow<MainWindow>()!.Hide();
        var window = UI.GetOrCreate<ItemRewardWindow>();
        window.SetItem(Thing("@weapons/sniper_rifle/tier_1").ProtoId);
        window.Show();
    }

    static void ShowPartsOfWindows()
    {
        var ground = UI.GetOrCreate<RewardOpenWindow>();
        ground.Show();
        ground.Transform.DestroyChilds();
        var location = Save.Progress.EnsureLocation(WorldNavigator.GetFirstLocation());
        var line = Put<LevelInfoView>("LevelLine", 500);
        line.Init(location, location.GetLevel(WorldNavigator.Levels[2].id)!);
        var boss = Put<BossRewardsInfo>("BossRewards", 250);
        boss.SetChest(Chest, [.. new[] { "@stocks/money", "@outfits/vest/tier_1" }.Select(static name => new ConfLootItem { item = G.Configs.Get<ConfBase>(name).id, amount_max = 60 })]);
        var money = Put<LevelStockRewardsSection>("LevelMoney", -150);
        money.Init();
        money.PrepareForAnimation(120, 40, 0.5f);
        money.ShowRewardButton();

        T Put<T>(string name, float y) where T : Component
        {
            var made = Assets.Create<T>("UI/Elements/" + name, ground.Transform);
            ((RectTransform)made.Transform).AnchoredPosition = new(0, y);
            return made;
        }
    }

    /// <summary>Shows three arrows that point to targets off the screen: one above the camera, one to its left, and one behind it.</summary>
    static void PointAround()
    {
        var panel = UI.GetOrCreate<AimPanel>();
        panel.Show();
        panel.EnableAim();
        var eye = CameraManager.Main.Transform;
        foreach (var way in new Vector3[] { new(0, 30, 10), new(-30, 0, 10), new(8, -2, -20) })
        {
            var target = new SceneObject("Target").Transform;
            target.Position = eye.Position + Vector3.Transform(way, eye.Rotation);
            panel.Indicators.AddIndicatorFor(target);
        }
    }

    /// <summary>Equips another weapon, which replaces the one in its slot.</summary>
    static void WearOther()
    {
        var (worn, owned) = (G.Character.Equipment, G.Character.Inventory);
        var other = Thing("@weapons/sniper_rifle/tier_1");
        worn.EquipFromInventory(other, worn.FindSlotsFor(other)[^1], owned);
    }

    static void Wear(string name) => G.Character.Equipment.Equip(Thing(name));

    static void ChooseOffer(string name) =>
        Scenes.FindAll<MarketOfferView>().Find(view => view.Offer.Proto == Thing(name).Equipment)!.GetButtonTransform().GetComponent<Button>()!.Clicked.Raise();

    static void Load(string operation)
    {
        UI.GetOrCreate<LoadLevelWindow>().Announce(G.Configs.Get<ConfSpecialOperation>(operation));
        UI.Show<LoadLevelWindow>();
    }

    static void AskToBuy()
    {
        var window = UI.GetOrCreate<ConfirmationWindow>();
        window.SetItemForBuy(Scenes.FindAll<MarketOfferView>().Find(static view => view.Offer.Config.price.amount > 0)!);
        window.Show();
    }

    static void ShowFeature()
    {
        var window = UI.GetOrCreate<UnlockFeaturesWindow>();
        window.Init("UI/Icons/chest", "Menu/Market");
        window.Show();
    }

    static void Press(string window, string path) =>
        (UI.GetVisibleStack().Single(seen => seen.Name == window).Transform.Find(path)?.GetComponent<Button>()
            ?? throw new ArgumentException($"{window} has no button {path}")).Clicked.Raise();

    void Run(float seconds)
    {
        for (float time = 0; time < seconds; time += Step)
            host.Step(Step);
    }

    void Until(string what, float seconds, Func<bool> done, Action? meanwhile = null)
    {
        for (float left = seconds; !done(); left -= Step)
        {
            if (left < 0)
                throw new TimeoutException($"Not within {seconds} s: {what}");
            meanwhile?.Invoke();
            host.Step(Step);
        }
    }
}
