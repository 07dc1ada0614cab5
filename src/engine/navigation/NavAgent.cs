namespace Korvel.Engine;

/// <summary>Moves its object to <see cref="Destination"/>, around walls and people.</summary>
public sealed class NavAgent : Component
{
    /// <summary>Metres ahead of an agent within which it steps aside for others.</summary>
    const float LookAhead = 3.5f;

    /// <summary>Metres to the left and right of an agent within which others are in its way.</summary>
    const float LookAside = 1;

    /// <summary>Metres per second to the left or right, while an agent steps aside.</summary>
    const float SideSpeed = 2;

    readonly List<Vector3> _path = [];
    int _next;
    Vector3 _destination;

    [Authored] public float Speed = 4, Acceleration = 20, TurningSpeed = 540, StoppingDistance;
    [Authored] public bool BrakesAtEnd = true, TurnsObject = true;

    public Vector3 Velocity { get; set; }

    public bool StandsOnGround => IsActiveAndEnabled;

    public bool HasPath => _next < _path.Count;

    public IReadOnlyList<Vector3> Path => _path;

    public Vector3 Destination
    {
        get => _destination;
        set
        {
            _destination = value;
            NavMesh.Current.FindPath(Transform.Position, value, _path);
            _next = 1;
        }
    }

    public float RemainingDistance
    {
        get
        {
            float length = 0;
            var from = Transform.Position;
            for (int i = _next; i < _path.Count; i++)
            {
                length += Vector3.Distance(from, _path[i]);
                from = _path[i];
            }
            return length;
        }
    }

    public void Stop()
    {
        _path.Clear();
        _next = 0;
        Velocity = Vector3.Zero;
    }

    /// <summary>Plans a new path if this person blocks the current one.</summary>
    internal void GoRound(in Footprint person)
    {
        var from = Transform.Position;
        for (int i = _next; i < _path.Count; i++)
        {
            if (NavMesh.Blocks(person, new(from.X, from.Z), new(_path[i].X, _path[i].Z)))
            {
                Destination = _destination;
                return;
            }
            from = _path[i];
        }
    }

    protected internal override void OnEnabled() => NavMesh.Current.Walkers.Add(this);

    protected internal override void OnDisabled()
    {
        NavMesh.Current.Walkers.Remove(this);
        Stop();
    }

    protected internal override void OnUpdate()
    {
        float time = Clock.DeltaTime;
        if (!HasPath || time <= 0)
            return;
        float left = RemainingDistance - StoppingDistance;
        if (left <= 0.001f)
        {
            Stop();
            return;
        }
        float speed = MathF.Min(Speed, Velocity.Length() + Acceleration * time);
        if (BrakesAtEnd)
            speed = MathF.Min(speed, MathF.Max(MathF.Sqrt(2 * Acceleration * left), 0.2f));
        float step = MathF.Min(speed * time, left);
        var position = Transform.Position;
        var before = position;
        while (step > 0 && _next < _path.Count)
        {
            float distance = Vector3.Distance(position, _path[_next]);
            position = Maths.MoveToward(position, _path[_next], step);
            step -= distance;
            if (step >= 0)
                _next++;
        }
        Velocity = (position - before) / time;
        var ahead = (position - before).WithY(0);
        Transform.Position = left > LookAhead && ahead != default ? StepAside(position, ahead.Normalized(), time) : position;
        if (TurnsObject && ahead.LengthSquared() > 1e-8f)
            Transform.Rotation = Maths.RotateToward(Transform.Rotation, Maths.LookRotation(ahead), TurningSpeed * time);
    }

    Vector3 StepAside(Vector3 position, Vector3 ahead, float time)
    {
        var right = new Vector3(ahead.Z, 0, -ahead.X);
        foreach (var other in NavMesh.Current.Walkers)
        {
            var offset = other.Transform.Position - position;
            float side = Vector3.Dot(offset, right);
            bool isFarAway = Vector3.Dot(offset, ahead) is < 0 or > LookAhead || MathF.Abs(side) > LookAside || MathF.Abs(offset.Y) > 1;
            if (ReferenceEquals(other, this) || !other.HasPath || isFarAway)
                continue;
            foreach (float to in side > 0 ? (ReadOnlySpan<float>)[-1, 1] : [1, -1])
            {
                var aside = position + right * (to * SideSpeed * time);
                if (_next >= _path.Count || !NavMesh.Current.IsOpenTo(aside, _path[_next]))
                    continue;
                if (_next + 1 < _path.Count && NavMesh.Current.IsOpenTo(aside, _path[_next + 1]))
                    _next++;                        // this corner is no longer on the way
                return aside;
            }
        }
        return position;
    }
}
