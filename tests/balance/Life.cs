using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>A whole campaign that can be lost, with a person of some kind: what comes in, what goes out, how often he tries.</summary>
static class Life
{
    static readonly Dictionary<int, (string Card, int Place)> Operations = new() { [8] = ("DeadCalm", 1), [14] = ("LongWatch", 2), [18] = ("HoldTheMast", 3) };

    static readonly (string Window, string Path)[] Ways =
    [
        ("ChestsOpenWindow", "Claim"), ("ChestsOpenWindow", "Next"), ("UnlockWeaponWindow", "Buttons/Take"), ("UnlockFeaturesWindow", "Close"),
        ("BossDescriptionWindow", "Take"), ("BossDescriptionWindow", "Card/Close"), ("ProfileUpWindow", "Take"), ("RateUsWindow", "Card/Close"),
        ("CampaignEndWindow", "Close"), ("WinWindow", "Arsenal"), ("WinWindow", "Customize"), ("LoseWindow", "Ways/Map"), ("EnergyAddWindow", "Card/Close"),
    ];

    public static int Run(string[] args)
    {
        string kind = args[1];
        int seeds = int.Parse(args[2]);
        string snaps = args[3];
        Parallel.For(1, seeds + 1, new() { MaxDegreeOfParallelism = 4 }, seed => new One(kind, seed, snaps).Play());
        return 0;
    }

    sealed class One(string kind, int seed, string snaps)
    {
        readonly HashSet<string> _met = [];
        readonly List<(float Minute, string What)> _news = [];
        readonly Random _random = new(seed);
        GameDriver _driver = null!;
        float _minutes;
        double _energyRest;
        long _spentCoins, _spentTokens, _videoCoins;
        int _leastEnergy = 999, _waits;
        float _waited;

        static Inventory Owned => G.Character.Inventory;
        static long Coins => Owned.GetTotalAmount(EnumStock.MONEY);
        static long Tokens => Owned.GetTotalAmount(EnumStock.UPGRADE_TOKEN);

        void New(string what) { if (_met.Add(what)) _news.Add((_minutes, what)); }

        void Pass(float seconds)
        {
            _minutes += seconds / 60;
            _energyRest += seconds / EnergyHelper.GetEnergyRegenInterval();
            uint whole = (uint)_energyRest;
            _energyRest -= whole;
            if (whole > 0) G.Character.EnergyRegeneration.AddEnergy(whole);
        }

