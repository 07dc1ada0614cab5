// Plays levels as on a first evening, with nothing in the cache, and lists every frame in which the picture stood still:
//
//   tests/reel firsts [LEVEL | OPERATION]..     all levels and operations, or these
//
//   over=33        milliseconds that a frame may take          quality=3   size=360x640
//   every=2        draws only every second picture of a fight, which is quicker
//   cache=FOLDER   is used as it is, and stays: for the second time
//   seconds=180    the longest fight
//   weapon=sniper_rifle     in place of those that a player would have: what looking through a sight costs
//
// Other programs must not count, so a frame lasts as long as the game's own thread works. Methods are compiled when they are first called,
// above all at the first kill; a published game has them ready.
using System.Diagnostics;
using System.Runtime;
using System.Runtime.InteropServices;
using Korvel.Desktop;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class FirstTimes(double most, int quality, Vector2 size, int every, string cache, string weapon, float seconds)
{
    static readonly string[] Everything = [.. LevelList.Numbers.Select(static level => $"{level}"), "DeadCalm", "LongWatch", "HoldTheMast"];

    readonly List<(string Part, double Work)> _parts = [];
    readonly List<double> _fight = [], _sight = [];
    PictureCamera? _camera;
    Moment _last;

    /// <summary>Milliseconds since some beginning, of the calling thread.</summary>
    /// <param name="Pages">Pieces of memory, of 4 KB, that were used for the first time.</param>
    /// <param name="Tidying">Milliseconds for which everything stood still while memory was tidied.</param>
    readonly record struct Moment(double Wall, double Work, int Compiled, double Tidying, long Pages)
    {
        public static Moment Now()
        {
            const int thisThread = 3;
            _ = clock_gettime(thisThread, out var work);
            var usage = new long[18];
            _ = getrusage(1, usage);
            return new(Stopwatch.GetElapsedTime(0).TotalMilliseconds, work.Seconds * 1e3 + work.Nanoseconds / 1e6,
                (int)JitInfo.GetCompiledMethodCount(currentThread: true), GC.GetTotalPauseDuration().TotalMilliseconds, usage[8]);
        }

        public static Moment operator -(Moment a, Moment b) =>
            new(a.Wall - b.Wall, a.Work - b.Work, a.Compiled - b.Compiled, a.Tidying - b.Tidying, a.Pages - b.Pages);
    }

    [StructLayout(LayoutKind.Sequential)]
    readonly record struct Time(long Seconds, long Nanoseconds);

    [DllImport("libc")]
    static extern int clock_gettime(int clock, out Time time);

    /// <param name="usage">Gets 18 numbers; the ninth counts pages of memory.</param>
    [DllImport("libc")]
    static extern int getrusage(int who, [Out] long[] usage);

    public static int List(string[] words, IReadOnlyDictionary<string, string> options)
    {
        int[] size = [.. options.GetValueOrDefault("size", "360x640").Split('x').Select(int.Parse)];
        string cache = options.TryGetValue("cache", out var kept) ? Directory.CreateDirectory(kept).FullName : Directory.CreateTempSubdirectory("firsts").FullName;
        var times = new FirstTimes(double.Parse(options.GetValueOrDefault("over", "33")), int.Parse(options.GetValueOrDefault("quality", "3")), new(size[0], size[1]), int.Parse(options.GetValueOrDefault("every", "1")), cache, options.GetValueOrDefault("weapon", ""), float.Parse(options.GetValueOrDefault("seconds", "180")));
        foreach (string word in words.Length > 0 ? words : Everything)
            times.Play(word);
        long bytes = Directory.EnumerateFiles(cache).Sum(static file => new FileInfo(file).Length);
        Console.WriteLine($"The cache holds {bytes / 1e6:F0} MB.");
        if (kept == null)
            Directory.Delete(cache, recursive: true);
        return 0;
    }

    /// <summary>Whoever loses tries again, up to three times: what comes later in the level is to be seen, too.</summary>
    void Play(string name, int seed = 1)
    {
        bool isLevel = int.TryParse(name, out int level);
        var screen = size * MathF.Max(1, 360 / size.X);         // on a smaller one his finger only trembles where he would aim
        var reel = new Reel(level, seed, seconds, screen) { Operation = isLevel ? null : name, Stands = true, Cache = cache, Around = Measure, Weapon = weapon };
        _fight.Clear();
        _sight.Clear();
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
                if ((_fight.Count + _sight.Count) % every == 0)
                    _camera!.Draw();
            });
        }
        catch (Exception failure) when (failure is TimeoutException or InvalidOperationException or KeyNotFoundException)
        {
            result = $"; it ended early: {failure.Message.Split('\n')[0]}";
        }
        bool isLost = seen.Exists(static happening => happening.Details == "LoseWindow");
        result += isLost ? "; it was lost" : "";
        _camera?.Dispose();
        Console.WriteLine($"{name,-12}{Times(_fight)}; {seen.Count(static happening => happening.What is "kill" or "broken")} kills; memory {Environment.WorkingSet / 1e6:F0} MB{result}");
        if (_sight.Count > 0)
            Console.WriteLine($"{"in sight",-12}{Times(_sight)}");
        if (isLost && seed < 3)
            Play(name, seed + 1);
    }

    string Times(List<double> frames)
    {
        frames.Sort();
        return $"{frames.Count,6} frames of fight, half below {At(0.5):F1} ms, 99 % below {At(0.99):F1}, longest {At(1):F1}; {frames.Count(time => time > most)} over {most:F0}";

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
            (IsSightOpen ? _sight : _fight).Add(frame.Work);
        if (frame.Work > most)
            Console.WriteLine($"  {phase,-8}{Clock.Time,7:F2} s {frame.Work,6:F0} ms: "
                + string.Join(", ", _parts.Where(static part => part.Work >= 3).OrderByDescending(static part => part.Work).Select(static part => $"{part.Part} {part.Work:F0}"))
                + (frame.Compiled > 5 ? $"; {frame.Compiled} methods were compiled" : "") + (frame.Tidying > 0 ? $"; memory was tidied for {frame.Tidying:F0} ms" : "")
                + (frame.Pages > 250 ? $"; {frame.Pages / 256f:F0} MB of new memory" : ""));
        if (phase != "fight" && frame.Wall < GameDriver.Frame * 1000)       // what is made meanwhile needs its time
            Thread.Sleep((int)(GameDriver.Frame * 1000 - frame.Wall));
    }

    /// <summary>He looks through the sight of his rifle.</summary>
    static bool IsSightOpen => GameDriver.Sees("PointAimWindow") && GameDriver.Find("PointAimWindow", "Aim/Sight").Object.ActiveInScene;

    /// <summary>Ends a part of the frame.</summary>
    void Note(string part)
    {
        var now = Moment.Now();
        _parts.Add((part, now.Work - _last.Work));
        _last = now;
    }
}
