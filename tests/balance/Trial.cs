using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Fights a level with what a player of "life" really had by then:
/// trial SNAPSHOTS KINDS LEVELS RUNS [WEAPONS] [threads]. A weapon is given alone, improved as far as the best one that he wears.
/// </summary>
static class Trial
{
    static readonly float Longest = float.Parse(Environment.GetEnvironmentVariable("LONGEST") ?? "240");

    public static int Run(string[] args)
    {
        string snaps = args[1];
        string[] kinds = args[2].Split(',');
        int[] levels = [.. args[3].Split(',').SelectMany(static part => part.Split('-') is [var a, var b] ? Enumerable.Range(int.Parse(a), int.Parse(b) - int.Parse(a) + 1) : [int.Parse(part)])];
        int runs = int.Parse(args[4]);
        string[] weapons = args.Length > 5 ? args[5].Split(',') : ["-"];
        int threads = args.Length > 6 ? int.Parse(args[6]) : 6;
        var jobs = (from level in levels from weapon in weapons from run in Enumerable.Range(0, runs) where Environment.GetEnvironmentVariable("ONLY") is not { } only || int.Parse(only) == run select (level, weapon, run)).ToList();
        var results = new Dictionary<(int, string), List<(bool Won, float Seconds, float Health, int Stars)>>();
        Parallel.ForEach(System.Collections.Concurrent.Partitioner.Create(jobs, System.Collections.Concurrent.EnumerablePartitionerOptions.NoBuffering), new() { MaxDegreeOfParallelism = threads }, job =>
        {
            try
            {
                var result = Play(Path.Combine(snaps, kinds[job.run % kinds.Length], job.level.ToString()), job.level, job.weapon, 100 + job.run);
                lock (results)
                {
                    if (!results.TryGetValue((job.level, job.weapon), out var list)) results[(job.level, job.weapon)] = list = [];
                    list.Add(result);
                }
            }
            catch (Exception failure) when (failure is TimeoutException or InvalidOperationException) { Console.Error.WriteLine($"{job}: {failure.Message}"); }
        });
        foreach (int level in levels)
        {
            foreach (string weapon in weapons)
                if (results.TryGetValue((level, weapon), out var list))
                {
                    var seconds = list.Select(static r => r.Seconds).Order().ToList();
                    Console.WriteLine($"{level}\t{weapon}\t{list.Count(static r => r.Won) * 100 / list.Count}\t{seconds[seconds.Count / 2]:0}\t{list.Average(static r => r.Health) * 100:0}\t{list.Count}");
                }
        }
        return 0;
    }

    /// <summary>auto SNAPSHOT: plays the best level with three stars by itself, ten times, as often as the energy of an hour allows.</summary>
    public static int Auto(string[] args)
    {
        string folder = Directory.CreateTempSubdirectory("auto").FullName;
        Life.Copy(args[1], folder);
        using var driver = new GameDriver(folder, 1);
        driver.Until("the menu", 15, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
        driver.Wait(2);
        for (int i = WorldNavigator.Levels.Count - 1; i >= 0; i--)
        {
            var conf = WorldNavigator.Levels[i];
            var place = WorldNavigator.Locations.Find(location => i <= location.finish_level_index)!;
            if (Save.Progress.GetLevel(place.id, conf.id)?.GetStars() != 3) continue;
            long coins = G.Character.Inventory.GetTotalAmount(EnumStock.MONEY), tokens = G.Character.Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN);
            Console.WriteLine($"level {i + 1}, energy {EnergyHelper.GetCurrentEnergy()}, a point each {EnergyHelper.GetEnergyRegenInterval():0} s");
            int plays = 0;
            for (float minutes = 0; minutes <= 60; minutes += EnergyHelper.GetEnergyRegenInterval() / 60)
            {
                while (EnergyHelper.GetCurrentEnergy() >= 5)
                {
                    plays++;
                    GameEventsService.MakeEvent("Level_AutoPlay", quill.Val.NewInt(G.VM, 1), quill.Val.NewInt(G.VM, (long)place.id), quill.Val.NewInt(G.VM, (long)conf.id));
                    for (int j = 0; j < 400; j++)
                    {
                        driver.Step();
                        UI.GetWindow<RewardOpenWindow>()?.Close();
                        if (GameDriver.Sees("ProfileUpWindow") && GameDriver.Find("ProfileUpWindow", "Take") is { Object.ActiveInScene: true } take && take.GetComponentInChildren<Button>() is { CanBePressed: true }) driver.Touch(take);
                    }
                }
                G.Character.EnergyRegeneration.AddEnergy(1);
            }
            Console.WriteLine($"in an hour {plays} plays: {G.Character.Inventory.GetTotalAmount(EnumStock.MONEY) - coins} coins, {G.Character.Inventory.GetTotalAmount(EnumStock.UPGRADE_TOKEN) - tokens} tokens, profile {G.Character.GetUIProfileLevel()}");
            break;
        }
        return 0;
    }