        public void Play()
        {
            string folder = Directory.CreateTempSubdirectory("life").FullName;
            string outFile = Path.Combine(snaps, $"{kind}-{seed}.tsv");
            Directory.CreateDirectory(snaps);
            using var log = new StreamWriter(outFile) { AutoFlush = true };
            int level = 1;
            try
            {
                using var driver = _driver = new GameDriver(folder, seed);
                driver.Press("GDPRWindow", "Card/Accept");
                driver.Until("the menu", 10, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
                log.WriteLine("level\tminute\ttries\tseconds\tstars\tcoinsIn\tcoinsOut\ttokensIn\ttokensOut\tpurse\ttokens\texp\tprofile\ttier\tchests\tenergy\tleast\tdps2\tdps1\thp\tpower\twanted\tbought\tworn");
                int levels = WorldNavigator.Levels.Count;
                for (; level <= levels; level++)
                {
                    G.SaveGameState();
                    Copy(folder, Path.Combine(snaps, $"{kind}-{seed}", level.ToString()));
                    long coins = Coins + _spentCoins, tokens = Tokens + _spentTokens, outCoins = _spentCoins, outTokens = _spentTokens;
                    int power = G.Character.GetTotalPower();
                    int stars = 0, tries = 0;
                    float seconds = 0;
                    var conf = WorldNavigator.Levels[level - 1];
                    var place = WorldNavigator.Locations.Find(location => level - 1 <= location.finish_level_index)!;
                    New($"place {place.name.Split('/')[^1]}");
                    while (true)
                    {
                        tries++;
                        NeedEnergy((int)conf.energy_cost);
                        var (won, took) = Round(place.id, conf, mortal: tries < 12);
                        seconds += took;
                        Pass(took + (won ? 28 : 12));
                        if (won) break;
                        GoHome();
                        if (kind is "sensible" or "videos" or "again" && tries is 3 or 6 or 9 && level > 2 && kind == "again")
                        {
                            int old = level - 2 - _random.Next(2);
                            var oldConf = WorldNavigator.Levels[old];
                            if (!oldConf.is_boss)
                            {
                                NeedEnergy(5);
                                var (_, extra) = Round(WorldNavigator.Locations.Find(location => old <= location.finish_level_index)!.id, oldConf, mortal: true);
                                Pass(extra + 28);
                                GoHome();
                            }
                        }
                        if (tries % 2 == 0) Spend(level);
                    }
                    stars = Save.Progress.Locations.Sum(location => location.GetLevel(conf.id)?.GetStars() ?? 0);
                    if (kind == "videos")
                    {
                        long extra = UI.GetWindow<WinWindow>()!.TotalReward * 2;
                        Owned.AddItem(LootSpawn.Create((uint)EnumStock.MONEY, (uint)extra));
                        _videoCoins += extra;
                        Pass(6);
                    }
                    GoHome();
                    if (level == 5)
                    {
                        Save.BattlePass.RollTimestamp = DateTime.UtcNow.AddMinutes(-1);
                        G.Season.Roll();
                        New("season");
                    }
                    if (Operations.TryGetValue(level, out var operation) && kind != "never")
                    {
                        NeedEnergy(5);
                        New($"operation {operation.Card}");
                        Pass(PlayOperation(operation.Card, operation.Place));
                    }
                    Collect();
                    string bought = Spend(level);
                    GoHome();
                    foreach (string weapon in Weapons()) New($"weapon {weapon}");
                    foreach (var ability in G.Character.GetAbilities()) New($"ability {ability.name.Split('/')[^1]}");
                    New($"tier {G.Season.Level}");
                    New($"chest {Save.Chests.SagaChestIndex}");
                    New($"profile {G.Character.GetUIProfileLevel()}");
                    var worn = G.Character.Equipment.Slots.Where(static slot => slot.Occupied && slot.Item.Equipment is not ProtoUnit).ToList();
                    int Dps(EnumUnitEquipmentSlot slot) => G.Character.Equipment.FindSlot(slot) is { Occupied: true } it ? StatsHelper.GetPlayerWeaponDps(it.Item, G.Character) : 0;
                    log.WriteLine(string.Join('\t', level, _minutes.ToString("0.0"), tries, seconds.ToString("0"), stars, Coins + _spentCoins - coins, _spentCoins - outCoins, Tokens + _spentTokens - tokens,
                        _spentTokens - outTokens, Coins, Tokens, G.Character.GetTotalExpCount(), G.Character.GetUIProfileLevel(), G.Season.Level, Save.Chests.SagaChestIndex, EnergyHelper.GetCurrentEnergy(), _leastEnergy,
                        Dps(EnumUnitEquipmentSlot.WEAPON_2), Dps(EnumUnitEquipmentSlot.WEAPON_1), G.Character.GetTotalHealth(), power, conf.target_power, bought,
                        string.Join(',', worn.Select(static slot => $"{Name(slot.Item)}+{slot.Item.GetEffectiveLevel()}"))));
                    Console.Error.WriteLine($"{kind} {seed}, level {level}: {tries} tries, {_minutes:0} min");
                }
            }
            catch (Exception failure) when (failure is TimeoutException or InvalidOperationException)
            {
                log.WriteLine($"ended in level {level}: {failure.Message}");
                Console.Error.WriteLine($"{kind} {seed} ended in level {level}: {failure.Message}");
            }
            finally
            {
                log.WriteLine($"videoCoins {_videoCoins} waits {_waits} waited {_waited:0} min");
                foreach (var (minute, what) in _news) log.WriteLine($"new\t{minute:0.0}\t{what}");
                Directory.Delete(folder, recursive: true);
            }
        }

        static string Name(Item item) => (item.Color == EnumColorMarkType.NONE ? "" : $"{item.Color} ") + (item.Equipment?.name.Split('/')[^1] ?? "?");

        static IEnumerable<string> Weapons() => Owned.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item)).Where(static item => item.Weapon != null).Select(Name).Distinct();

