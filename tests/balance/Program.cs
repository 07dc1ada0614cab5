// How hard the levels are for a person, measured:
//   dotnet run -c Release --project tests/balance [-- LEVEL [RUNS [HARDER]]]
// Each run is a whole new game up to the end of that level. What should come out stands beside each level, and below it what
// no player should see. LEVEL 0 is all levels; HARDER tries enemies that are so many levels stronger, or weaker (-1.5).
//   dotnet run -c Release --project tests/balance strengths LEVEL,LEVEL.. [RUNS]
// says which damage_mult gives these levels the share that is wanted.
//   dotnet run -c Release --project tests/balance campaign [RUNS]
// plays the whole campaign in a row, and says what the player earns and how much of the game he has met.
//   dotnet run -c Release --project tests/balance life sensible|careless|never PEOPLE FOLDER
// plays campaigns that can be lost, of people who buy in that way, and the evenings after them: what comes in and goes out.
// With "evenings" in the place of "life" the same people play only those again, with other prices.
//   dotnet run -c Release --project tests/balance operations [RUNS]
// plays the special operations.
//   dotnet run -c Release --project tests/balance bodies [LEVEL..]
// plays these levels once, or all, and says how bodies fell, turned and hid.
//   dotnet run -c Release --project tests/balance endless LEVEL,LEVEL.. [FIGHTS [SEED]]
// plays fights as nobody has planned them, and names those that do not end.
using Korvel.Vosk.Tests;

const float LongestLevel = 300;

if (args.Length > 1 && args[0] == "strengths")
    return Strengths.Run([.. args[1].Split(',').Select(int.Parse)], args.Length > 2 ? int.Parse(args[2]) : 20);
if (args.Length > 0 && args[0] == "campaign")
    return Campaign.Run(args.Length > 1 ? int.Parse(args[1]) : 3);
if (args.Length > 0 && args[0] == "operations")
    return Operations.Run(args.Length > 1 ? int.Parse(args[1]) : 20);
if (args.Length > 0 && args[0] == "bodies")
    return Bodies.Run(args.Length > 1 ? [.. args[1..].Select(int.Parse)] : [.. LevelList.Numbers]);
if (args.Length > 1 && args[0] == "endless")
    return Endless.Run([.. args[1].Split(',').Select(int.Parse)], args.Length > 2 ? int.Parse(args[2]) : 100, args.Length > 3 ? int.Parse(args[3]) : 1);
if (args.Length > 3 && args[0] is ("life" or "evenings"))
    return Life.Run(Enum.Parse<Buyer>(args[1], ignoreCase: true), int.Parse(args[2]), args[3], isOver: args[0] == "evenings");
if (args.Length > 0 && args[0] == "auto")
    return Trial.Auto(args);
if (args.Length > 0 && args[0] == "trial")
    return Trial.Run(args);
int runs = args.Length > 1 ? int.Parse(args[1]) : 50;
float harder = args.Length > 2 ? float.Parse(args[2]) : 0;
int[] levels = args.Length > 0 && args[0] != "0" ? [int.Parse(args[0])] : [.. Enumerable.Range(1, 99)];
bool isFair = true;
Console.WriteLine("level   won    wanted     seconds (half of the runs)   health left   longest without an enemy or a run");
foreach (int level in levels)
{
    var results = new List<Result>();
    Parallel.For(1, runs + 1, new() { MaxDegreeOfParallelism = Math.Clamp(Environment.ProcessorCount / 2, 1, 3) }, seed =>
    {
        if (Play(level, seed, harder) is { } result)
            lock (results)
                results.Add(result);
    });
    if (results.Count == 0)
        break;
    int won = results.Count(result => result.Won) * 100 / results.Count;
    var (least, most) = Strengths.Wanted(level);
    Console.WriteLine($"{level,5}  {won,3} %  {least,3}-{most,3} %   {At(0.5f, r => r.Seconds),5:0}  ({At(0.25f, r => r.Seconds):0} to {At(0.75f, r => r.Seconds):0})"
        + $"{At(0.5f, r => r.Health),22:0}{At(1, r => r.Idle),20:0.0} s{(won < least || won > most ? "   <-- not as wanted" : "")}");
    isFair &= results.TrueForAll(static result => result.Faults.Count == 0);
    foreach (var fault in results.SelectMany(result => result.Faults).GroupBy(fault => fault.What).OrderByDescending(same => same.Count()).Take(12))
        Console.WriteLine($"       {fault.Count(),3} x {fault.Key}: tests/reel {level} seed={fault.First().Seed} {fault.First().Second:0.0}");

    float At(float part, Func<Result, float> value) => results.Select(value).Order().ElementAt((int)(part * (results.Count - 1)));
}
return isFair ? 0 : 1;

static Result? Play(int level, int seed, float harder)
{
    string folder = Directory.CreateTempSubdirectory("balance").FullName;
    try
    {
        using var driver = new GameDriver(folder, seed);
        if (!driver.Begin(level, harder))
            return null;

        var person = new HumanBot(driver, seed) { Switches = true };
        var referee = new Referee();
        var faults = new List<Fault>();
        float seconds = 0, idle = 0, longestIdle = 0, health = 0;
        for (; GameDriver.Sees("PlayerWindow") && seconds < LongestLevel; seconds += GameDriver.Frame)
        {
            person.Fight();
            referee.Before();
            driver.Step();
            referee.After();
            faults.AddRange(referee.Faults.Skip(faults.Count).Select(what => new Fault(what, seed, seconds)));
            if (!GameDriver.Unit.IsAlive)
                break;
            health = GameDriver.Unit.Get<ecs.Health>().Current;
            bool busy = GameDriver.State(GameDriver.Unit) == "run" || person.SeesAnybody;
            idle = busy ? 0 : idle + GameDriver.Frame;
            longestIdle = Math.Max(longestIdle, idle);
        }
        // Whom he had to save or to stop may have lost him the level, although he stands.
        for (float end = 0; end < 15 && !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); end += GameDriver.Frame)
            driver.Step();
        return new(health > 0 && seconds < LongestLevel && !GameDriver.Sees("LoseWindow"), seconds, Math.Max(0, health), longestIdle, faults);
    }
    finally
    {
        Directory.Delete(folder, recursive: true);
    }
}

readonly record struct Result(bool Won, float Seconds, float Health, float Idle, List<Fault> Faults);

readonly record struct Fault(string What, int Seed, float Second);
