// A movement: poses one after another, with the way from each to the next. They are written in the table "moves", whose head
// explains its words. Every number of a body goes its own way: chest, weapon and hands follow the hips a moment later, the head
// last, and a foot that goes elsewhere is lifted. This alone makes a board a body.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

/// <summary>How a body gets to a pose.</summary>
public enum Pace
{
    Soft, Flow, Fast, Fall, Even, Over,
}

/// <summary>What happens at a moment of a movement.</summary>
/// <param name="Kind">
/// "hits", "leaves": the moment that counts. "weapon", "left", "right": what is there from then on. "drops": what falls.
/// "trail": on, off: the blade leaves one.
/// </param>
/// <param name="What">A shape, or a word such as "magazine" that the one who holds the weapon knows.</param>
/// <param name="From">The hand that something falls from; otherwise it falls from the weapon.</param>
/// <param name="Position">In that frame; the speed is the body's own, to its right, up and ahead.</param>
public sealed record MoveEvent(float Time, string Kind, string What = "", string From = "", Vector3 Position = default, Vector3 Speed = default);

public sealed class BodyMove
{
    sealed class Cache
    {
        public readonly Dictionary<string, BodyMove?> Moves = [];
        public Dictionary<int, string>? Names;
    }

    readonly record struct Step(float Time, Pose Pose, Pace Pace, Vector3 Go);

    /// <summary>By how many seconds each part of a body follows the hips.</summary>
    static readonly float[] Delays = [.. Enumerable.Range(0, (int)Handle.Count).Select(handle => (Handle)handle switch
    {
        Handle.HeadTurn => 0.04f,
        Handle.ChestTurn or Handle.Weapon or Handle.WeaponTurn or Handle.LeftHand or Handle.RightHand
            or Handle.LeftHandTurn or Handle.RightHandTurn or Handle.LeftElbow or Handle.RightElbow => 0.02f,
        _ => 0,
    })];

    /// <summary>Seconds until the last part of the body has arrived, too.</summary>
    public const float LongestDelay = 0.04f;

    const float LiftOfWay = 0.3f, HighestLift = 0.11f, PartOfFoot = 0.65f, OnGround = 0.06f;

    readonly Step[] _steps;

    BodyMove(TableLine line)
    {
        Name = line.Word;
        Loops = line.Text("loop") == "yes";
        IsAdded = line.Text("adds") == "yes";
        IsCarried = line.Number("high", 0) > 0 || line.Number("comes", 0) > 0;
        _steps = [.. line.Below.Select(row => new Step(float.Parse(row.Word, System.Globalization.CultureInfo.InvariantCulture),
            Pose.Read(row.Text(0)).Scaled(row.Number("strength", 1)),
            row.Length < 2 ? Pace.Soft : Enum.TryParse<Pace>(row.Text(1), ignoreCase: true, out var pace) ? pace : throw row.Wrong($"'{row.Text(1)}' is no way to get there"),
            row.Vector("go", Vector3.Zero)))];
        if (_steps.Length < 2)
            throw line.Wrong("a movement has at least two poses");
        for (int i = 1; i < _steps.Length; i++)
            if (_steps[i].Time < _steps[i - 1].Time)
                throw line.Below[i].Wrong("this moment is before the one above it");
        Length = _steps[^1].Time;
        var events = new List<MoveEvent>();
        foreach (string moment in new[] { "hits", "leaves" })
            if (line.Has(moment))
                events.Add(new(line.Number(moment, 0), moment));
        for (int i = 0; i < _steps.Length; i++)
            foreach (string kind in new[] { "weapon", "left", "right", "drops", "trail" })
                if (line.Below[i].Text(kind) is { Length: > 0 } what)
                    events.Add(new(_steps[i].Time, kind, what, line.Below[i].Text("from"), line.Below[i].Vector("place", Vector3.Zero), line.Below[i].Vector("speed", Vector3.Zero)));
        Events = [.. events.OrderBy(moment => moment.Time)];
    }

    public string Name { get; }
    public float Length { get; }
    public bool Loops { get; }

    /// <summary>It is added to whatever the body does.</summary>
    public bool IsAdded { get; }

    /// <summary>Whoever moves the unit takes the body along: a run that ends, a jump. Otherwise the body goes by itself.</summary>
    public bool IsCarried { get; }

    public IReadOnlyList<MoveEvent> Events { get; }

    /// <summary>How the body stands before it begins.</summary>
    public Pose First => _steps[0].Pose;

    /// <summary>Way of the body from its beginning to its end.</summary>
    public Vector3 End => IsCarried ? default : _steps[^1].Go;

    public static BodyMove Read(string name) => Find(name) ?? throw new ContentException($"There is no movement \"{name}\"");

    public static BodyMove? Find(string name)
    {
        var known = Host.Current.Store<Cache>().Moves;
        if (known.TryGetValue(name, out var move))
            return move;
        var line = Tables.Has("moves") ? Tables.Read("moves").Find(name) : null;
        return known[name] = line == null ? null : new BodyMove(line);
    }

    /// <summary>The movement whose name has this number: see <see cref="Animator.HashOf"/>.</summary>
    public static string? Find(int number)
    {
        var cache = Host.Current.Store<Cache>();
        cache.Names ??= !Tables.Has("moves") ? [] : Tables.Read("moves").Below.ToDictionary(line => Animator.HashOf(line.Word), line => line.Word);
        return cache.Names.GetValueOrDefault(number);
    }

