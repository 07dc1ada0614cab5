/*
 * Lets a bot play the campaign level by level, in several runs, and prints the average state of
 * the player after each level beside the plan. Play steers one run through menus, fights,
 * operations and purchases and adds a Row per finished level; Fight moves the bot frame by frame.
 * Meanwhile, the hook in NativeTable and Count fill static dictionaries that the runs share, from
 * which Run lists at the end what the game used.
 */
using System.Collections.Concurrent;
using System.Reflection;
using Korvel.Autogen;
using Korvel.Config;
using Korvel.Engine;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Plays the whole campaign, compares the player's progress with the plan, and lists the native functions that scripts called.</summary>
static class Campaign
{
    /// <summary>The plan: what a player should have earned after these levels.</summary>
    static readonly (int Level, int Coins, int Tokens, int Profile, int Tier, int Chests)[] Wanted =
    [
        (1, 104, 2, 1, 0, 0), (3, 680, 8, 2, 1, 1), (6, 1686, 22, 3, 2, 3), (9, 2784, 40, 5, 4, 4), (12, 4060, 53, 6, 5, 5), (15, 5208, 70, 7, 7, 6),
        (18, 7060, 91, 8, 8, 6), (20, 7746, 103, 8, 9, 7), (23, 9886, 120, 9, 10, 8), (25, 10876, 132, 10, 11, 8), (27, 12244, 146, 10, 12, 9),
    ];

    static readonly ConcurrentDictionary<string, int> Called = new();
    /// <summary>
    /// Serve as sets: only the keys matter, and the byte is 0 throughout. TryAdd ignores a name
    /// that is already there, so Count can be repeated freely.
    /// </summary>
    static readonly ConcurrentDictionary<string, byte> Components = new(), Records = new();

    sealed record Row(int Level, float Seconds, long Coins, long Tokens, int Profile, int Tier, int Chests, int Damage, int Health, int Stars, string New, string Lessons);

    public static int Run(int runs)
    {
        // Set before the games begin, so that native calls during their start are counted too.
        NativeTable.Called = static name => Called.AddOrUpdate(name, 1, static (_, count) => count + 1);
        var all = Games.Play(runs, Play);
        Console.WriteLine("level seconds   coins (planned)   parts (planned)   profile  tier  chests   damage  health  stars   new weapons");
        // A run that breaks off has fewer rows, so an average covers only the runs that finished
        // that level: if one run has 27 rows and another 12, level 13 shows the first alone.
        for (int level = 1; level <= all.Max(static rows => rows.Count); level++)
        {
            var rows = all.Where(rows => rows.Count >= level).Select(rows => rows[level - 1]).ToList();
            // A level missing from the plan yields a tuple of zeros, which Beside prints as
            // nothing. A planned 0, such as the tier of level 1, stays blank as well.
            var wanted = Wanted.FirstOrDefault(row => row.Level == level);
            string Beside(long wish) => wish == 0 ? "" : $"({wish})";
            Console.WriteLine($"{level,5}{rows.Average(static row => row.Seconds),8:0}{rows.Average(static row => row.Coins),8:0} {Beside(wanted.Coins),-10}"
                + $"{rows.Average(static row => row.Tokens),6:0} {Beside(wanted.Tokens),-8}{rows.Average(static row => row.Profile),8:0.0} {Beside(wanted.Profile),-4}"
                + $"{rows.Average(static row => row.Tier),4:0.0} {Beside(wanted.Tier),-4}{rows.Average(static row => row.Chests),4:0.0} {Beside(wanted.Chests),-4}"
                + $"{rows.Average(static row => row.Damage),6:0}{rows.Average(static row => row.Health),8:0}{rows.Average(static row => row.Stars),7:0.0}   {string.Join(", ", rows.Select(static row => row.New).Where(static name => name != "").Distinct())}"
                + $"   lessons: {string.Join(", ", rows.SelectMany(static row => row.Lessons.Split(' ', StringSplitOptions.RemoveEmptyEntries)).Distinct())}");
        }
        Console.WriteLine($"\nThe game used {Components.Count} kinds of components and {Records.Count} records. Scripts called {Called.Count} native functions:");
        Console.WriteLine(string.Join(' ', Called.Keys.Order(StringComparer.Ordinal)));
        return 0;
    }

