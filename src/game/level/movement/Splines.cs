// Paths through a level for vehicles and drones.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

public struct DTPath
{
    public SplineComputer? Spline;
}

/// <summary>Place of a path among the paths of its stage.</summary>
public struct Order
{
    public int Index;
}

public struct DTPathConnector
{
    public SplineNode? Node;
}

public struct DTPathFollower
{
    /// <summary>In metres per second squared.</summary>
    const float Acceleration = 6;

    float _splineLength;
    float? _currentSpeed;

    public SplineFollower? Follower;
    public float AdditionalSpeed;

    public readonly Vector2 MotionOffsetPosition
    {
        get => Follower!.Offset;
        set => Follower!.Offset = value;
    }

    public readonly Vector3 MotionOffsetRotation
    {
        get => Follower!.Turn;
        set => Follower!.Turn = value;
    }

    /// <summary>Returns the horizontal direction in which the object moves along its path, as a rotation.</summary>
    public readonly Quaternion GetPathRotation() =>
        Maths.LookRotation((Follower!.spline!.ForwardAt(Follower.Percent) * Follower.Direction).WithY(0));

    /// <summary>Moves the object for one frame. Its speed changes gradually.</summary>
    public void Move(float speed)
    {
        _currentSpeed = Maths.MoveToward(_currentSpeed ?? speed, speed + AdditionalSpeed, Acceleration * Clock.DeltaTime);
        Follower!.Move(_currentSpeed.Value * Clock.DeltaTime);
    }

    /// <summary>Moves the object forward for one frame. The object stops when it is "offset" metres past targetPoint.</summary>
    public readonly void MoveTo(Vector3 targetPoint, float offset, float speed)
    {
        if (_splineLength <= 0)
            return;
        // Rounding errors can put an object a little past its goal. The object must not go round the whole path because of them.
        const float here = 1e-5f;
        float goal = offset / _splineLength + Follower!.spline!.Project(targetPoint), current = Follower.Percent;
        bool isPastEnd = Follower.IsRing ? goal >= 1 : goal > 1;
        if (isPastEnd)
            goal--;                         // on a closed path, 1.2 is the same place as 0.2
        if (current > goal + here)
            goal++;
        float next = Maths.MoveToward(current, goal, speed / _splineLength * Clock.DeltaTime);
        Follower.SetPercent(next > 1 ? next - 1 : next);
    }

    public void SetSpline(SplineComputer? spline)
    {
        Follower!.spline = spline;
        _splineLength = spline.IsAlive() ? spline.Length : 0;
    }

    public readonly void SetFollowState(bool isFollow) => Follower!.IsFollowing = isFollow;

    public readonly bool HasSpline() => Follower!.spline.IsAlive();
}

public struct AssignedDTPaths
{
    public Korvel.HList<Entity> Paths;

    public readonly Entity Get(int index) => index >= 0 && index < Paths.Count ? Paths[index]
        : throw new ArgumentOutOfRangeException(nameof(index), $"There is no path {index}; the unit has {Paths.Count} paths");
}

[AuthoredRecord]
public struct Drivable
{
    Entity _pilot;

    [Authored, NotForScripts] public SceneObject? PilotObject;

    /// <summary>The entity of PilotObject. Empty until PilotObject has one.</summary>
    public Entity Pilot
    {
        get
        {
            if (_pilot.SameAs(default) && PilotObject!.GetComponent<Korvel.Vosk.EntityConversion.EntityProvider>() is { } provider)
                _pilot = provider.Entity;
            return _pilot;
        }
    }
}

public struct Wheels
{
    public Korvel.HList<Transform> Transforms;
}
