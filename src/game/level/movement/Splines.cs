// Ways through a level that vehicles and drones ride on.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct DTPath
{
    public SplineComputer? Spline;
}

/// <summary>Where paths meet.</summary>
public struct DTPathConnector
{
    public SplineNode? Node;
}

public struct DTPathFollower
{
    /// <summary>Units a second by which the speed changes in a second, however many frames that has.</summary>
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

    /// <summary>Returns the rotation that looks along the path and stays level.</summary>
    public readonly Quaternion GetPathRotation() =>
        Maths.LookRotation((Follower!.spline!.ForwardAt(Follower.Percent) * Follower.Direction).WithY(0));

    /// <summary>One frame's way; a new speed is reached bit by bit.</summary>
    public void Move(float speed)
    {
        _currentSpeed = Maths.MoveToward(_currentSpeed ?? speed, speed + AdditionalSpeed, Acceleration * Clock.DeltaTime);
        Follower!.Move(_currentSpeed.Value * Clock.DeltaTime);
    }

    /// <summary>One frame's way to the spot beside a point, and so many units further. Always ahead, around the end if need be.</summary>
    public readonly void MoveTo(Vector3 targetPoint, float offset, float speed)
    {
        if (_splineLength <= 0)
            return;
        const float here = 1e-5f;           // who has arrived around the end stands a trifle beyond the goal
        float goal = offset / _splineLength + Follower!.spline!.Project(targetPoint), current = Follower.Percent;
        if (goal > 1 || goal == 1 && (Follower.spline.IsClosed || Follower.Wrap == SplineFollower.WrapMode.Loop))
            goal--;                         // the end of a ring is its beginning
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
        : throw new ArgumentOutOfRangeException(nameof(index), $"There is no path {index} among {Paths.Count}");
}

[AuthoredRecord]
public struct Drivable
{
    Entity _pilot;

    [Authored, NotForScripts] public SceneObject? PilotObject;

    /// <summary>Looked up once, as soon as the pilot has an entity.</summary>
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
