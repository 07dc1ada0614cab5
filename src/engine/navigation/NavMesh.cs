// Finds paths on flat floors, around rectangular obstacles. Walls always block
// a path. People do not: a path leads around them only if the detour is short.

namespace Korvel.Engine;

/// <summary>The area that an obstacle covers: a rotated rectangle, and the heights between which the obstacle stands.</summary>
public readonly record struct Footprint(Vector2 Center, Vector2 HalfSize, float Yaw, float Bottom = 0, float Top = 2)
{
    /// <summary>Returns how far all sides have to move outward until the rectangle reaches a point, or a value below 0 if the point is inside.</summary>
    internal float DistanceTo(Vector2 point)
    {
        var outside = Vector2.Abs(ToLocal(point)) - HalfSize;
        return MathF.Max(outside.X, outside.Y);
    }

    internal Vector2 ToLocal(Vector2 point)
    {
        var (sin, cos) = MathF.SinCos(Yaw * Maths.DegreesToRadians);
        var offset = point - Center;
        return new(offset.X * cos - offset.Y * sin, offset.X * sin + offset.Y * cos);
    }

    internal Vector2 ToWorld(Vector2 local)
    {
        var (sin, cos) = MathF.SinCos(Yaw * Maths.DegreesToRadians);
        return Center + new Vector2(local.X * cos + local.Y * sin, -local.X * sin + local.Y * cos);
    }

    internal bool Crosses(Vector2 from, Vector2 to, float margin)
    {
        var (a, b) = (ToLocal(from), ToLocal(to));
        var (half, direction) = (HalfSize + new Vector2(margin), b - a);
        float enter = 0, leave = 1;
        return Clip(a.X, direction.X, half.X, ref enter, ref leave) && Clip(a.Y, direction.Y, half.Y, ref enter, ref leave) && leave - enter > 1e-4f;

        static bool Clip(float at, float direction, float half, ref float enter, ref float leave)
        {
            if (MathF.Abs(direction) < 1e-6f)
                return MathF.Abs(at) < half;
            float first = (-half - at) / direction, last = (half - at) / direction;
            enter = MathF.Max(enter, MathF.Min(first, last));
            leave = MathF.Min(leave, MathF.Max(first, last));
            return enter < leave;
        }
    }
}

/// <summary>Finds paths around the obstacles in the loaded scenes.</summary>
public sealed class NavMesh
{
    const float Radius = 0.32f, Clearance = 0.05f;

    /// <summary>Height in metres up to which people step over an obstacle.</summary>
    const float Step = 0.3f;

    /// <summary>Height in metres above which people can walk under an obstacle.</summary>
    const float Headroom = 1.7f;

    /// <summary>Metres by which a path may get longer to avoid people.</summary>
    const float LongestDetour = 3;

    readonly List<(object Owner, Footprint Shape)> _walls = [], _people = [];
    readonly Dictionary<(float, float), Floor> _floors = [];
    readonly List<Footprint> _around = [];
    readonly List<Vector2> _nodes = [];
    readonly List<Vector3> _other = [];
    float[] _cost = [];
    int[] _before = [];
    bool[] _closed = [];

    public static NavMesh Current => Host.Current.Store<NavMesh>();

    /// <param name="isPerson">True for a person, false for a wall. Paths can lead through people, but not through walls.</param>
    public void Add(object owner, Footprint shape, bool isPerson = false)
    {
        (isPerson ? _people : _walls).Add((owner, shape));
        if (isPerson)
            Walkers.ForEach(walker => walker.GoRound(shape));
        else
            _floors.Clear();
    }

    public void Remove(object owner)
    {
        _people.RemoveAll(obstacle => ReferenceEquals(obstacle.Owner, owner));
        if (_walls.RemoveAll(obstacle => ReferenceEquals(obstacle.Owner, owner)) > 0)
            _floors.Clear();
    }

