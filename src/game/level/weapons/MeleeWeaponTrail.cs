// The trail behind a blade: a smooth ribbon between the paths of its base and its tip.
namespace Korvel.Vosk;

public sealed class MeleeWeaponTrail : Component
{
    public readonly record struct Point(double timeCreated, Vector3 basePosition, Vector3 tipPosition);

    /// <summary>Lists of points that trails reuse, so that a new trail does not allocate.</summary>
    public sealed class Shared
    {
        const int INIT_POINTS_COUNT = 256;

        internal bool busy;
        internal readonly List<Point> points = new(INIT_POINTS_COUNT), smoothedPoints = new(INIT_POINTS_COUNT);
        internal readonly List<Vector3> smoothBaseList = new(INIT_POINTS_COUNT), smoothTipList = new(INIT_POINTS_COUNT);
        internal readonly Vector3[] tmpPoints4 = new Vector3[4];

        public void Reset()
        {
            points.Clear();
            smoothedPoints.Clear();
            smoothBaseList.Clear();
            smoothTipList.Clear();
        }
    }

    sealed class Pool
    {
        public readonly List<Shared> All = [];
    }

    [Authored] bool _emit = true, _use = true, _autoDestruct;

    /// <summary>Seconds until the trail stops following the blade. If 0, it never stops.</summary>
    [Authored] float _emitTime;
    [Authored] float _lifeTime = 1, _minVertexDistance = 0.1f, _maxVertexDistance = 10, _maxAngle = 3;

    /// <summary>If this color is fully transparent, the trail is white and fades out.</summary>
    [Authored] Color _color = Color.Clear;
    [Authored] int subdivisions = 4;
    [Authored] Material? _material;
    [Authored] Transform _base = null!, _tip = null!;

    SceneObject? _trailObject;
    Ribbon? _ribbon;
    Shared? _shared;
    Vector3 _lastPosition;

    public bool Emit { set => _emit = value; }

    public bool Use { set => _use = value; }

    public float trail_length => Vector3.Distance(_base.Position, _tip.Position);

    public void SetColor(Color color) => _color = color;

    public void ClearColor() => _color = Color.Clear;

    public static Shared RequestShared()
    {
        var pool = Host.Current.Store<Pool>().All;
        var free = pool.Find(shared => !shared.busy);
        if (free == null)
            pool.Add(free = new());
        free.busy = true;
        return free;
    }

    public static void ReleaseShared(Shared shared)
    {
        shared.busy = false;
        shared.Reset();
    }

    /// <summary>Calculates a smooth curve through all nodes and adds its points to "result". "slices" is the number of points between two nodes.</summary>
    public static void ApplyCatmullRom(List<Vector3> result, Vector3[] nodes, int slices, bool loop)
    {
        if (nodes.Length < 2)
            return;
        result.Add(nodes[0]);
        int last = nodes.Length - 1;
        for (int i = 0; i < (loop ? nodes.Length : last); i++)
            for (int s = 1; s <= slices + 1; s++)
                result.Add(CatmullRom(At(i - 1), At(i), At(i + 1), At(i + 2), s, slices + 1));

        Vector3 At(int index) => loop ? nodes[(index + nodes.Length) % nodes.Length] : nodes[Math.Clamp(index, 0, last)];
    }

    public static Vector3 CatmullRom(Vector3 previous, Vector3 start, Vector3 end, Vector3 next, float elapsedTime, float duration) =>
        Maths.CatmullRom(previous, start, end, next, elapsedTime / duration);

    protected override void OnEnabled()
    {
        _lastPosition = Transform.Position;
        _trailObject = new SceneObject("Trail");
        _ribbon = _trailObject.AddComponent<Ribbon>();
        _ribbon.Material = _material;
        _shared = RequestShared();
    }

    protected override void OnDisabled()
    {
        if (_trailObject.IsAlive())
            Destroy(_trailObject);
        if (_shared != null)
            ReleaseShared(_shared);
        _trailObject = null;
        _ribbon = null;
        _shared = null;
    }

    protected override void OnUpdate()
    {
        if (!_use || _shared is not { } shared)
            return;
        CountDown();
        if (!_emit && shared.points.Count == 0 && _autoDestruct)
            Destroy(Object);
        if (_emit)
            Follow(shared);
        double oldest = Clock.Time - _lifeTime;
        shared.points.RemoveAll(point => point.timeCreated < oldest);
        shared.smoothedPoints.RemoveAll(point => point.timeCreated < oldest);
        Show(shared.smoothedPoints);
    }

    void CountDown()
    {
        if (!_emit || _emitTime == 0)
            return;
        _emitTime -= Clock.DeltaTime;
        if (_emitTime == 0)
            _emitTime = -1;
        _emit = _emitTime >= 0;
    }

    /// <summary>Adds a point to the trail if the blade has moved far enough. Otherwise, the last point moves with the blade.</summary>
    void Follow(Shared shared)
    {
        var (points, smoothed) = (shared.points, shared.smoothedPoints);
        var here = new Point(Clock.Time, _base.Position, _tip.Position);
        if (!NeedsPoint(points))
        {
            if (points.Count > 0)
                points[^1] = here with { timeCreated = points[^1].timeCreated };
            if (smoothed.Count > 0)
                smoothed[^1] = here with { timeCreated = smoothed[^1].timeCreated };
            return;
        }
        _lastPosition = Transform.Position;
        for (int i = points.Count == 0 ? subdivisions : 0; i <= subdivisions; i++)
            smoothed.Add(here);
        points.Add(here);
        if (points.Count >= 4)
            Smooth(shared);
    }

    bool NeedsPoint(List<Point> points)
    {
        float distance = Vector3.DistanceSquared(_lastPosition, Transform.Position);
        if (distance <= _minVertexDistance * _minVertexDistance)
            return false;
        if (points.Count < 3 || distance > _maxVertexDistance * _maxVertexDistance)
            return true;
        return Maths.Angle(points[^2].tipPosition - points[^3].tipPosition, points[^1].tipPosition - points[^2].tipPosition) > _maxAngle;
    }

    void Smooth(Shared shared)
    {
        var points = shared.points;
        var smoothed = shared.smoothedPoints;
        var nodes = shared.tmpPoints4;
        Draw(shared.smoothTipList, tip: true);
        Draw(shared.smoothBaseList, tip: false);
        int count = shared.smoothTipList.Count;
        for (int i = 0; i < count; i++)
        {
            int at = smoothed.Count - count + i;
            double time = points[^4].timeCreated + (points[^1].timeCreated - points[^4].timeCreated) * i / count;
            if (at >= 0)
                smoothed[at] = new(time, shared.smoothBaseList[i], shared.smoothTipList[i]);
        }

        void Draw(List<Vector3> curve, bool tip)
        {
            for (int i = 0; i < 4; i++)
                nodes[i] = tip ? points[points.Count - 4 + i].tipPosition : points[points.Count - 4 + i].basePosition;
            curve.Clear();
            ApplyCatmullRom(curve, nodes, subdivisions, loop: false);
        }
    }

    void Show(List<Point> smoothed)
    {
        _ribbon!.Clear();
        if (smoothed.Count < 2)
            return;
        foreach (var point in smoothed)
        {
            float left = 1 - Maths.Clamp01((float)(Clock.Time - point.timeCreated) / _lifeTime);
            _ribbon.Add(point.basePosition, point.tipPosition, _color.A != 0 ? _color : new(left, left, left, left));
        }
    }
}
