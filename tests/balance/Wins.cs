namespace Korvel.Vosk.Tests;

/// <summary>Measures how often levels are won, and how long that takes.</summary>
static class Wins
{
    const float Longest = 300;

    readonly record struct Result(bool Won, float Seconds, float Health, float Idle, float IdleUntil, Blows Blows, List<Fault> Faults, Kills Kills);

    readonly record struct Fault(string What, int Seed, float Second);

    /// <param name="harder">1 makes the enemies about as strong as in the next level, -1 as in the level before.</param>
    public static int Run(int[] levels, int runs, float harder) => Run(levels, runs, AsPlanned(harder),
        static (level, fault) => $": tests/reel {level} seed={fault.Seed} {fault.Second:0.0}");

    /// <summary>Returns a function that begins a level with the equipment that players usually have there.</summary>
    public static Func<string, int, int, GameDriver> AsPlanned(float harder = 0) => (folder, level, seed) =>
    {
        var driver = new GameDriver(folder, seed);
        driver.Begin(level, harder);
        return driver;
    };

    /// <param name="begin">Starts a game and begins a level. Called with the game's data folder, the level and a seed.</param>
    public static int Run(int[] levels, int runs, Func<string, int, int, GameDriver> begin, bool areSlow = false) =>
        Run(levels, runs, begin, static (_, _) => "", usesAbilities: true, areSlow);

    static int Run(int[] levels, int runs, Func<string, int, int, GameDriver> begin, Func<int, Fault, string> whereToSee, bool usesAbilities = false, bool areSlow = false)
    {
        bool isFair = true;
        Console.WriteLine("level   won    planned    seconds (middle half)        health left   longest time without action         most health lost in half a second   fallen by abilities");
        foreach (int level in levels)
        {
            var results = Games.Play(runs, (folder, seed) =>
            {
                using var driver = begin(folder, level, seed);
                return Fight(driver, new(driver, seed) { Switches = true, UsesAbilities = usesAbilities, IsSlow = areSlow }, seed);
            });
            int won = results.Count(static result => result.Won) * 100 / runs;
            var (least, most) = Strengths.Wanted(level, areSlow);
            var idlest = results.MaxBy(static result => result.Idle);
            var worst = results.MaxBy(static result => result.Blows.Worst).Blows;
            Console.WriteLine($"{level,5}  {won,3} %  {least,3}-{most,3} %   {At(0.5f, static r => r.Seconds),5:0}  ({At(0.25f, static r => r.Seconds):0} to {At(0.75f, static r => r.Seconds):0})"
                + $"{At(0.5f, static r => r.Health),22:0}{idlest.Idle,20:0.0} s, until {idlest.IdleUntil:0}{worst.Worst * 100,23:0} % ({worst.By}){100 * results.Sum(static result => result.Kills.ByAbilities) / Math.Max(1, results.Sum(static result => result.Kills.All)),8} %{(won < least || won > most ? "   <-- not as planned" : "")}");
            var faults = results.SelectMany(static result => result.Faults).GroupBy(static fault => fault.What).OrderByDescending(static same => same.Count()).ToList();
            isFair &= faults.Count == 0;
            foreach (var same in faults.Take(12))
                Console.WriteLine($"       {same.Count(),3} x {same.Key}{whereToSee(level, same.First())}");

            float At(float part, Func<Result, float> value) => results.Select(value).Order().ElementAt((int)(part * (runs - 1)));
        }
        return isFair ? 0 : 1;
    }

    static Result Fight(GameDriver driver, HumanBot person, int seed)
    {
        var referee = new Referee();
        var blows = new Blows();
        var kills = new Kills();
        var faults = new List<Fault>();
        float seconds = 0, idle = 0, longestIdle = 0, idleUntil = 0, health = 0;
        for (; GameDriver.Sees("PlayerWindow") && seconds < Longest; seconds += GameDriver.Frame)
        {
            person.Fight();
            referee.Before();
            driver.Step();
            referee.After();
            blows.Look();
            kills.Look();
            faults.AddRange(referee.Faults.Skip(faults.Count).Select(what => new Fault(what, seed, seconds)));
            if (!GameDriver.Unit.IsAlive)
                break;
            health = GameDriver.Unit.Get<ecs.Health>().Current;
            bool isBusy = GameDriver.State(GameDriver.Unit) == "run" || person.SeesAnybody;
            idle = isBusy ? 0 : idle + GameDriver.Frame;
            if (idle > longestIdle)
                (longestIdle, idleUntil) = (idle, seconds);
        }
        // The player may have lost the level although he is alive. Only the next window shows that.
        for (float end = 0; end < 15 && !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); end += GameDriver.Frame)
            driver.Step();
        return new(health > 0 && seconds < Longest && !GameDriver.Sees("LoseWindow"), seconds, Math.Max(0, health), longestIdle, idleUntil, blows, faults, kills);
    }
}
