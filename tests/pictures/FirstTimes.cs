// Plays levels as on a first evening, with nothing in the cache, and lists every frame in which the picture stood still:
//
//   tests/reel firsts [LEVEL | OPERATION]..     all levels and operations, or these
//
//   over=33        milliseconds that a frame may take          quality=3   size=360x640
//   every=2        draws only every second picture of a fight, which is quicker
//   cache=FOLDER   is used as it is, and stays: for the second time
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

sealed class FirstTimes(double most, int quality, Vector2 size, int every, string cache, string weapon)
{
    static readonly string[] Everything = [.. LevelList.Numbers.Select(static level => $"{level}"), "DeadCalm", "LongWatch", "HoldTheMast"];

    readonly List<(string Part, double Work)> _parts = [];
    readonly List<double> _fight = [];
    PictureCamera? _camera;
    Moment _last;

    /// <summary>Milliseconds since some beginning, of the calling thread.</summary>
    /// <param name="Pages">Pieces of memory, of 4 KB, that were used for the first time.</param>
    readonly record struct Moment(double Wall, double Work, int Compiled, int Tidied, long Pages)
    {
        public static Moment Now()
        {
            const int thisThread = 3;
            _ = clock_gettime(thisThread, out var work);
            var usage = new long[18];
            _ = getrusage(1, usage);
            return new(Stopwatch.GetElapsedTime(0).TotalMilliseconds, work.Seconds * 1e3 + work.Nanoseconds / 1e6,
                (int)JitInfo.GetCompiledMethodCount(currentThread: true), GC.CollectionCount(0), usage[8]);
        }

        public static Moment operator -(Moment a, Moment b) =>
            new(a.Wall - b.Wall, a.Work - b.Work, a.Compiled - b.Compiled, a.Tidied - b.Tidied, a.Pages - b.Pages);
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
        var times = new FirstTimes(double.Parse(options.GetValueOrDefault("over", "33")), int.Parse(options.GetValueOrDefault("quality", "3")), new(size[0], size[1]), int.Parse(options.GetValueOrDefault("every", "1")), cache, options.GetValueOrDefault("weapon", ""));
        foreach (string word in words.Length > 0 ? words : Everything)
            times.Play(word);
        long bytes = Directory.EnumerateFiles(cache).Sum(static file => new FileInfo(file).Length);
        Console.WriteLine($"The cache holds {bytes / 1e6:F0} MB.");
        if (kept == null)
            Directory.Delete(cache, recursive: true);
        return 0;
    }

    void Play(string name)
    {
        bool isLevel = int.TryParse(name, out int level);
        var reel = new Reel(level, 1, 180, size) { Operation = isLevel ? null : name, Stands = true, Cache = cache, Around = Measure, Weapon = weapon };
        _fight.Clear();
        int kills = 0;
        string result = "";
        try
        {
            kills = reel.Play(onStart: () =>
            {
                _camera = new PictureCamera((int)size.X, (int)size.Y, quality, isPatient: false);
                _camera.Renderer.AfterStep = Note;
            }, draw: () =>
            {
                if (_fight.Count % every == 0)
                    _camera!.Draw();
            }).Count(static seen => seen.What is "kill" or "broken");
        }
        catch (Exception failure) when (failure is TimeoutException or InvalidOperationException or KeyNotFoundException)
        {
            result = $"; it ended early: {failure.Message.Split('\n')[0]}";
        }
        _camera?.Dispose();
        _fight.Sort();
        Console.WriteLine($"{name,-12}{_fight.Count,6} frames of fight with {kills} kills, half below {At(0.5):F1} ms, 99 % below {At(0.99):F1}, longest {At(1):F1}; {_fight.Count(time => time > most)} over {most:F0}; memory {Environment.WorkingSet / 1e6:F0} MB{result}");

        double At(double part) => _fight.Count == 0 ? 0 : _fight[(int)((_fight.Count - 1) * part)];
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
            _fight.Add(frame.Work);
        if (frame.Work > most)
            Console.WriteLine($"  {phase,-8}{Clock.Time,7:F2} s {frame.Work,6:F0} ms: "
                + string.Join(", ", _parts.Where(static part => part.Work >= 3).OrderByDescending(static part => part.Work).Select(static part => $"{part.Part} {part.Work:F0}"))
                + (frame.Compiled > 5 ? $"; {frame.Compiled} methods were compiled" : "") + (frame.Tidied > 0 ? "; memory was tidied" : "")
                + (frame.Pages > 250 ? $"; {frame.Pages / 256f:F0} MB of new memory" : ""));
        if (phase != "fight" && frame.Wall < GameDriver.Frame * 1000)       // what is made meanwhile needs its time
            Thread.Sleep((int)(GameDriver.Frame * 1000 - frame.Wall));
    }

    /// <summary>Ends a part of the frame.</summary>
    void Note(string part)
    {
        var now = Moment.Now();
        _parts.Add((part, now.Work - _last.Work));
        _last = now;
    }
}
