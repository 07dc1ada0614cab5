// Ways through a level that vehicles and drones ride on.
using Korvel.Vosk.Bindings;

namespace ecs;

public partial struct DTPathFollower
{
    /// <summary>How much the distance of one call may differ from that of the last, in units a second.</summary>
    const float SpeedChange = 0.1f;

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

    /// <summary>Level, the way it goes.</summary>
    public readonly Quaternion GetPathRotation() =>
        Maths.LookRotation((Follower!.spline!.ForwardAt(Follower.Percent) * Follower.Direction).WithY(0));

    /// <summary>One frame's way; a new speed is reached bit by bit.</summary>
    public void Move(float speed)
    {
        float time = Clock.DeltaTime;
        _currentSpeed = Maths.MoveToward(_currentSpeed ?? speed * time, (speed + AdditionalSpeed) * time, SpeedChange * time);
        Follower!.Move(_currentSpeed.Value);
    }

    /// <summary>One frame's way to the place beside a point, and so many units further. Always ahead, around the end if need be.</summary>
    public readonly void MoveTo(Vector3 targetPoint, float offset, float speed)
    {
        if (_splineLength <= 0)
            return;
        float goal = offset / _splineLength + Follower!.spline!.Project(targetPoint), current = Follower.Percent;
        if (current > goal)
            goal++;
        Follower.SetPercent(Maths.MoveToward(current, goal, speed / _splineLength * Clock.DeltaTime) % 1);
    }

    public void SetSpline(SplineComputer? spline)
    {
        Follower!.spline = spline;
        _splineLength = spline.IsAlive() ? spline.Length : 0;
    }

    public readonly void SetFollowState(bool isFollow) => Follower!.IsFollowing = isFollow;

    public readonly bool HasSpline() => Follower!.spline.IsAlive();
}

/// <summary>Where enemies appear.</summary>
[AuthoredRecord]
public partial struct Spawner
{
    [Authored] public SpawnerCollider? _spawnCollider;

    public readonly Vector3 GetRandomPointOnCollider() => _spawnCollider!.GetPointOnCollider();

    /// <summary>A new object at such a point.</summary>
    public readonly Transform GetTransformOnCollider() => new SceneObject("Spawn point") { Transform = { Position = _spawnCollider!.GetPointOnCollider() } }.Transform;
}

public abstract class SpawnerCollider : Component
{
    public abstract Vector3 GetPointOnCollider();
}

/// <summary>A flat area, drawn upright: what is up in it is ahead on the ground.</summary>
public sealed class SpawnerBox2DCollider : SpawnerCollider
{
    [Authored] Vector2 _size = Vector2.One, _offset;

    public override Vector3 GetPointOnCollider()
    {
        var point = Transform.ToWorldPoint(new(_offset + _size * new Vector2(Dice.Float(-0.5f, 0.5f), Dice.Float(-0.5f, 0.5f)), 0));
        return new(point.X, 0, point.Y);
    }
}

public sealed class SpawnerBoxCollider : SpawnerCollider
{
    [Authored] BoxCollider _collider = null!;

    public override Vector3 GetPointOnCollider() => _collider.GetRandomPoint();
}