    /// <summary>Fills the path with its corners, including both ends. If the destination cannot be reached, returns false, and the path ends near it.</summary>
    public bool FindPath(Vector3 from, Vector3 to, List<Vector3> path)
    {
        var floor = FloorBetween(MathF.Min(from.Y, to.Y), MathF.Max(from.Y, to.Y));
        _around.Clear();
        bool isWay = Search(floor, from, to, path);
        foreach (var (_, shape) in _people)
            if (floor.IsBlockedBy(shape) && shape.DistanceTo(new(from.X, from.Z)) > 0 && shape.DistanceTo(new(to.X, to.Z)) > 0)
                _around.Add(shape);
        if (!isWay || _around.Count == 0 || IsFreeOfPeople(path))
            return isWay;
        if (Search(floor, from, to, _other) && Length(_other) <= Length(path) + LongestDetour)
        {
            path.Clear();
            path.AddRange(_other);
        }
        return true;
    }

    /// <summary>All active agents, even those that are not walking.</summary>
    internal List<NavAgent> Walkers { get; } = [];

    /// <summary>Whether a person has enough space at the first point and can walk straight to the second.</summary>
    internal bool IsOpenTo(Vector3 at, Vector3 to)
    {
        var walls = FloorBetween(MathF.Min(at.Y, to.Y), MathF.Max(at.Y, to.Y)).Walls;
        return IsOpen(walls, new(at.X, at.Z)) && IsFree(walls, new(at.X, at.Z), new(to.X, to.Z));
    }

    static float Length(List<Vector3> path)
    {
        float length = 0;
        for (int i = 1; i < path.Count; i++)
            length += Vector3.Distance(path[i - 1], path[i]);
        return length;
    }

    bool IsFreeOfPeople(List<Vector3> path)
    {
        for (int i = 1; i < path.Count; i++)
            if (!IsFree(_around, new(path[i - 1].X, path[i - 1].Z), new(path[i].X, path[i].Z)))
                return false;
        return true;
    }

    /// <summary>Finds the shortest path around the walls of a floor and the people in <see cref="_around"/>.</summary>
    bool Search(Floor floor, Vector3 from, Vector3 to, List<Vector3> path)
    {
        path.Clear();
        path.Add(from);
        Vector2 start = new(from.X, from.Z), end = new(to.X, to.Z);
        if (IsFree(start, end))
        {
            path.Add(to);
            return true;
        }
        _nodes.Clear();
        _nodes.AddRange(floor.Corners);
        foreach (var shape in _around)
            AddCorners(shape, _nodes);
        int count = _nodes.Count;
        if (_cost.Length < count)
        {
            _cost = new float[count];
            _before = new int[count];
            _closed = new bool[count];
        }
        for (int i = 0; i < count; i++)
        {
            bool isOpen = IsOpen(_around, _nodes[i]);
            if (i >= floor.Corners.Count)
                isOpen &= IsOpen(floor.Walls, _nodes[i]);           // the nodes from floor.Corners are never inside a wall
            _closed[i] = !isOpen;
            _cost[i] = !_closed[i] && IsFree(start, _nodes[i]) ? Vector2.Distance(start, _nodes[i]) : float.MaxValue;
            _before[i] = -1;
        }

        int last = -1, nearest = -1;
        float best = float.MaxValue, least = Vector2.Distance(start, end);
        while (true)
        {
            int next = -1;
            for (int i = 0; i < count; i++)
            {
                bool isReached = !_closed[i] && _cost[i] < float.MaxValue;
                if (!isReached)
                    continue;
                if (next < 0 || Guess(i) < Guess(next))
                    next = i;
            }
            if (next < 0 || Guess(next) >= best)
                break;
            _closed[next] = true;
            float left = Vector2.Distance(_nodes[next], end);
            if (left < least)
                (nearest, least) = (next, left);
            if (IsFree(_nodes[next], end))
            {
                (last, best) = (next, Guess(next));
                continue;
            }
            for (int i = 0; i < count; i++)
            {
                float there = _cost[next] + Vector2.Distance(_nodes[next], _nodes[i]);
                if (!_closed[i] && there < _cost[i] && Connects(next, i))
                    (_cost[i], _before[i]) = (there, next);
            }
        }
        for (int at = last >= 0 ? last : nearest; at >= 0; at = _before[at])
            path.Insert(1, new(_nodes[at].X, from.Y, _nodes[at].Y));
        if (last >= 0)
            path.Add(to);
        return last >= 0;

        float Guess(int node) => _cost[node] + Vector2.Distance(_nodes[node], end);

        bool IsFree(Vector2 a, Vector2 b) => NavMesh.IsFree(floor.Walls, a, b) && NavMesh.IsFree(_around, a, b);

        bool Connects(int a, int b)
        {
            bool areCornersOfWalls = a < floor.Corners.Count && b < floor.Corners.Count;
            if (!areCornersOfWalls)
                return IsFree(_nodes[a], _nodes[b]);
            return floor.Connects(a, b) && NavMesh.IsFree(_around, _nodes[a], _nodes[b]);
        }
    }