    /// <summary>So many moments from its begin to its end, closer together where it has more poses.</summary>
    public float[] Moments(int count)
    {
        var moments = new float[count];
        for (int i = 0; i < count; i++)
        {
            float at = (float)i / (count - 1), step = at * (_steps.Length - 1);
            int next = Math.Min((int)step + 1, _steps.Length - 1);
            moments[i] = Maths.Lerp(at * Length, Maths.Lerp(_steps[next - 1].Time, _steps[next].Time, step - next + 1), 0.75f);
        }
        return moments;
    }

    /// <summary>The body at a moment; a movement that loops goes on for ever, another one keeps its last pose.</summary>
    public void Sample(float time, Pose into)
    {
        for (var handle = Handle.Hips; handle < Handle.Count; handle++)
        {
            float at = Moment(time - Delays[(int)handle]);
            int next = Next(at);
            var (from, to) = (_steps[next - 1], _steps[next]);
            float part = Math.Clamp((at - from.Time) / MathF.Max(to.Time - from.Time, 0.001f), 0, 1);
            into[handle] = to.Pace is Pace.Soft or Pace.Flow && (to.Pace == Pace.Flow || from.Pace == Pace.Flow)
                ? Curve(handle, next, part)
                : Way(handle, from.Pose, to.Pose, part, to.Pace);
        }
    }

    /// <summary>Returns the way of the body from its beginning to a time.</summary>
    public Vector3 WayAt(float time)
    {
        if (IsCarried)
            return default;
        float at = Moment(time);
        int next = Next(at);
        var (from, to) = (_steps[next - 1], _steps[next]);
        return Vector3.Lerp(from.Go, to.Go, Math.Clamp((at - from.Time) / MathF.Max(to.Time - from.Time, 0.001f), 0, 1));
    }

    /// <summary>Blends from one pose to another, so many seconds after the begin.</summary>
    public static void Blend(Pose from, Pose to, float time, float seconds, Pace pace, Pose into)
    {
        for (var handle = Handle.Hips; handle < Handle.Count; handle++)
            into[handle] = Way(handle, from, to, Math.Clamp((time - Delays[(int)handle]) / MathF.Max(seconds, 0.001f), 0, 1), pace);
    }

    float Moment(float time) => !Loops ? time : ((time % Length) + Length) % Length;

    int Next(float time)
    {
        int next = 1;
        while (next < _steps.Length - 1 && _steps[next].Time <= time)
            next++;
        return next;
    }

    static Vector3 Way(Handle handle, Pose from, Pose to, float part, Pace pace)
    {
        var (a, b) = (from[handle], to[handle]);
        switch (handle)
        {
            // Feet and grips do not swing, or they would slide.
            case Handle.LeftFoot or Handle.RightFoot when a.Y < OnGround && b.Y < OnGround:
                float way = Vector3.Distance(a, b);
                part = Math.Clamp(handle == Handle.LeftFoot ? part / PartOfFoot : (part - 1 + PartOfFoot) / PartOfFoot, 0, 1);
                part = part * part * (3 - 2 * part);
                return Vector3.Lerp(a, b, part) + new Vector3(0, MathF.Min(way * LiftOfWay, HighestLift) * MathF.Sin(part * MathF.PI), 0);
            case Handle.LeftFoot or Handle.RightFoot or Handle.LeftFootTurn or Handle.RightFootTurn or Handle.Grip or Handle.LeftHanded:
                return Vector3.Lerp(a, b, MathF.Min(1, Eased(pace, part)));
            default:
                return a + (b - a) * Eased(pace, part);
        }
    }

    static float Eased(Pace pace, float part) => pace switch
    {
        Pace.Fast => part * (2 - part),
        Pace.Fall => part * part,
        Pace.Even => part,
        Pace.Over => 1 + (part - 1) * (part - 1) * (2.3f * (part - 1) + 1.3f),
        _ => part * part * (3 - 2 * part),
    };

    /// <summary>Between two poses of which one is passed without a stop.</summary>
    Vector3 Curve(Handle handle, int next, float part)
    {
        var (from, to) = (_steps[next - 1], _steps[next]);
        float length = to.Time - from.Time, part2 = part * part, part3 = part2 * part;
        var (begin, end) = (Speed(handle, next - 1) * length, Speed(handle, next) * length);
        return from.Pose[handle] * (2 * part3 - 3 * part2 + 1) + begin * (part3 - 2 * part2 + part)
            + to.Pose[handle] * (3 * part2 - 2 * part3) + end * (part3 - part2);
    }

    Vector3 Speed(Handle handle, int step)
    {
        if (_steps[step].Pace != Pace.Flow || step == 0 || step == _steps.Length - 1 && !Loops)
            return default;
        var (before, after) = (_steps[step - 1], _steps[step == _steps.Length - 1 ? 1 : step + 1]);
        float seconds = _steps[step].Time - before.Time + (step == _steps.Length - 1 ? after.Time : after.Time - _steps[step].Time);
        return (after.Pose[handle] - before.Pose[handle]) / MathF.Max(seconds, 0.001f);
    }
}