        void NeedEnergy(int cost)
        {
            _leastEnergy = Math.Min(_leastEnergy, (int)EnergyHelper.GetCurrentEnergy());
            while (EnergyHelper.GetCurrentEnergy() < cost)
            {
                _waits++;
                _waited += EnergyHelper.GetEnergyRegenInterval() / 60;
                _minutes += EnergyHelper.GetEnergyRegenInterval() / 60;
                G.Character.EnergyRegeneration.AddEnergy(1);
            }
        }

        (bool, float) Round(uint place, ConfLevel conf, bool mortal)
        {
            bool isKnown = Save.Progress.GetLevel(place, conf.id)?.GetStars() > 0;
            GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, (long)place), quill.Val.NewInt(G.VM, (long)conf.id));
            for (float left = 40; !(GameDriver.Sees("PlayerWindow") && !GameDriver.Sees("LoadLevelWindow")); left -= GameDriver.Frame)
            {
                if (left < 0) throw new TimeoutException("no level begins");
                if (GameDriver.Sees("BossDescriptionWindow") && GameDriver.Find("BossDescriptionWindow", "Card/Close") is { Object.ActiveInScene: true } close && close.GetComponentInChildren<Button>() is { CanBePressed: true })
                    _driver.Touch(close);
                _driver.Step();
            }
            var person = new HumanBot(_driver, _random.Next()) { Switches = true };
            float seconds = 0;
            bool revived = false;
            for (; !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); seconds += GameDriver.Frame)
            {
                if (seconds > 420) throw new TimeoutException($"level {conf.level_id} has no end");
                if (GameDriver.Sees("ReviveWindow"))
                {
                    if (kind == "videos" && !revived)
                    {
                        revived = true;
                        _driver.Press("ReviveWindow", "Video/Button");
                        _driver.Wait(6);
                        person = new HumanBot(_driver, _random.Next()) { Switches = true };
                    }
                    else if (GameDriver.Find("ReviveWindow", "No") is { Object.ActiveInScene: true } no && no.GetComponentInChildren<Button>() is { CanBePressed: true })
                        _driver.Touch(no);
                    _driver.Step();
                    continue;
                }
                if (GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive)
                {
                    person.Fight();
                    if ((int)(seconds * 60) % 30 == 0)
                        foreach (var enemy in GameDriver.Enemies)
                            if (enemy.Has<ecs.Unit>())
                                New($"enemy {enemy.Get<ecs.Unit>().proto!.strid[7..]}");
                    if ((int)(seconds * 60) % 300 == 0 && !_driver.IsDown && kind != "never" && GameDriver.State(GameDriver.Unit) == "cover" && GameDriver.Unit.Get<ecs.Health>().Normalize < 0.7f
                        && Scenes.FindAll<BoosterView>().LastOrDefault(static view => view.Object.ActiveInScene) is { } ability)
                        _driver.Touch(ability.Transform);
                    if (!mortal && GameDriver.Unit.IsAlive && GameDriver.Unit.Get<ecs.Health>() is { IsAlive: true } health && health.Current < health.Max * 0.35f)
                        GameDriver.Unit.Get<ecs.Health>().Current = health.Max * 0.45f;
                }
                else if (_driver.IsDown)
                    _driver.Hide();
                _driver.Step();
            }
            if (_driver.IsDown) _driver.Hide();
            return (GameDriver.Sees("WinWindow"), seconds);
        }

        float PlayOperation(string card, int place)
        {
            _driver.Press("MainWindow", "Menu/Operations");
            _driver.Press("MainWindow", $"Pages/Content/Operations/List/Cards/{card}/PlayOperationButton_{place}");
            _driver.Until("the operation", 15, static () => GameDriver.Sees("OperationWindow") && !GameDriver.Sees("LoadLevelWindow"));
            var person = new HumanBot(_driver, seed, isCurious: false);
            float seconds = 0;
            for (; GameDriver.Sees("OperationWindow") && seconds < 400 && !GameDriver.Text("OperationWindow", "Goal/Header").EndsWith(" 7", StringComparison.Ordinal); seconds += GameDriver.Frame)
            {
                person.Fight();
                _driver.Step();
                if (!GameDriver.Unit.IsAlive) continue;
                foreach (var hurt in new[] { GameDriver.Unit, GameDriver.Unit.Get<ecs.CurrentCover>().Entity })
                    if (hurt.IsAlive && hurt.Has<ecs.Health>() && hurt.Get<ecs.Health>() is { IsAlive: true } health && health.Current < health.Max * 0.35f)
                        hurt.Get<ecs.Health>().Current = health.Max * 0.45f;
            }
            if (_driver.IsDown) _driver.Hide();
            _driver.Press("LevelPauseWindow", "Pause");
            _driver.Press("LevelPauseWindow", "Panel/Card/Map");
            _driver.Until("the pay", 20, static () => GameDriver.Sees("RewardOpenWindow"));
            GoHome();
            return seconds + 20;
        }

        void GoHome()
        {
            float quiet = 0;
            for (float left = 90; quiet < 2; left -= 0.1f)
            {
                if (left <= 0)
                    throw new TimeoutException($"The way to the menu ends at {string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name))}");
                _driver.Wait(0.1f);
                UI.GetWindow<RewardOpenWindow>()?.Close();
                bool isHome = GameDriver.Sees("MainWindow") && !Ways.Any(static way => GameDriver.Sees(way.Window));
                quiet = isHome ? quiet + 0.1f : 0;
                foreach (var (window, path) in Ways)
                    if (GameDriver.Sees(window) && UI.GetVisibleStack().Single(seen => seen.Name == window).Transform.Find(path) is { Object.ActiveInScene: true } button
                        && button.GetComponentInChildren<Button>() is { CanBePressed: true })
                    {
                        _driver.Touch(button);
                        break;
                    }
            }
        }

        static void Collect()
        {
            for (int tier = 1; tier <= G.Season.Level; tier++)
            {
                G.Season.Collect(tier, isFree: true);
                G.Season.Collect(tier, isFree: false);
            }
            foreach (var location in WorldNavigator.Locations)
                while (G.Quests.GetQuest(location.quest_id) is { IsFinished: false } quest && quest.GetActiveStage().IsCompleted)
                {
                    LootHelper.AddItemToCharacter(quest.GetActiveStage().GetReward());
                    quest.FinishActiveStage();
                }
        }

        bool Pay(long coins, long tokens)
        {
            if (Coins < coins || Tokens < tokens) return false;
            if (coins > 0) Owned.ConsumeItem((uint)EnumStock.MONEY, (uint)coins);
            if (tokens > 0) Owned.ConsumeItem((uint)EnumStock.UPGRADE_TOKEN, (uint)tokens);
            (_spentCoins, _spentTokens) = (_spentCoins + coins, _spentTokens + tokens);
            return true;
        }

        static IEnumerable<EquipmentSlot> Worn => G.Character.Equipment.Slots.Where(static slot => slot.Occupied && slot.Item.Equipment is ProtoWeapon or ProtoOutfitEquipment);

        static bool Owns(uint proto) => Owned.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item)).Any(item => item.ProtoId == proto);

        static float Worth(Item item) => item.Weapon != null ? StatsHelper.GetPlayerWeaponDps(item) : item.OutfitEquipment?.level_stats.AtLevel(item.GetEffectiveLevel())?.hp ?? 0;

        static void PutOnTheBest()
        {
            foreach (var slot in G.Character.Equipment.Slots.ToList())
            {
                var better = Owned.GetAllItems().Where(item => item.Equipment is { } proto && item.Weapon?.shoot_type != EnumWeaponShootType.RELEASE_TO_SHOT
                    && proto.equipment_slot.Contains(slot.Conf.name)).OrderByDescending(Worth).FirstOrDefault();
                if (better.IsValid() && (!slot.Occupied || Worth(better) > Worth(slot.Item)))
                    G.Character.Equipment.EquipFromInventory(better, slot, Owned);
            }
        }

        string Spend(int level)
        {
            var bought = new List<string>();
            if (kind == "never") return "";
            var offers = G.Configs.Get<ConfMarket>("@market/main").sections.Where(static section => section.Available()).SelectMany(static section => section.items)
                .OfType<ConfMarketSectionOfferItem>().Select(static item => G.Configs.Get<ConfMarketOffer>(item.offer)).Where(static offer => offer.price.amount > 0).ToList();
            if (kind == "careless")
            {
                if (level % 2 == 1) return "";
                var list = offers.Where(offer => !Owns(offer.offer.proto_id)).OrderBy(_ => _random.Next()).ToList();
                foreach (var offer in list)
                    if (Pay(offer.price.amount, 0))
                    {
                        Owned.AddItem(LootSpawn.Create(offer.offer.proto_id, 1));
                        bought.Add(G.Configs.Get<ProtoEquipment>(offer.offer.proto_id).name.Split('/')[^1]);
                        break;
                    }
                PutOnTheBest();
                for (int tries = 0; tries < 12; tries++)
                {
                    var any = Worn.OrderBy(_ => _random.Next()).First();
                    if (any.Item.IsMaxCraftLevel() || any.Item.GetCurrentCraftPrice() is not { Money: > 0 } price || !Pay(price.Money, price.Resource)) continue;
                    var item = any.Item;
                    item.SetCraftLevel(item.CraftLevel + 1);
                    any.Item = item;
                    bought.Add($"+{Name(item)}");
                }
                return string.Join(',', bought);
            }
            PutOnTheBest();
            // A weapon that is better in its slot, as the market shows it, before its improvements.
            var weapons = offers.Where(static offer => G.Configs.Get<ConfBase>(offer.offer.proto_id) is ProtoWeapon).ToList();
            bool IsWanted(ConfMarketOffer offer)
            {
                if (Owns(offer.offer.proto_id)) return false;
                var item = LootSpawn.Create(offer.offer.proto_id, 1);
                var slot = G.Character.Equipment.FindSlot(item.Equipment!.equipment_slot[0])!;
                return Worth(item) > Worth(slot.Item) * 0.8f;
            }
            foreach (var offer in weapons.Where(IsWanted).ToList())
                if (Pay(offer.price.amount, 0))
                {
                    Owned.AddItem(LootSpawn.Create(offer.offer.proto_id, 1));
                    bought.Add(G.Configs.Get<ProtoEquipment>(offer.offer.proto_id).name.Split('/')[^1]);
                }
            PutOnTheBest();
            long next = weapons.Where(IsWanted).Select(static offer => (long)offer.price.amount).DefaultIfEmpty(0).Min();
            while (true)
            {
                var slot = Worn.Where(static slot => !slot.Item.IsMaxCraftLevel() && slot.Item.GetCurrentCraftPrice().Money > 0 && slot.Item.GetCurrentCraftPrice().Resource <= Tokens)
                    .MinBy(static slot => slot.Item.GetCurrentCraftPrice().Money * (slot.Item.Weapon != null ? 0.7f : 1));
                if (slot == null) break;
                var (money, tokens) = slot.Item.GetCurrentCraftPrice();
                if (money > Coins - next * 0.55f || !Pay(money, tokens)) break;
                var item = slot.Item;
                item.SetCraftLevel(item.CraftLevel + 1);
                slot.Item = item;
                bought.Add($"+{Name(item)}");
            }
            // What is left goes into the kind of the best weapon.
            var best = Worn.Where(static slot => slot.Item.Weapon != null).MaxBy(static slot => Worth(slot.Item))!.Item.Weapon!;
            foreach (string name in new[] { "pistol", "shotgun", "submachine_gun", "rifle", "sniper_rifle", "crossbow" })
            {
                var table = G.Configs.Get<ConfItemStats>("@upgrades/" + name);
                if (table.type != best.type) continue;
                while (true)
                {
                    uint now = Save.Upgrades.GetLevel(table.id);
                    var row = table.levels.Find(row => row.level == now + 1);
                    if (row == null || row.price[0].amount > Coins - next * 0.55f - 150 || !Pay(row.price[0].amount, 0)) break;
                    Save.Upgrades.SetLevel(table.id, now + 1);
                    bought.Add($"*{name}");
                }
            }
            return string.Join(',', bought);
        }
    }

    public static void Copy(string from, string to)
    {
        if (Directory.Exists(to)) Directory.Delete(to, true);
        foreach (string file in Directory.GetFiles(from, "*", SearchOption.AllDirectories).Where(static file => Path.GetFileName(file) != "running"))
        {
            string target = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(target)!);
            File.Copy(file, target, true);
        }
    }
}
