using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Fights as nobody has planned them, of which each has to end: with half and twice the strength, any weapon, 12 to 144 frames a
/// second, pauses, falls at any moment, and getting up or not. Names those that do not end, and those in which somebody is there
/// and nobody can be seen for long, or that are won with fewer defeated than the star asks for.
/// </summary>
static class Endless
{
    /// <summary>Seconds. A weak player who hides well needs five minutes.</summary>
    const float Longest = 420;

    /// <summary>Seconds without anybody to shoot at, after which a player looks for the fault in the game.</summary>
    const float LongestIdle = 10;

    static readonly int[] Rates = [12, 24, 60, 144];
    static readonly float[] Strengths = [0.5f, 1, 2];
    static readonly string[] Weapons = LevelList.Weapons;

    /// <param name="first">Seed of the first fight; the others follow.</param>
    public static int Run(int[] levels, int fights, int first)
    {
        bool?[] wins = Games.Play<bool?>(fights, (folder, seed) =>
        {
            var random = new Random(seed);
            var fight = new Fight(levels[seed % levels.Length], seed, random.GetItems(Strengths, 1)[0], random.GetItems(Weapons, 1)[0], random.GetItems(Rates, 1)[0]);
            try
            {
                return fight.Play(folder, random);
            }
            catch (Exception failure) when (failure is TimeoutException or InvalidOperationException)
            {
                Console.WriteLine($"{fight}\n    {failure.Message}");
                return null;
            }
        }, first);
        int endless = wins.Count(static won => won == null);
        Console.WriteLine($"{fights} fights, {wins.Count(static won => won == true)} won, {endless} without an end");
        return endless == 0 ? 0 : 1;
    }

    sealed record Fight(int Level, int Seed, float Strength, string Weapon, int Rate)
    {
        /// <summary>Returns whether it was won.</summary>
        public bool Play(string folder, Random random)
        {
            using var driver = new GameDriver(folder, Seed) { Prepare = Arm };
            driver.Begin(Level);
            driver.Pace = 1f / Rate;
            var person = new HumanBot(driver, Seed);
            uint beaten = 0;
            GameEventsService.OnEventSent += (type, amount, _) => beaten += type == EnumGoalsType.KILL_ENEMY ? amount : 0;
            float idle = 0;
            for (float seconds = 0; !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); seconds += driver.Pace)
            {
                if (seconds > Longest)
                    throw new TimeoutException(Describe());
                if (GameDriver.Sees("ReviveWindow"))
                {
                    if (random.NextSingle() < driver.Pace / 2)
                        GameEventsService.MakeEvent(random.Next(4) > 0 ? "Revive_Accept" : "Revive_Cancel");
                }
                else if (GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive)
                {
                    person.Fight();
                    bool isBusy = person.SeesAnybody || GameDriver.Enemies.Count == 0 || GameDriver.State(GameDriver.Unit) is not ("cover" or "fire");
                    float before = idle;
                    idle = isBusy ? 0 : idle + driver.Pace;
                    if (before <= LongestIdle && idle > LongestIdle)
                        Console.WriteLine($"{this}, second {seconds:0}: nobody to be seen for {LongestIdle} s; {Describe()}");
                    if (random.NextSingle() < driver.Pace / 25)
                        Pause(driver, random.NextSingle() * 3);
                    if (random.NextSingle() < driver.Pace / 150)
                        Fall();
                }
                driver.Step();
            }
            if (GameDriver.Sees("WinWindow") && WorldNavigator.Levels[Level - 1].star_1_value is var wanted && beaten < wanted)
                Console.WriteLine($"{this}: won with {beaten} of {wanted} defeated");
            return GameDriver.Sees("WinWindow");
        }

        void Arm()
        {
            foreach (var row in G.Configs.Get<ProtoWeapon>($"@weapons/{Weapon}/tier_1").level_stats)
                (row.damage_min, row.damage_max) = (row.damage_min * Strength, row.damage_max * Strength);
            Belongings.GiveOnly(Weapon);
            G.Configs.Get<ConfLevelDifficulty>($"@difficulty/level_{Level}").damage_mult /= Strength;
        }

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
            if (GameDriver.Unit.Get<ecs.Health>() is { IsAlive: true, IsImmortal: false } && GameDriver.Enemies is [var enemy, ..])
                GameDriver.Strike(GameDriver.Unit, by: enemy);
        }

        static string Describe()
        {
            var weapon = GameDriver.Unit.IsAlive ? GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity : default;
            return $"player: {(GameDriver.Unit.IsAlive ? GameDriver.State(GameDriver.Unit) : "gone")}, {GameDriver.Unit.Get<ecs.Health>().Current:0} health"
                + $"{(weapon.IsAlive ? $", {weapon.Get<ecs.WeaponClip>().Current} shots" : "")}; sees {string.Join(", ", UI.GetVisibleStack().Select(static window => window.Name))}; enemies: "
                + string.Join("; ", GameDriver.Enemies.Select(static enemy => $"{enemy.Get<ecs.Unit>().proto!.strid} {GameDriver.State(enemy)} at {enemy.Get<ecs.TRS>().pos:0.0}, {enemy.Get<ecs.Health>().Current:0} health"));
        }
    }
}
