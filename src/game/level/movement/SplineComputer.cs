namespace Korvel.Vosk;

/// <summary>A smooth path through its child objects. Positions on the path go from 0 (beginning) to 1 (end).</summary>
[ScriptType]
public sealed class SplineComputer : Component
{
    const int StepsBetweenPoints = 24;

    readonly List<Vector3> _points = [];
    readonly List<float> _distances = [];

    [Authored] public bool IsClosed;

    [NotForScripts] public float Length => Measured[^1];

    List<float> Measured
    {
        get
        {
            if (_distances.Count == 0)
                Measure();
            return _distances;
        }
    }

    int Segments => Transform.ChildCount - (IsClosed ? 0 : 1);

    /// <summary>Returns the position of a control point on the path, from 0 to 1.</summary>
    [NotForScripts]
    public float PercentOf(int point) => Measured[Math.Min(point * StepsBetweenPoints, _distances.Count - 1)] / Length;

    [NotForScripts]
    public Vector3 PointAt(float percent)
    {
        float distance = Maths.Clamp01(percent) * Length;
        int next = Math.Clamp(Measured.FindIndex(mark => mark >= distance), 1, _points.Count - 1);
        return Vector3.Lerp(_points[next - 1], _points[next], Maths.InverseLerp(_distances[next - 1], _distances[next], distance));
    }

    [NotForScripts]
    public Vector3 ForwardAt(float percent)
    {
        const float near = 0.002f;
        percent = Math.Clamp(percent, near, 1 - near);
        return (PointAt(percent + near) - PointAt(percent - near)).Normalized();
    }

    /// <summary>Returns the position on the path, from 0 to 1, that is nearest to a point.</summary>
    [NotForScripts]
    public float Project(Vector3 point)
    {
        float best = float.MaxValue, found = 0;
        for (int i = 1; i < Measured.Count; i++)
        {
            var segment = _points[i] - _points[i - 1];
            float share = segment.LengthSquared() < 1e-9f ? 0 : Maths.Clamp01(Vector3.Dot(point - _points[i - 1], segment) / segment.LengthSquared());
            float distance = Vector3.DistanceSquared(point, _points[i - 1] + segment * share);
            if (distance < best)
                (best, found) = (distance, Maths.Lerp(_distances[i - 1], _distances[i], share) / Length);
        }
        return found;
    }

    /// <summary>Returns the junctions between two positions, each with the index of its control point.</summary>
    [NotForScripts]
    public List<(SplineNode Node, int Point)> NodesBetween(float from, float to)
    {
        var found = new List<(SplineNode, int)>();
        for (int i = 0; i < Transform.ChildCount; i++)
            if (PercentOf(i) >= from && PercentOf(i) <= to && SplineNode.At(this, i) is { } node)
                found.Add((node, i));
        return found;
    }

    void Measure()
    {
        if (Transform.ChildCount < 2)
            throw new InvalidOperationException($"The path \"{Name}\" has {Transform.ChildCount} points, but needs at least two");
        _points.Clear();
        for (int i = 0; i < Segments; i++)
            for (int step = 0; step < StepsBetweenPoints; step++)
                _points.Add(Between(i, step / (float)StepsBetweenPoints));
        _points.Add(Point(Segments));
        _distances.Add(0);
        for (int i = 1; i < _points.Count; i++)
            _distances.Add(_distances[^1] + Vector3.Distance(_points[i - 1], _points[i]));
    }

    /// <summary>Returns a point between control point i (t is 0) and the next one (t is 1).</summary>
    Vector3 Between(int i, float t) => Maths.CatmullRom(Point(i - 1), Point(i), Point(i + 1), Point(i + 2), t);

    Vector3 Point(int index)
    {
        int count = Transform.ChildCount;
        return Transform.GetChild(IsClosed ? (index % count + count) % count : Math.Clamp(index, 0, count - 1)).Position;
    }
}

/// <summary>A junction of several paths.</summary>
public sealed class SplineNode : Component
{
    [AuthoredRecord]
    public sealed class Connection
    {
        [Authored] public SplineComputer Spline = null!;
        [Authored] public int Point;
    }

    [Authored] public List<Connection> Connections = [];

    public static SplineNode? At(SplineComputer spline, int point) =>
        Scenes.FindAll<SplineNode>().FirstOrDefault(node => node.Connections.Exists(other => ReferenceEquals(other.Spline, spline) && other.Point == point));

    public Connection? Find(SplineComputer spline) => Connections.Find(other => ReferenceEquals(other.Spline, spline));
}
