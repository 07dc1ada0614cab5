// A movement, such as a jump, is a series of poses. All movements are in content/moves.txt, which also explains their format.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

/// <summary>How a body changes into a pose. content/moves.txt explains the values.</summary>
public enum Pace
{
    Soft, Flow, Fast, Fall, Even, Over,
}

/// <summary>Something that happens during a movement, such as a magazine that falls.</summary>
/// <param name="Kind">A word such as "hits" or "drops".</param>
/// <param name="What">The word after "=", such as "magazine" in "drops=magazine".</param>
/// <param name="From">The hand from which something falls, or empty if it falls from the weapon.</param>
/// <param name="Position">Where the object starts to fall, relative to the hand or weapon.</param>
public sealed record MoveEvent(float Time, string Kind, string What = "", string From = "", Vector3 Position = default, Vector3 Speed = default);

public sealed class BodyMove
{
    sealed class Cache
    {
        public readonly Dictionary<string, BodyMove?> Moves = [];
        public Dictionary<int, string>? Names;
    }

    readonly record struct Step(float Time, Pose Pose, Pace Pace, Vector3 Go);

    /// <summary>Seconds that each part of the body lags behind the hips. This makes movements look natural.</summary>
    static readonly float[] Delays = [.. Enumerable.Range(0, (int)Handle.Count).Select(handle => (Handle)handle switch
    {
        Handle.HeadTurn => 0.04f,
        Handle.ChestTurn or Handle.Weapon or Handle.WeaponTurn or Handle.LeftHand or Handle.RightHand
            or Handle.LeftHandTurn or Handle.RightHandTurn or Handle.LeftElbow or Handle.RightElbow => 0.02f,
        _ => 0,
    })];

    /// <summary>The largest value in <see cref="Delays"/>, in seconds.</summary>
    public const float LongestDelay = 0.04f;

    const float LiftOfWay = 0.3f, HighestLift = 0.11f, PartOfFoot = 0.65f, OnGround = 0.06f;

    readonly Step[] _steps;

    BodyMove(TableLine line)
    {
        Name = line.Word;
        Loops = line.Text("loop") == "yes";
        IsAdded = line.Text("adds") == "yes";
        IsCarried = line.Number("high", 0) > 0 || line.Number("comes", 0) > 0;
        _steps = [.. line.Below.Select(ReadStep)];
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

    static Step ReadStep(TableLine row)
    {
        float time = float.Parse(row.Word, System.Globalization.CultureInfo.InvariantCulture);
        var pose = Pose.Read(row.Text(0)).Scaled(row.Number("strength", 1));
        var pace = Pace.Soft;
        if (row.Length >= 2 && !Enum.TryParse(row.Text(1), ignoreCase: true, out pace))
            throw row.Wrong($"'{row.Text(1)}' is no pace; there are {string.Join(", ", Enum.GetNames<Pace>()).ToLowerInvariant()}");
        return new(time, pose, pace, row.Vector("go", Vector3.Zero));
    }

    public string Name { get; }
    public float Length { get; }
    public bool Loops { get; }

    /// <summary>Whether the movement, such as a breath, is added to everything else that the body does.</summary>
    public bool IsAdded { get; }

    /// <summary>Whether the figure is moved by other code during this movement, for example in a jump.</summary>
    public bool IsCarried { get; }

    public IReadOnlyList<MoveEvent> Events { get; }

    public Pose First => _steps[0].Pose;

    /// <summary>How far the body has moved when the movement ends.</summary>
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

    /// <summary>Returns the name of the movement with this hash (see <see cref="Animator.HashOf"/>), or null.</summary>
    public static string? Find(int number)
    {
        var cache = Host.Current.Store<Cache>();
        cache.Names ??= !Tables.Has("moves") ? [] : Tables.Read("moves").Below.ToDictionary(line => Animator.HashOf(line.Word), line => line.Word);
        return cache.Names.GetValueOrDefault(number);
    }

    /// <summary>Returns the times at which a test draws this movement, in seconds. Fast parts are drawn more often.</summary>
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

    public void Sample(float time, Pose into)
    {
        for (var handle = Handle.Hips; handle < Handle.Count; handle++)
        {
            float at = Moment(time - Delays[(int)handle]);
            int next = Next(at);
            var (from, to) = (_steps[next - 1], _steps[next]);
            float part = Math.Clamp((at - from.Time) / MathF.Max(to.Time - from.Time, 0.001f), 0, 1);
            bool passesThrough = (from.Pace, to.Pace) is (_, Pace.Flow) or (Pace.Flow, Pace.Soft);
            into[handle] = passesThrough
                ? Curve(handle, next, part)
                : Way(handle, from.Pose, to.Pose, part, to.Pace);
        }
    }

    /// <summary>Returns how far the body has moved after <paramref name="time"/> seconds.</summary>
    public Vector3 WayAt(float time)
    {
        if (IsCarried)
            return default;
        float at = Moment(time);
        int next = Next(at);
        var (from, to) = (_steps[next - 1], _steps[next]);
        return Vector3.Lerp(from.Go, to.Go, Math.Clamp((at - from.Time) / MathF.Max(to.Time - from.Time, 0.001f), 0, 1));
    }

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
            // The foot is lifted on its way, so that it does not slide over the ground.
            case Handle.LeftFoot or Handle.RightFoot when a.Y < OnGround && b.Y < OnGround:
                float distance = Vector3.Distance(a, b);
                part = Math.Clamp(handle == Handle.LeftFoot ? part / PartOfFoot : (part - 1 + PartOfFoot) / PartOfFoot, 0, 1);
                part = part * part * (3 - 2 * part);
                return Vector3.Lerp(a, b, part) + new Vector3(0, MathF.Min(distance * LiftOfWay, HighestLift) * MathF.Sin(part * MathF.PI), 0);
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

    /// <summary>Interpolates between two steps. The body does not stop at steps with <see cref="Pace.Flow"/>.</summary>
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
        bool isLast = step == _steps.Length - 1;
        if (_steps[step].Pace != Pace.Flow || step == 0)
            return default;
        if (isLast && !Loops)
            return default;
        var (before, after) = (_steps[step - 1], _steps[isLast ? 1 : step + 1]);
        float seconds = _steps[step].Time - before.Time + (isLast ? after.Time : after.Time - _steps[step].Time);
        return (after.Pose[handle] - before.Pose[handle]) / MathF.Max(seconds, 0.001f);
    }
}
