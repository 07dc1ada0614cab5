/*
 * Plays many fights with settings drawn from a seed, and looks for those that do not finish. Run
 * creates a Fight per seed and calls Play for a level, or PlayOperation if no levels were given;
 * both step the game frame by frame, let a HumanBot fight and call Disturb to upset it. A fight
 * that exceeds a time limit throws a TimeoutException with the text of Describe, which Run turns
 * into null, as distinct from true for won and false for lost. Only null makes the exit code 1.
 */
using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Finds fights that never end. Plays with random weapons, frame rates, window sizes and interruptions.</summary>
static class Endless
{
    /// <summary>Seconds after which a fight counts as endless.</summary>
    const float Longest = 900;

    /// <summary>A fight counts as endless if no enemy is hurt for this many seconds.</summary>
    const float LongestPeace = 120;

    /// <summary>A fight is reported if no enemy is visible for this many seconds.</summary>
    const float LongestIdle = 10;

    /// <summary>
    /// Frames per second. A fight uses the inverse as its Pace, the seconds that one step lasts,
    /// and the chances in Disturb are scaled by it.
    /// </summary>
    static readonly int[] Rates = [12, 24, 60, 144];
    static readonly float[] Strengths = [0.5f, 1, 2];
    static readonly string[] Weapons = LevelList.Weapons;

    /// <summary>Window sizes. The most common size is listed twice, to be chosen more often.</summary>
    static readonly Vector2[] Shapes = [new(658, 1170), new(658, 1170), new(360, 640), new(900, 900), new(1024, 768), new(1920, 1080), new(3440, 1440)];

    static readonly string[] Operations = ["DeadCalm", "LongWatch", "HoldTheMast"];

    /// <summary>Seconds after which a wave of an operation counts as endless.</summary>
    const float LongestWave = 150;

    /// <param name="levels">Empty to play operations instead.</param>
    /// <param name="first">The seed of the first fight.</param>
    public static int Run(int[] levels, int fights, int first)
    {
        bool?[] wins = Games.Play<bool?>(fights, (folder, seed) =>
        {
            // The same seed draws the same settings only while the order of the draws stays as it
            // is: strength, weapon, rate, window, and then those made during the fight. Levels are
            // taken in turn instead: with three levels, seed 7 plays levels[1].
            var random = new Random(seed);
            int level = levels.Length == 0 ? 0 : levels[seed % levels.Length];
            var fight = new Fight(level, seed, OneOf(Strengths), OneOf(Weapons), OneOf(Rates), OneOf(Shapes));
            try
            {
                return levels.Length == 0 ? fight.PlayOperation(folder, random, Operations[seed % Operations.Length]) : fight.Play(folder, random);
            }
            catch (Exception failure) when (failure is TimeoutException or InvalidOperationException)
            {
                // Printing the record lists its settings, seed included, so the fight can be set
                // up again.
                Console.WriteLine($"{fight}\n    {failure.Message}");
                return null;
            }

            T OneOf<T>(T[] choices) => random.GetItems(choices, 1)[0];
        }, first);
        int endless = wins.Count(static won => won == null);
        Console.WriteLine($"{fights} fights, {wins.Count(static won => won == true)} won, {endless} did not end");
        return endless == 0 ? 0 : 1;
    }

