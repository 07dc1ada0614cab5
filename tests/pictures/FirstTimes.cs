// Plays levels with an empty cache, as after the installation, and lists all frames that took too long:
//
//   tests/reel firsts [LEVEL | OPERATION]..     plays these, or all levels and operations
//
//   over=33        lists frames that took more than this many milliseconds
//   quality=3      graphics quality, from 0 (the best) to 3
//   size=360x640   resolution in pixels
//   every=2        draws only every second frame of a fight, which is faster
//   cache=FOLDER   keeps the cache in this folder, so that the next run can use it
//   seconds=180    stops longer fights after this time
//   weapon=sniper_rifle     the player's only weapon
//   parts=yes      also measures each part of a frame, which is slower
//   waits=yes      also counts the time for which the main thread waits
//
// With waits=yes, other programs disturb the measurement. So choose processors that nothing else uses: taskset -c 6,7 tests/reel firsts waits=yes
//
// .NET compiles a method when it is first called, which makes some frames slow. To measure without this delay, as in the published game:
//
//   dotnet publish tests/pictures -c Release -r linux-x64 --self-contained -p:PublishReadyToRun=true -o FOLDER; FOLDER/Pictures reel firsts
using System.Diagnostics;
using System.Runtime;
using System.Runtime.InteropServices;
using Korvel.Desktop;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class FirstTimes(double most, int quality, Vector2 size, int every, string cache, string weapon, float seconds, bool countsWaiting, bool hasParts)
{
    static readonly string[] Everything = [.. LevelList.Numbers.Select(static level => $"{level}"), "DeadCalm", "LongWatch", "HoldTheMast"];

    readonly List<(string Part, Moment Time)> _parts = [];
    readonly List<double> _fight = [], _sight = [];
    readonly Dictionary<string, List<double>> _partsOfFight = [];
    PictureCamera? _camera;
    Moment _last;
    Long _sample;

    /// <summary>The time and other resources that the main thread has used so far.</summary>
    /// <param name="Wall">Milliseconds on the clock.</param>
    /// <param name="Work">Milliseconds in which the thread was working, not waiting.</param>
    /// <param name="Garbage">Milliseconds for which garbage collection has stopped all threads.</param>
    /// <param name="Compiled">The number of methods that were compiled.</param>
    /// <param name="Pages">Pages of memory (4 KB each) that were used for the first time.</param>
    /// <param name="Locks">How often any thread had to wait for a lock.</param>
    /// <param name="Reads">How often data had to be read from the disk.</param>
    /// <param name="Ousted">How often the thread lost its processor to another thread.</param>
    readonly record struct Moment(double Wall, double Work, double Garbage, long Compiled, long Pages, long Locks, long Reads, long Ousted)
    {
        public double Waiting => Wall - Work;

        public static Moment Now()
        {
            const int thisThread = 3;
            _ = clock_gettime(thisThread, out var work);
            var usage = new long[18];
            _ = getrusage(1, usage);
            return new(Stopwatch.GetElapsedTime(0).TotalMilliseconds, work.Milliseconds, GC.GetTotalPauseDuration().TotalMilliseconds,
                JitInfo.GetCompiledMethodCount(currentThread: true), usage[8], Monitor.LockContentionCount, usage[9] + usage[11], usage[17]);
        }

        public static Moment operator -(Moment a, Moment b) => new(a.Wall - b.Wall, a.Work - b.Work, a.Garbage - b.Garbage,
            a.Compiled - b.Compiled, a.Pages - b.Pages, a.Locks - b.Locks, a.Reads - b.Reads, a.Ousted - b.Ousted);

        public string Causes() => (Garbage >= 1 ? $"; garbage collection took {Garbage:F0} ms{LastCollection()}" : "")
            + (Compiled > 5 ? $"; {Compiled} methods were compiled" : "")
            + (Pages > 250 ? $"; {Pages / 256f:F0} MB of new memory" : "")
            + (Reads > 0 ? $"; {Reads} reads from the disk" : "")
            + (Waiting >= 3 ? $"; the main thread waited for {Waiting:F0} ms{CausesOfWaiting()}" : "");

        string CausesOfWaiting() => (Locks > 0 ? $", {Locks} locks were not free" : "")
            + (Ousted > 0 ? $", {Ousted} times another thread got its processor" : "");
    }

    static string LastCollection()
    {
        var info = GC.GetGCMemoryInfo(GCKind.Any);
        return $" (generation {info.Generation}{(info.Concurrent ? ", in the background" : "")}{(info.Compacted ? ", compacted" : "")}, {info.PromotedBytes >> 20} MB remain)";
    }

    /// <summary>Measurements that are too slow to be made in every frame.</summary>
    /// <param name="Shaders">Bytes of compiled shaders. Counted only on computers without a graphics card.</param>
    /// <param name="Others">Milliseconds of processor time that other programs have used.</param>
    /// <param name="Taken">Milliseconds for which this computer, if it is a virtual machine, had to wait for a real processor. Included in Others.</param>
    readonly record struct Long(long Shaders, double Wall, double Others, double Taken)
    {
        const int WholeProgram = 2, MillisecondsOfTick = 10;
        static readonly long Allowed = Convert.ToInt64(File.ReadLines("/proc/self/status").First(static line => line.StartsWith("Cpus_allowed:")).Split('\t', ',')[^1], 16);
        static readonly string[] Processors = [.. Enumerable.Range(0, 32).Where(static at => (Allowed >> at & 1) != 0).Select(static at => $"cpu{at} ")];

        public static Long Now()
        {
            long shaders = File.ReadLines("/proc/self/maps").Where(static line => line.Contains(" r-xp 00000000 00:00 0", StringComparison.Ordinal) && !line.EndsWith(']'))
                .Select(static line => line.Split('-', ' ')).Sum(static ends => Convert.ToInt64(ends[1], 16) - Convert.ToInt64(ends[0], 16));
            string[][] all = [.. File.ReadLines("/proc/stat").Where(static line => Processors.Any(line.StartsWith)).Select(static line => line.Split(' '))];
            long rest = all.Sum(static times => long.Parse(times[4]) + long.Parse(times[5])), taken = all.Sum(static times => long.Parse(times[8]));
            _ = clock_gettime(WholeProgram, out var own);
            double wall = Stopwatch.GetElapsedTime(0).TotalMilliseconds;
            return new(shaders, wall, wall * Processors.Length - rest * MillisecondsOfTick - own.Milliseconds, taken * MillisecondsOfTick);
        }

        public string CausesSince(Long before) => (Shaders > before.Shaders ? $"; {(Shaders - before.Shaders) / 1024} KB of shaders were compiled" : "")
            + (Others - before.Others > 25 ? $"; other programs used these processors for {Others - before.Others:F0} of {(Wall - before.Wall) * Processors.Length:F0} ms" : "")
            + (Taken > before.Taken ? $"; this virtual machine did not get its processors for {Taken - before.Taken:F0} ms" : "");
    }

    [StructLayout(LayoutKind.Sequential)]
    readonly record struct Time(long Seconds, long Nanoseconds)
    {
        public double Milliseconds => Seconds * 1e3 + Nanoseconds / 1e6;
    }

    [DllImport("libc")]
    static extern int clock_gettime(int clock, out Time time);

    /// <param name="usage">Receives 18 numbers, in the order of "struct rusage" in sys/resource.h.</param>
    [DllImport("libc")]
    static extern int getrusage(int who, [Out] long[] usage);

    [DllImport("libc", CharSet = CharSet.Ansi)]
    static extern int setenv(string name, string value, int overwrite);

    public static int List(string[] words, IReadOnlyDictionary<string, string> options)
    {
        string Option(string name, string otherwise) => options.GetValueOrDefault(name, otherwise);
        int[] size = [.. Option("size", "360x640").Split('x').Select(int.Parse)];
        string cache = options.TryGetValue("cache", out var kept) ? Directory.CreateDirectory(kept).FullName : Directory.CreateTempSubdirectory("firsts").FullName;
        var times = new FirstTimes(double.Parse(Option("over", "33")), int.Parse(Option("quality", "3")), new(size[0], size[1]), int.Parse(Option("every", "1")),
            cache, Option("weapon", ""), float.Parse(Option("seconds", "180")), options.ContainsKey("waits"), options.ContainsKey("parts"));
        _ = setenv("MESA_SHADER_CACHE_DIR", cache, 1);      // without a graphics card, compiled shaders are stored here
        foreach (string word in words.Length > 0 ? words : Everything)
            times.Play(word);
        long bytes = Directory.EnumerateFiles(cache, "*", SearchOption.AllDirectories).Sum(static file => new FileInfo(file).Length);
        Console.WriteLine($"The cache holds {bytes / 1e6:F0} MB.");
        if (kept == null)
            Directory.Delete(cache, recursive: true);
        return 0;
    }

    /// <summary>Plays a level, and repeats it after a defeat, at most twice.</summary>
    void Play(string name, int seed = 1)
    {
        bool isLevel = int.TryParse(name, out int level);
        var screen = size * MathF.Max(1, 360 / size.X);         // the bot can only aim if the screen is at least 360 pixels wide
        var reel = new Reel(level, seed, seconds, screen) { Operation = isLevel ? null : name, Stands = true, Cache = cache, Around = Measure, Weapon = weapon };
        _fight.Clear();
        _sight.Clear();
        _partsOfFight.Clear();
        List<Happening> seen = [];
        string result = "";
        try
        {
            seen = reel.Play(onStart: () =>
            {
                _camera = new PictureCamera((int)size.X, (int)size.Y, quality, isPatient: false);
                _camera.Renderer.AfterStep = Note;
            }, draw: () =>
            {
                long begun = Stopwatch.GetTimestamp();
                if ((_fight.Count + _sight.Count) % every == 0)
                    _camera!.Draw();
                if (countsWaiting)
                    QualityChoice.Watch(_camera!.Renderer, begun);      // lowers the resolution if drawing is slow, as in the real game
            });
        }
        catch (Exception failure) when (failure is TimeoutException or InvalidOperationException or KeyNotFoundException)
        {
            result = $"; it ended early: {failure.Message.Split('\n')[0]}";
        }
        bool isLost = seen.Exists(static happening => happening.Details == "LoseWindow");
        result += isLost ? "; the level was lost" : "";
        _camera?.Dispose();
        Console.WriteLine($"{name,-12}{Times(_fight)}; {seen.Count(static happening => happening.What is "kill" or "broken")} kills; memory {Environment.WorkingSet / 1e6:F0} MB{result}");
        if (_sight.Count > 0)
            Console.WriteLine($"{"in scope",-12}{Times(_sight)}");
        foreach (var (part, times) in _partsOfFight)
        {
            times.Sort();
            Console.WriteLine($"  {part,-10} median {times[times.Count / 2],4:F1} ms, 99 % below {times[times.Count * 99 / 100],5:F1}, longest {times[^1],5:F1}");
        }
        if (isLost && seed < 3)
            Play(name, seed + 1);
    }

    string Times(List<double> frames)
    {
        frames.Sort();
        return $"{frames.Count,6} frames of fight, median {At(0.5):F1} ms, 99 % below {At(0.99):F1}, longest {At(1):F1}; {frames.Count(time => time > most)} over {most:F0}";

        double At(double part) => frames.Count == 0 ? 0 : frames[(int)((frames.Count - 1) * part)];
    }

    void Measure(Action step)
    {
        _parts.Clear();
        var begin = _last = Moment.Now();
        step();
        Note("rest");
        var frame = Moment.Now() - begin;
        string phase = GameDriver.Sees("LoadLevelWindow") ? "loading" : GameDriver.Sees("PlayerWindow") ? "fight" : "menu";
        if (phase == "fight")
        {
            phase = IsSightOpen ? "sight" : phase;
            (phase == "sight" ? _sight : _fight).Add(Length(frame));
            if (hasParts)
                foreach (var (part, time) in _parts)
                    (CollectionsMarshal.GetValueRefOrAddDefault(_partsOfFight, part, out _) ??= []).Add(Length(time));
        }
        if (Length(frame) > most)
        {
            var sample = Long.Now();
            var longest = _parts.Where(part => Length(part.Time) >= 3).OrderByDescending(part => Length(part.Time));
            string parts = string.Join(", ", longest.Select(part => $"{part.Part} {Length(part.Time):F0}"));
            Console.WriteLine($"  {phase,-8}{Clock.Time,7:F2} s {Length(frame),6:F0} ms: {parts}{frame.Causes()}{sample.CausesSince(_sample)}");
            _sample = sample;
        }
        else if (_fight.Count % 30 == 0)
            _sample = Long.Now();
        // If the test ran faster than the real game, other threads would not finish their work in time.
        bool isRealTime = countsWaiting || phase is "menu" or "loading";
        if (isRealTime && frame.Wall < GameDriver.Frame * 1000)
            Thread.Sleep((int)(GameDriver.Frame * 1000 - frame.Wall));
    }

    double Length(Moment time) => countsWaiting ? time.Wall : time.Work;

    /// <summary>Whether the player looks through the scope of his rifle.</summary>
    static bool IsSightOpen => GameDriver.Sees("PointAimWindow") && GameDriver.Find("PointAimWindow", "Aim/Sight").Object.ActiveInScene;

    /// <summary>Stores how long a part of the frame took. Must be called at the end of each part.</summary>
    unsafe void Note(string part)
    {
        if (hasParts && _camera != null)
            Gl.Finish();
        var now = Moment.Now();
        _parts.Add((part, now - _last));
        _last = now;
    }
}
