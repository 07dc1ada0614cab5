namespace Korvel.Vosk;

[ScriptType]
public sealed class SplineFollower : Component
{
    public enum WrapMode { Default, Loop, PingPong }

    [Authored] public SplineComputer? spline;

    /// <summary>True to move in each frame, at Speed metres per second. False to move only when Move is called.</summary>
    [Authored, NotForScripts] public bool IsFollowing;
    [Authored, NotForScripts] public float Speed = 5;
    [Authored, NotForScripts] public WrapMode Wrap;

    /// <summary>Metres from the path, to the right and up.</summary>
    [NotForScripts] public Vector2 Offset;

    /// <summary>Rotation relative to the path, in degrees.</summary>
    [NotForScripts] public Vector3 Turn;

    [NotForScripts] public float Percent { get; private set; }

    /// <summary>1 moves toward the end of the path, −1 toward its beginning.</summary>
    [NotForScripts] public int Direction { get; private set; } = 1;

    /// <summary>Whether the end of the path leads back to its beginning.</summary>
    [NotForScripts] public bool IsRing => spline!.IsClosed || Wrap == WrapMode.Loop;

    /// <summary>Raised when the object has passed junctions. Point is the index of the junction's control point.</summary>
    public event Action<List<(SplineNode Node, int Point)>>? NodesPassed;

    [NotForScripts]
    public void Move(float distance)
    {
        float from = Percent, to = from + distance * Direction / spline!.Length;
        var passed = NodesBetween(from, Wrap == WrapMode.Default ? Maths.Clamp01(to) : to);
        SetPercent(to);
        if (passed.Count > 0)
            NodesPassed?.Invoke(passed);
    }

    /// <summary>Moves the object to a position on the path, from 0 to 1. Does not raise the event NodesPassed.</summary>
    [NotForScripts]
    public void SetPercent(float percent)
    {
        switch (Wrap)
        {
            case WrapMode.Loop:
                percent = Maths.Repeat(percent, 1);
                break;
            case WrapMode.PingPong when percent is < 0 or > 1:
                percent = percent < 0 ? -percent : 2 - percent;
                Direction = -Direction;
                break;
        }
        Percent = Maths.Clamp01(percent);
        Follow();
    }

    /// <summary>Changes to another path at a junction that the object has just passed.</summary>
    /// <param name="point">Index of the junction's control point on the present path.</param>
    /// <param name="turns">True to reverse <see cref="Direction"/> if the new path runs the opposite way, so that the object moves straight on.</param>
    [NotForScripts]
    public void ChangeOver(int point, SplineNode.Connection to, bool turns = false)
    {
        float junction = spline!.PercentOf(point), arrival = to.Spline.PercentOf(to.Point);
        float beyond = MathF.Abs(Percent - junction);
        if (IsRing)
            beyond = MathF.Min(beyond, 1 - beyond);
        beyond *= spline.Length;
        if (turns && Vector3.Dot(spline.ForwardAt(junction), to.Spline.ForwardAt(arrival)) < 0)
            Direction = -Direction;
        spline = to.Spline;
        SetPercent(arrival + beyond * Direction / spline.Length);
    }

    protected override void OnUpdate()
    {
        if (IsFollowing && spline.IsAlive())
            Move(Speed * Clock.DeltaTime);
    }

    /// <summary>Returns the junctions after "from" up to "to", in the order in which the object passes them.</summary>
    List<(SplineNode Node, int Point)> NodesBetween(float from, float to)
    {
        const float here = 1e-5f;
        var (low, high) = to > from ? (from + here, to) : (to, from - here);
        var passed = new List<(SplineNode, int)>();
        if (low > high)
            return passed;
        if (IsRing && low < 0)
            passed.AddRange(spline!.NodesBetween(1 + low, 1));
        passed.AddRange(spline!.NodesBetween(low, high));
        if (IsRing && high >= 1)
            passed.AddRange(spline.NodesBetween(0, high - 1));
        if (to < from)
            passed.Reverse();
        return passed;
    }

    void Follow()
    {
        var rotation = Maths.LookRotation(spline!.ForwardAt(Percent) * Direction);
        Transform.Position = spline.PointAt(Percent) + Vector3.Transform(new(Offset, 0), rotation);
        Transform.Rotation = rotation * Maths.FromEuler(Turn);
    }
}