    /// <summary>
    /// In an operation, Level is 0, and Strength and Weapon change nothing, since only Arm applies
    /// them.
    /// </summary>
    sealed record Fight(int Level, int Seed, float Strength, string Weapon, int Rate, Vector2 Window)
    {
        /// <summary>Plays the level, and returns whether it was won. Throws an exception if the fight does not end.</summary>
        public bool Play(string folder, Random random)
        {
            using var driver = new GameDriver(folder, Seed) { Prepare = Arm };
            driver.Begin(Level);
            (driver.Pace, Host.Current.ScreenSize) = (1f / Rate, Window);
            var person = new HumanBot(driver, Seed);
            uint beaten = 0;
            GameEventsService.OnEventSent += (type, amount, _) => beaten += type == EnumGoalsType.KILL_ENEMY ? amount : 0;
            float idle = 0, peace = 0, health = 0;
            for (float seconds = 0; !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); seconds += driver.Pace)
            {
                // Compares the health of all enemies together with that of the previous frame: a
                // fall from 300 to 280 resets peace, while an unchanged sum lets it grow. New
                // enemies raise the sum and so do not count as a hit.
                float left = GameDriver.Enemies.Sum(static enemy => enemy.Get<ecs.Health>().Current);
                (peace, health) = (left < health ? 0 : peace + driver.Pace, left);
                if (seconds > Longest || peace > LongestPeace)
                    throw new TimeoutException(Describe());
                if (GameDriver.Sees("ReviveWindow"))
                {
                    // A chance of Pace / 2 per frame means an answer after two seconds on average
                    // at any frame rate; at 60 frames per second it is 1/120. Three of four
                    // answers accept.
                    if (random.NextSingle() < driver.Pace / 2)
                        GameEventsService.MakeEvent(random.Next(4) > 0 ? "Revive_Accept" : "Revive_Cancel");
                }
                else if (GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive)
                {
                    person.Fight();
                    // Idle time grows only while enemies are left, the bot sees none of them and
                    // the player is in cover or firing. In other states, an empty view is not held
                    // against the fight.
                    bool isBusy = person.SeesAnybody || GameDriver.Enemies.Count == 0 || GameDriver.State(GameDriver.Unit) is not ("cover" or "fire");
                    float before = idle;
                    idle = isBusy ? 0 : idle + driver.Pace;
                    // Comparing the value before and after the frame reports a stretch of idleness
                    // once, when it crosses the limit. The fight goes on.
                    if (before <= LongestIdle && idle > LongestIdle)
                        Console.WriteLine($"{this}, second {seconds:0}: no visible enemy for {LongestIdle} s; {Describe()}");
                    Disturb(driver, random);
                }
                driver.Step();
            }
            if (GameDriver.Sees("WinWindow") && WorldNavigator.Levels[Level - 1].star_1_value is var wanted && beaten < wanted)
                Console.WriteLine($"{this}: won, although only {beaten} of {wanted} enemies fell");
            return GameDriver.Sees("WinWindow");
        }

        /// <summary>Plays an operation for a random time, or until the player falls. Returns whether he has beaten enough waves to win.</summary>
        public bool PlayOperation(string folder, Random random, string card)
        {
            using var driver = new GameDriver(folder, Seed) { Prepare = GiveAbilities };
            driver.BeginOperation(card);
            (driver.Pace, Host.Current.ScreenSize) = (1f / Rate, Window);
            var person = new HumanBot(driver, Seed);
            string wave = "";
            // The player leaves after 100 to 499 seconds. Despite its name, waves holds the
            // seconds since the header last changed, not a number of waves.
            float stays = 100 + random.Next(400), waves = 0;
            bool isWon = false;
            for (float seconds = 0; GameDriver.Sees("OperationWindow"); seconds += driver.Pace, waves += driver.Pace)
            {
                if (GameDriver.Text("OperationWindow", "Goal/Header") is var now && now != wave)
                    (wave, waves) = (now, 0);
                isWon |= wave.Length > 0 && !wave.Contains('/');         // the header is "Wave 2 / 6" until the operation is won, and then "Wave 7"
                if (waves > LongestWave)
                    throw new TimeoutException($"{card}, {wave}: {Describe()}");
                if (seconds > stays && GameDriver.Sees("PlayerWindow"))
                {
                    driver.Hide();
                    driver.Press("LevelPauseWindow", "Pause");
                    driver.Press("LevelPauseWindow", "Panel/Card/Map");
                    // Leaving has to be confirmed only while the operation is not yet won.
                    if (!isWon)
                        driver.Press("SimpleConfirmationWindow", "Card/Answers/Yes");
                    break;
                }
                // The first IsAlive asks whether the entity exists, and must come before Get; the
                // second asks the health of the player.
                if (GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive && GameDriver.Unit.Get<ecs.Health>().IsAlive)
                {
                    person.Fight();
                    Disturb(driver, random);
                }
                driver.Step();
            }
            if (!isWon)
            {
                driver.Until("the end of the operation", 20, static () => GameDriver.Sees("LoseWindow") || GameDriver.Sees("MainWindow"));
                if (GameDriver.Sees("LoseWindow"))
                {
                    driver.Hide();
                    driver.Press("LoseWindow", "Ways/Map");
                }
            }
            driver.Until(isWon ? "the reward" : "the menu", 20, () => GameDriver.Sees(isWon ? "RewardOpenWindow" : "MainWindow"));
            Journey.GoHome(driver);
            return isWon;
        }

        /// <summary>
        /// Draws each disturbance separately, so several can hit the same frame. Dividing Pace by n
        /// gives one event in about n seconds at any frame rate: a pause in 25, a strike in 150, a
        /// new window size in 100, taps in 3.
        /// </summary>
        static void Disturb(GameDriver driver, Random random)
        {
            if (random.NextSingle() < driver.Pace / 25)
                Pause(driver, random.NextSingle() * 3);
            if (random.NextSingle() < driver.Pace / 150)
                Fall();
            if (random.NextSingle() < driver.Pace / 100)
                Host.Current.ScreenSize = random.GetItems(Shapes, 1)[0];
            if (random.NextSingle() < driver.Pace / 3)
                Meddle(driver, random);
        }