    /// <summary>
    /// Returns the rows of the levels finished so far even if a timeout or an invalid operation
    /// ends the run early.
    /// </summary>
    static List<Row> Play(string folder, int seed)
    {
        var rows = new List<Row>();
        try
        {
            using var driver = Journey.Begin(folder, seed);
            var purse = new Purse();
            // Skips the six characters of "Teach/" and reads up to the first space, so each of
            // these lines needs one: without it, IndexOf gives -1 and the range throws.
            var untold = Resources.Content.ReadText("texts/en.txt").Split('\n').Where(static line => line.StartsWith("Teach/", StringComparison.Ordinal))
                .Select(static line => line[6..line.IndexOf(' ')]).Append("FirstFight").ToList();
            int levels = WorldNavigator.Levels.Count;
            for (int level = 1; level <= levels; level++)
            {
                driver.Press("MainWindow", "Menu/Campaign");
                driver.Press("MainWindow", "Pages/Content/Level/Card/Play", 20);
                if (WorldNavigator.Levels[level - 1].is_boss)
                    driver.Press("BossDescriptionWindow", "Card/Close", 20);
                driver.Until("the level", 20, GameDriver.IsInLevel);
                float seconds = Fight(driver, seed, static () => GameDriver.Sees("PlayerWindow"));
                driver.Until($"the end of level {level}", 20, static () => GameDriver.Sees("WinWindow") || GameDriver.Sees("LoseWindow"));
                while (GameDriver.Sees("LoseWindow"))       // the player is healed during the fight, but he still loses if a hostage is killed
                {
                    G.Character.Inventory.AddItem(LootSpawn.Create((uint)EnumStock.ENERGY, 5));
                    driver.Press("LoseWindow", "Restart", 20);
                    if (WorldNavigator.Levels[level - 1].is_boss)
                        driver.Press("BossDescriptionWindow", "Card/Close", 20);
                    driver.Until("the level again", 20, GameDriver.IsInLevel);
                    // The retry gets another seed, so that the bot does not start with the same
                    // one as in the lost fight: seed 3 after 95.4 seconds gives 98. The times of
                    // all attempts add up.
                    seconds += Fight(driver, seed + (int)seconds, static () => GameDriver.Sees("PlayerWindow"));
                    driver.Until($"the end of level {level}", 20, static () => GameDriver.Sees("WinWindow") || GameDriver.Sees("LoseWindow"));
                }
                Journey.GoHome(driver);
                if (level == 5)
                    Journey.BeginSeason();
                Journey.PlayOperation(driver, level, isOn => Fight(driver, seed, isOn));
                // Spending comes before the row is recorded, so damage and health below include
                // what was just bought.
                purse.Spend(level);
                Journey.GoHome(driver);
                // Locations without this level give null and count as 0, so the sum is the stars
                // of this level alone.
                int stars = Save.Progress.Locations.Sum(location => location.GetLevel(WorldNavigator.Levels[level - 1].id)?.GetStars() ?? 0);
                string lessons = string.Join(' ', untold.Where(Save.Tutorial.IsCompleted));
                rows.Add(new(level, seconds, purse.EarnedCoins, purse.EarnedTokens, (int)G.Character.GetUIProfileLevel(), G.Season.Level, (int)Save.Chests.SagaChestIndex,
                    Purse.BestDamage, G.Character.GetTotalHealth(), stars, purse.NewWeapons(), lessons));
                untold.RemoveAll(Save.Tutorial.IsCompleted);
                Count();
                Console.Error.WriteLine($"run {seed}, level {level}: {seconds:0} s, {purse.EarnedCoins} coins");
            }
        }
        catch (Exception failure) when (failure is TimeoutException or InvalidOperationException)
        {
            Console.WriteLine($"run {seed} ended in level {rows.Count + 1}: {failure.Message}");
        }
        return rows;
    }

    /// <summary>
    /// Returns game seconds, counted in frames. Giving up after 400 seconds raises no error here;
    /// the caller's wait for the next window has to notice it.
    /// </summary>
    static float Fight(GameDriver driver, int seed, Func<bool> isOn)
    {
        var person = new HumanBot(driver, seed, isCurious: true);
        float seconds = 0;
        for (; isOn() && seconds < 400; seconds += GameDriver.Frame)
        {
            person.Fight();
            driver.Step();
            Journey.Mend();
            // Holds about once in five seconds, beginning with the first frame: at second 5, 300 %
            // 300 is 0.
            if ((int)(seconds * 60) % 300 == 0 && GameDriver.Unit.IsAlive)
            {
                Count();
                Journey.UseAbility(driver);
            }
        }
        if (driver.IsDown)
            driver.Hide();
        return seconds;
    }

    /// <summary>
    /// Reads private fields by name. If _pools, data or _conf is renamed, GetField returns null and
    /// the call throws a NullReferenceException, which Play does not catch. Worlds that do not
    /// exist at the moment are skipped, so Fight also calls this during a level.
    /// </summary>
    static void Count()
    {
        const BindingFlags Inside = BindingFlags.NonPublic | BindingFlags.Instance;
        foreach (var world in (EnumWorld[])[EnumWorld.GAME, EnumWorld.LEVEL])
            if (G.ECS!.Has(world) && typeof(Korvel.Engine.Entities.EntityWorld).GetField("_pools", Inside)!.GetValue(G.ECS.Get(world).World) is Array pools)
                foreach (object? pool in pools)
                    if (pool != null)
                        Components.TryAdd(pool.GetType().GetGenericArguments()[0].Name, 0);
        if (typeof(Configs).GetField("data", Inside)!.GetValue(G.Configs) is List<ConfEntry> entries)
            foreach (var entry in entries)
                if (typeof(ConfEntry).GetField("_conf", Inside)!.GetValue(entry) is ConfBase conf)
                    Records.TryAdd(conf.strid, 0);
    }
}
