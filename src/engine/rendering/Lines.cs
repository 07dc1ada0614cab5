namespace Korvel.Engine;

/// <summary>Draws a strip of light along the path of its object. The strip fades with age.</summary>
public sealed class Trail : Component
{
    const int Most = 24;

    /// <summary>Smallest difference in age between two points, as a fraction of <see cref="Seconds"/>. Limits the number of points.</summary>
    const float Apart = 1f / (Most - 2);

    readonly Vector3[] _points = new Vector3[Most];
    readonly float[] _ages = new float[Most];
    int _first;

    /// <summary>Whether the strip keeps growing behind the object.</summary>
    [Authored] public bool IsEmitting = true;
    [Authored] public float Seconds = 0.25f, Width = 0.06f;
    [Authored] public Color Color = new(1, 0.8f, 0.5f, 1);

    public int Count { get; private set; }

    /// <summary>Index 0 is the newest point. The age is a fraction of the point's lifetime, from 0 to 1.</summary>
    public (Vector3 Position, float Age) this[int index]
    {
        get
        {
            int at = (_first + Count - 1 - index) % Most;
            return (_points[at], _ages[at] / Seconds);
        }
    }

    public void Clear() => Count = 0;

    protected internal override void OnEnabled()
    {
        Clear();
        Host.Current.Store<ActiveList<Trail>>().Items.Add(this);
    }

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<Trail>>().Items.Remove(this);

    internal static void StepAll(float time)
    {
        foreach (var trail in Host.Current.Store<ActiveList<Trail>>().Items)
            trail.Step(time);
    }

    void Step(float time)
    {
        for (int i = 0; i < Count; i++)
            _ages[(_first + i) % Most] += time;
        while (Count > 0 && _ages[_first] >= Seconds)
            Drop();
        if (!IsEmitting)
            return;
        if (Count > 0 && this[0].Position == Transform.Position)
            return;
        // Not every frame adds a point, or there would be too many points at high frame rates.
        if (Count < 2 || this[1].Age - this[0].Age >= Apart)
        {
            if (Count == Most)
                Drop();
            Count++;
        }
        int newest = (_first + Count - 1) % Most;
        (_points[newest], _ages[newest]) = (Transform.Position, 0);

        void Drop() => (_first, Count) = ((_first + 1) % Most, Count - 1);
    }
}

/// <summary>A line through points of the world, such as a laser or a rope.</summary>
public sealed class LineView : Component
{
    Vector3[] _points = [];

    [Authored] public float Width = 0.04f;
    [Authored] public Color StartColor = Color.White, EndColor = Color.White;

    /// <summary>Number of points. New points are at the origin of the world.</summary>
    public int Count
    {
        get => _points.Length;
        set => Array.Resize(ref _points, value);
    }

    public Vector3 this[int index]
    {
        get => _points[index];
        set => _points[index] = value;
    }

    protected internal override void OnEnabled() => Host.Current.Store<ActiveList<LineView>>().Items.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<LineView>>().Items.Remove(this);
}

/// <summary>A strip between two edges, such as the trail of a blade. The edges have to be set in each frame.</summary>
public sealed class Ribbon : Component
{
    readonly List<(Vector3 Left, Vector3 Right, Color Color)> _rungs = [];

    /// <summary>The colors of the strip are multiplied with the "_BaseColor" of this material.</summary>
    [Authored] public Material? Material;

    public IReadOnlyList<(Vector3 Left, Vector3 Right, Color Color)> Rungs => _rungs;

    public void Clear() => _rungs.Clear();

    public void Add(Vector3 left, Vector3 right, Color color) => _rungs.Add((left, right, color));

    protected internal override void OnEnabled() => Host.Current.Store<ActiveList<Ribbon>>().Items.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<Ribbon>>().Items.Remove(this);
}