        /// <summary>
        /// Multiplies the weapon's damage by Strength and divides damage_mult of the level by it:
        /// with Strength 2, damage of 10 to 14 becomes 20 to 28, and a damage_mult of 1 becomes
        /// 0.5. It changes the loaded records in place, so running it twice on the same records
        /// would apply the factor twice.
        /// </summary>
        void Arm()
        {
            foreach (var row in G.Configs.Get<ProtoWeapon>($"@weapons/{Weapon}/tier_1").level_stats)
                (row.damage_min, row.damage_max) = (row.damage_min * Strength, row.damage_max * Strength);
            Belongings.GiveOnly(Weapon);
            GiveAbilities();
            G.Configs.Get<ConfLevelDifficulty>($"@difficulty/level_{Level}").damage_mult /= Strength;
        }

        /// <summary>Gives the player clothes with all abilities, and some boosters.</summary>
        static void GiveAbilities()
        {
            foreach (string piece in (ReadOnlySpan<string>)["vest", "belt", "gloves", "charm"])
                if (G.Configs.Get<ProtoEquipment>($"@outfits/{piece}/tier_1") is var conf && G.Character.Equipment.FindSlot(conf.equipment_slot[0]) is { Occupied: false })
                    G.Character.Equipment.EquipOnFreeSlot(conf);
            foreach (string booster in (ReadOnlySpan<string>)["double", "plate"])
                G.Character.Inventory.AddItem(new Item(G.Configs.Get<ConfBooster>($"@boosters/{booster}").id, 5));
        }

        /// <summary>Taps random buttons of abilities and boosters, up to three in one frame.</summary>
        static void Meddle(GameDriver driver, Random random)
        {
            if (GameDriver.Unit.Has<ecs.Stamina>() && random.Next(2) == 0)
                GameDriver.Unit.Get<ecs.Stamina>().current = GameDriver.Unit.Get<ecs.Stamina>().max;
            driver.Hide();
            for (int touches = random.Next(1, 4); touches > 0; touches--)
            {
                // Looked up again for each touch, since the one before may have changed which
                // buttons are active.
                var buttons = Scenes.FindAll<BoosterView>().FindAll(static view => view.Object.ActiveInScene);
                if (buttons.Count == 0)
                    return;
                var pixel = GameDriver.PixelOf(buttons[random.Next(buttons.Count)].Transform);
                Pointer.Current.Press(pixel);
                Pointer.Current.Release(pixel);
            }
        }

        /// <summary>
        /// Does nothing unless both windows are open. Wait lets time pass while the panel is open,
        /// and that time is not added to the clocks of Play and PlayOperation.
        /// </summary>
        static void Pause(GameDriver driver, float seconds)
        {
            if (!GameDriver.Sees("LevelPauseWindow") || !GameDriver.Sees("PointAimWindow"))
                return;
            var panel = GameDriver.Find("LevelPauseWindow", "Panel").GetComponent<LevelPausePanel>()!;
            panel.Open();
            driver.Wait(seconds);
            panel.Close();
        }

        static void Fall()
        {
            // Needs an enemy to strike the player, and spares a player who is dead already or
            // immortal.
            if (GameDriver.Unit.Get<ecs.Health>() is { IsAlive: true, IsImmortal: false } && GameDriver.Enemies is [var enemy, ..])
                GameDriver.Strike(GameDriver.Unit, by: enemy);
        }

        static string Describe()
        {
            var unit = GameDriver.Unit;
            var weapon = unit.IsAlive ? unit.Get<ecs.ActiveWeapon>().Entity : default;
            string state = unit.IsAlive ? GameDriver.State(unit) : "gone";
            string bullets = weapon.IsAlive ? $", {weapon.Get<ecs.WeaponClip>().Current} bullets" : "";
            string windows = string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name));
            string enemies = string.Join("; ", GameDriver.Enemies.Select(DescribeEnemy));
            return $"player: {state}, {unit.Get<ecs.Health>().Current:0} health{bullets}; windows: {windows}; enemies: {enemies}";
        }

        static string DescribeEnemy(Entity enemy) =>
            $"{enemy.Get<ecs.Unit>().proto!.strid} {GameDriver.State(enemy)} at {enemy.Get<ecs.TRS>().pos:0.0}, {enemy.Get<ecs.Health>().Current:0} health";
    }
}