    /// <summary>Whether no obstacle is between two points. An obstacle that contains one of the points does not count.</summary>
    static bool IsFree(List<Footprint> shapes, Vector2 from, Vector2 to)
    {
        foreach (var shape in shapes)
            if (Blocks(shape, from, to))
                return false;
        return true;
    }

    /// <summary>Whether an obstacle blocks a straight path. A person who already stands too close can still walk away.</summary>
    internal static bool Blocks(in Footprint shape, Vector2 from, Vector2 to)
    {
        float nearest = MathF.Min(shape.DistanceTo(from), shape.DistanceTo(to));
        return nearest > 0 && shape.Crosses(from, to, Math.Clamp(nearest - 0.01f, 0, Radius));
    }

    static bool IsOpen(List<Footprint> shapes, Vector2 point)
    {
        foreach (var shape in shapes)
            if (shape.DistanceTo(point) < Radius)
                return false;
        return true;
    }

    static void AddCorners(in Footprint shape, List<Vector2> corners)
    {
        for (int corner = 0; corner < 4; corner++)
            corners.Add(shape.ToWorld((shape.HalfSize + new Vector2(Radius + Clearance)) * new Vector2((corner & 1) * 2 - 1, (corner & 2) - 1)));
    }

    Floor FloorBetween(float lowest, float highest)
    {
        var key = (MathF.Round(lowest, 1), MathF.Round(highest, 1));
        if (!_floors.TryGetValue(key, out var floor))
            _floors.Add(key, floor = new(key.Item1, key.Item2, _walls));
        return floor;
    }

    /// <summary>The walls that block people on one floor, and the corners around which paths can lead.</summary>
    sealed class Floor
    {
        readonly float _lowest, _highest;

        /// <summary>For each pair of corners, whether a person can walk straight from one to the other: 0 not checked yet, 1 yes, 2 no.</summary>
        readonly byte[] _free;

        public Floor(float lowest, float highest, List<(object Owner, Footprint Shape)> walls)
        {
            (_lowest, _highest) = (lowest, highest);
            foreach (var (_, shape) in walls)
                if (IsBlockedBy(shape))
                    Walls.Add(shape);
            foreach (var shape in Walls)
                AddCorners(shape, Corners);
            Corners.RemoveAll(corner => !IsOpen(Walls, corner));
            _free = new byte[Corners.Count * Corners.Count];
        }

        public List<Footprint> Walls { get; } = [];

        public List<Vector2> Corners { get; } = [];

        public bool IsBlockedBy(in Footprint shape) => shape.Top > _highest + Step && shape.Bottom < _lowest + Headroom;

        public bool Connects(int a, int b)
        {
            ref byte known = ref _free[Math.Max(a, b) * Corners.Count + Math.Min(a, b)];
            if (known == 0)
                known = IsFree(Walls, Corners[a], Corners[b]) ? (byte)1 : (byte)2;
            return known == 1;
        }
    }
}
