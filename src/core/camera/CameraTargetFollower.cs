namespace Korvel.Vosk.Core;

public enum UpdatePhase
{
    Frame,
    PhysicsStep,
    AfterFrame,
}

/// <summary>The position of an object that follows a target. A coordinate that is null is copied from the target.</summary>
public sealed class NullableVector3(float? x = null, float? y = null, float? z = null)
{
    public float? X = x, Y = y, Z = z;

    public Vector3 Over(Vector3 position) => new(X ?? position.X, Y ?? position.Y, Z ?? position.Z);

    /// <summary>Returns the follower's next position and rotation, one step closer to the target.</summary>
    internal (Vector3 Position, Quaternion Rotation) Follow(Transform follower, Transform target, Vector3 offset, float step)
    {
        var position = Over(target.Position + offset);
        var rotation = Maths.LookRotation(target.Forward);
        return float.IsInfinity(step) ? (position, rotation)
            : (Maths.MoveToward(follower.Position, position, step), Maths.Lerp(follower.Rotation, rotation, step));
    }
}

/// <summary>A smooth movement of the cameras to a new target. The duration is in seconds.</summary>
public sealed class CameraTransition(Ease easing, float duration)
{
    public Ease Easing = easing;
    public float Duration = duration;
}

/// <summary>The invisible object that all cameras follow.</summary>
public sealed class CameraTargetFollower : Component
{
    public enum EnumFollowType
    {
        INSTANT,
        TOWARDS,
    }

    Transform? _targetTransform;
    bool _isFollow, _ignoreTimeScale;
    NullableVector3 _overwrites = new();
    UpdatePhase _updateMethod;
    float _speed;
    EnumFollowType _followType;
    Engine.Tween? _transition;

    public float DeltaTime
    {
        get
        {
            float scale = TimeService.Instance!.BaseTimeScale;
            if (_updateMethod == UpdatePhase.PhysicsStep)
                return scale * Clock.PhysicsStep;
            return scale * (_ignoreTimeScale ? Clock.UnscaledDeltaTime : Clock.DeltaTime);
        }
    }

    public static CameraTargetFollower CreateTarget() => new SceneObject("TargetFollow").AddComponent<CameraTargetFollower>();

    public void SetTarget(Transform target, bool instantTransition, NullableVector3? overwrites = null, CameraTransition? transition = null)
    {
        _transition?.Kill();
        _targetTransform = target;
        _isFollow = true;
        if (instantTransition)
        {
            Transform.Position = target.Position;
            Transform.Rotation = Maths.LookRotation(target.Forward);
        }
        else if (transition != null && transition.Easing != Ease.Unset)
            StartTransition(transition);
        if (overwrites != null)
            _overwrites = overwrites;
    }

    /// <summary>Moves smoothly to the target's position, and then follows the target.</summary>
    public void StartTransition(CameraTransition transition)
    {
        _isFollow = false;
        _transition = Tweens.Move(Transform, _targetTransform!.Position, transition.Duration)
            .Eased(transition.Easing).OwnedBy(this).OnCompleted(() => _isFollow = true);
    }

    public void ResetTarget()
    {
        _targetTransform = null;
        _overwrites = new();
        _isFollow = false;
    }

    public void SetUpdateMethod(UpdatePhase method, bool ignoreTimeScale) => (_updateMethod, _ignoreTimeScale) = (method, ignoreTimeScale);

    public Transform? GetTarget() => _targetTransform.OrNull();

    public float GetSpeed() => _speed;

    public void SetSpeed(float speed) => _speed = speed;

    public EnumFollowType GetFollowType() => _followType;

    public void SetFollowType(EnumFollowType type) => _followType = type;

    protected override void OnUpdate() => Follow(UpdatePhase.Frame);

    protected override void OnPhysicsStep() => Follow(UpdatePhase.PhysicsStep);

    protected override void OnLateUpdate() => Follow(UpdatePhase.AfterFrame);

    void Follow(UpdatePhase phase)
    {
        if (phase != _updateMethod || !_isFollow || !_targetTransform.IsAlive())
            return;
        float step = _followType == EnumFollowType.TOWARDS ? DeltaTime * _speed : float.PositiveInfinity;
        (Transform.Position, Transform.Rotation) = _overwrites.Follow(Transform, _targetTransform, default, step);
    }
}
