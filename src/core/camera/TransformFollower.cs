namespace Korvel.Vosk.Core;

public enum EnumFollowMode
{
    POSITION,
    ROTATION,
    POSITION_AND_ROTATION,
}

public enum EnumFollowType
{
    INSTANT,
    TOWARDS,
}

/// <summary>Makes its object copy the position or rotation of a target, or both.</summary>
public sealed class TransformFollower : Component
{
    public enum UpdateType
    {
        Update,
        LateUpdate,
        FixedUpdate,
        Manual,
    }

    [Authored] Transform? _target;
    [Authored] UpdateType _updateType;
    [Authored] EnumFollowMode _followMode;
    [Authored] EnumFollowType _followType;
    [Authored] bool _isFollow;
    [Authored] Vector3 _worldOffset;
    [Authored] bool _ignoreTimeScale;
    [Authored] float _speed;

    NullableVector3 _overwrites = new();

    float DeltaTime
    {
        get
        {
            var time = TimeService.Instance!;
            if (_updateType == UpdateType.FixedUpdate)
                return time.FixedDeltaTime;
            return _ignoreTimeScale ? time.UnscaledDeltaTime : time.DeltaTime;
        }
    }

    public static TransformFollower CreateTarget() => new SceneObject("TargetFollow").AddComponent<TransformFollower>();

    public Transform? GetTarget() => _target.OrNull();

    public float GetSpeed() => _speed;

    public void SetSpeed(float speed) => _speed = speed;

    public EnumFollowType GetFollowType() => _followType;

    public void SetFollowType(EnumFollowType type) => _followType = type;

    public void SetFollowMode(EnumFollowMode mode) => _followMode = mode;

    public void SetWorldOffset(Vector3 offset) => _worldOffset = offset;

    public void SetUpdateType(UpdateType type, bool ignoreTimeScale) => (_updateType, _ignoreTimeScale) = (type, ignoreTimeScale);

    public void SetTarget(Transform target, bool instantTransition, NullableVector3? overwrites = null)
    {
        _target = target;
        if (instantTransition)
            MoveTo(target.Position, Maths.LookRotation(target.Forward));
        if (overwrites != null)
            _overwrites = overwrites;
        _isFollow = true;
    }

    public void ResetTarget()
    {
        _target = null;
        _overwrites = new();
        _isFollow = false;
    }

    protected override void OnUpdate() => Follow(UpdateType.Update);

    protected override void OnLateUpdate() => Follow(UpdateType.LateUpdate);

    protected override void OnPhysicsStep() => Follow(UpdateType.FixedUpdate);

    void Follow(UpdateType loop)
    {
        if (loop != _updateType || !_isFollow || !_target.IsAlive())
            return;
        float step = _followType == EnumFollowType.TOWARDS ? _speed * DeltaTime : float.PositiveInfinity;
        var (position, rotation) = _overwrites.Follow(Transform, _target, _worldOffset, step);
        MoveTo(position, rotation);
    }

    void MoveTo(Vector3 position, Quaternion rotation)
    {
        if (_followMode != EnumFollowMode.ROTATION)
            Transform.Position = position;
        if (_followMode != EnumFollowMode.POSITION)
            Transform.Rotation = rotation;
    }
}
