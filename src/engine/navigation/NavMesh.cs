// Walking on flat ground between boxes. Paths go along the corners of obstacles, widened by the walker's radius: exact
// enough for people who run round crates from cover to cover, and cheap, since levels have few obstacles.
using System.Numerics;

namespace Korvel.Engine;

/// <summary>The footprint of something nobody walks through: a turned rectangle on the ground.</summary>
public readonly record struct Footprint(Vector2 Center, Vector2 HalfSize, float Yaw)
{
    /// <summary>Into the frame of the rectangle.</summary>
    internal Vector2 ToLocal(Vector2 point)
    {
        var (sin, cos) = MathF.SinCos(Yaw * Maths.DegreesToRadians);
        var way = point - Center;
        return new(way.X * cos - way.Y * sin, way.X * sin + way.Y * cos);
    }

    internal Vector2 ToWorld(Vector2 local)
    {
        var (sin, cos) = MathF.SinCos(Yaw * Maths.DegreesToRadians);
        return Center + new Vector2(local.X * cos + local.Y * sin, -local.X * sin + local.Y * cos);
    }

    internal bool Crosses(Vector2 from, Vector2 to, float margin)
    {
        var (a, b) = (ToLocal(from), ToLocal(to));
        var (half, way) = (HalfSize + new Vector2(margin), b - a);
        float enter = 0, leave = 1;
        return Clip(a.X, way.X, half.X, ref enter, ref leave) && Clip(a.Y, way.Y, half.Y, ref enter, ref leave) && leave - enter > 1e-4f;

        static bool Clip(float at, float way, float half, ref float enter, ref float leave)
        {
            if (MathF.Abs(way) < 1e-6f)
                return MathF.Abs(at) < half;
            float first = (-half - at) / way, last = (half - at) / way;
            enter = MathF.Max(enter, MathF.Min(first, last));
            leave = MathF.Min(leave, MathF.Max(first, last));
            return enter < leave;
        }
    }
}

/// <summary>The ground of the loaded levels and everything that stands on it.</summary>
public sealed class NavMesh
{
    const float Radius = 0.32f, Clearance = 0.05f;

    readonly List<(object Owner, Footprint Shape)> _obstacles = [];
    readonly List<Vector2> _corners = [];
    bool _cornersOutdated;

    public static NavMesh Current => Host.Current.Store<NavMesh>();

    public void Add(object owner, Footprint shape)
    {
        _obstacles.Add((owner, shape));
        _cornersOutdated = true;
    }

    public void Remove(object owner)
    {
        _obstacles.RemoveAll(obstacle => ReferenceEquals(obstacle.Owner, owner));
        _cornersOutdated = true;
    }

    /// <summary>The corners of the way from one point to another, both included. Goes straight where there is no way.</summary>
    public void FindPath(Vector3 from, Vector3 to, List<Vector3> path)
    {
        path.Clear();
        path.Add(from);
        Vector2 start = new(from.X, from.Z), end = new(to.X, to.Z);
        if (!IsFree(start, end))
            AddCorners(start, end, from.Y, path);
        path.Add(to);
    }

    /// <summary>Whether nothing stands between two points. What one of them stands in does not count: people start and end at covers.</summary>
    bool IsFree(Vector2 from, Vector2 to)
    {
        foreach (var (_, shape) in _obstacles)
            if (shape.Crosses(from, to, Margin(shape, from, to)))
                return false;
        return true;
    }

    static float Margin(in Footprint shape, Vector2 from, Vector2 to)
    {
        // Whoever stands closer to a box than his radius may leave it, but not walk through it.
        float nearest = MathF.Min(Distance(shape, from), Distance(shape, to));
        return MathF.Min(Radius, MathF.Max(nearest - 0.01f, 0));
    }

    static float Distance(in Footprint shape, Vector2 point) =>
        Vector2.Max(Vector2.Abs(shape.ToLocal(point)) - shape.HalfSize, Vector2.Zero).Length();

    void AddCorners(Vector2 start, Vector2 end, float height, List<Vector3> path)
    {
        UpdateCorners();
        int count = _corners.Count;
        var cost = new float[count];
        var before = new int[count];
        var closed = new bool[count];
        for (int i = 0; i < count; i++)
        {
            cost[i] = IsFree(start, _corners[i]) ? Vector2.Distance(start, _corners[i]) : float.MaxValue;
            before[i] = -1;
        }

        int last = -1;
        float best = float.MaxValue;
        while (true)
        {
            int next = -1;
            for (int i = 0; i < count; i++)
                if (!closed[i] && cost[i] < float.MaxValue && (next < 0 || Guess(i) < Guess(next)))
                    next = i;
            if (next < 0 || Guess(next) >= best)
                break;
            closed[next] = true;
            if (IsFree(_corners[next], end))
            {
                (last, best) = (next, Guess(next));
                continue;
            }
            for (int i = 0; i < count; i++)
            {
                float there = cost[next] + Vector2.Distance(_corners[next], _corners[i]);
                if (!closed[i] && there < cost[i] && IsFree(_corners[next], _corners[i]))
                    (cost[i], before[i]) = (there, next);
            }
        }
        int at = path.Count;
        for (; last >= 0; last = before[last])
            path.Insert(at, new(_corners[last].X, height, _corners[last].Y));

        float Guess(int corner) => cost[corner] + Vector2.Distance(_corners[corner], end);
    }

    void UpdateCorners()
    {
        if (!_cornersOutdated)
            return;
        _cornersOutdated = false;
        _corners.Clear();
        foreach (var (_, shape) in _obstacles)
            for (int corner = 0; corner < 4; corner++)
            {
                var sign = new Vector2((corner & 1) * 2 - 1, (corner & 2) - 1);
                var point = shape.ToWorld((shape.HalfSize + new Vector2(Radius + Clearance)) * sign);
                if (!_obstacles.Exists(other => Distance(other.Shape, point) < Radius))
                    _corners.Add(point);
            }
    }
}