    static (bool, float, float, int) Play(string snap, int level, string weapon, int seed)
    {
        string folder = Directory.CreateTempSubdirectory("trial").FullName;
        Life.Copy(snap, folder);
        try
        {
            using var driver = new GameDriver(folder, seed);
            driver.Until("the menu", 15, static () => GameDriver.Sees("MainWindow") && !G.MainLoaderIsVisible);
            driver.Wait(1);
            var conf = WorldNavigator.Levels[level - 1];
            var place = WorldNavigator.Locations.Find(location => level - 1 <= location.finish_level_index)!;
            if (weapon != "-") Give(weapon);
            GameEventsService.MakeEvent("Level_Play", quill.Val.NewInt(G.VM, (long)place.id), quill.Val.NewInt(G.VM, (long)conf.id));
            for (float left = 40; !(GameDriver.Sees("PlayerWindow") && !GameDriver.Sees("LoadLevelWindow")); left -= GameDriver.Frame)
            {
                if (left < 0) throw new TimeoutException("no level begins: " + string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name)));
                if (GameDriver.Sees("BossDescriptionWindow") && GameDriver.Find("BossDescriptionWindow", "Card/Close") is { Object.ActiveInScene: true } close && close.GetComponentInChildren<Button>() is { CanBePressed: true })
                    driver.Touch(close);
                driver.Step();
            }
            var person = new HumanBot(driver, seed) { Switches = true };
            float seconds = 0, health = 0;
            for (; GameDriver.Sees("PlayerWindow") && seconds < Longest; seconds += GameDriver.Frame)
            {
                if (Environment.GetEnvironmentVariable("PEEK") != null && seconds > 70 && GameDriver.Enemies.Count == 1)
                {
                    driver.ComeOut();
                    driver.AimAt(GameDriver.Enemies[0].Get<ecs.TRS>().pos + System.Numerics.Vector3.UnitY);
                    if (GameDriver.Look(GameDriver.Enemies[0]) != null && (int)(seconds * 60) % 15 == 0) Console.Error.WriteLine($"{seconds:0.0} seen from outside the cover at {GameDriver.Enemies[0].Get<ecs.TRS>().pos:0.0} hp {GameDriver.Enemies[0].Get<ecs.Health>().Current:0}");
                }
                else
                person.Fight();
                driver.Step();
                if (!GameDriver.Unit.IsAlive) break;
                health = GameDriver.Unit.Get<ecs.Health>().Normalize;
                if (Environment.GetEnvironmentVariable("TRACE") != null && (int)(seconds * 60) % 120 == 0 && GameDriver.Enemies.Count <= 1)
                    Console.Error.WriteLine($"{seconds:0} player {GameDriver.State(GameDriver.Unit)} at {GameDriver.Unit.Get<ecs.TRS>().pos:0.0}; " + string.Join("; ", GameDriver.Enemies.Select(static e => $"{(e.Has<ecs.Unit>() ? e.Get<ecs.Unit>().proto!.strid : "?")} {GameDriver.State(e)} {e.Get<ecs.TRS>().pos:0.0} cover {(e.Get<ecs.CurrentCover>().Entity is { IsAlive: true } c ? c.Get<ecs.TRS>().pos.ToString("0.0") : "-")} seen {GameDriver.Look(e) != null}")));
            }
            if (seconds >= Longest && GameDriver.Unit.IsAlive)
            {
                var w = GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity;
                Console.Error.WriteLine($"level {level} seed {seed} stands still: unit {GameDriver.State(GameDriver.Unit)} weapon {w.Get<ecs.Weapon>().Proto!.name} clip {w.Get<ecs.WeaponClip>().Current}/{w.Get<ecs.WeaponClip>().Max} reloading {GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveSelf} down {driver.IsDown} sees {person.SeesAnybody} windows {string.Join(",", UI.GetVisibleStack().Select(static window => window.Name))} health {health:0.00}; enemies "
                    + string.Join("; ", GameDriver.Enemies.Select(static e => $"{(e.Has<ecs.Unit>() ? e.Get<ecs.Unit>().proto!.strid : "?")} {GameDriver.State(e)} at {e.Get<ecs.TRS>().pos:0.0} hp {e.Get<ecs.Health>().Current:0} seen {GameDriver.Look(e) != null}")));
            }
            for (float end = 0; end < 15 && !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow") && !GameDriver.Sees("ReviveWindow"); end += GameDriver.Frame)
                driver.Step();
            return (health > 0 && seconds < Longest && !GameDriver.Sees("LoseWindow") && !GameDriver.Sees("ReviveWindow"), seconds, Math.Max(0, health), 0);
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
        }
    }

    static void Give(string weapon)
    {
        var worn = G.Character.Equipment;
        var slots = worn.Slots.Where(static slot => slot.Occupied && slot.Item.Weapon != null).ToList();
        uint improved = slots.Max(static slot => slot.Item.GetEffectiveLevel());
        foreach (var slot in slots) slot.Reset();
        var item = LootSpawn.Create(G.Configs.Get<ProtoEquipment>($"@weapons/{weapon}/tier_1").id, 1);
        item.SetCraftLevel(improved);
        worn.Equip(worn.FindSlot(item.Equipment!.equipment_slot[0]), item);
    }
}
