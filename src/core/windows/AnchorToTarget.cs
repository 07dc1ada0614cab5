namespace Korvel.Vosk.Core;

/// <summary>Moves an element of the interface to where an object of the world appears on the screen.</summary>
public class AnchorToTarget : Component
{
    public enum UpdateMode
    {
        UPDATE,
        LATE_UPDATE,
        FIXED_UPDATE,
    }

    [Authored] protected UpdateMode _updateMode;

    /// <summary>Distance on the canvas from the target to the interface element.</summary>
    [Authored] protected Vector3 _anchorOffset;

    /// <summary>Metres from the target to the point that the interface element follows. If the target turns, the point turns with it.</summary>
    [Authored] protected Vector3 _worldLocalOffset;
    [Authored] Transform? _target;

    public Transform? Target => _target;

    /// <summary>Sets the object to follow. If it is null, the interface element stays where it is.</summary>
    public void SetTarget(Transform? target, bool needUpdate = true)
    {
        _target = target;
        if (needUpdate)
            UpdatePosition();
    }

    public void UpdatePosition()
    {
        if (!_target.IsAlive())
            return;
        var point = UI.Canvas.FindPlaceForSign(PointAt(_target));
        ((RectTransform)Transform).AnchoredPosition = new(point.X + _anchorOffset.X, point.Y + _anchorOffset.Y);
    }

    protected virtual Vector3 PointAt(Transform target) => target.Position + Vector3.Transform(_worldLocalOffset, target.Rotation);

    protected override void OnUpdate() => UpdateIn(UpdateMode.UPDATE);

    protected override void OnLateUpdate() => UpdateIn(UpdateMode.LATE_UPDATE);

    protected override void OnPhysicsStep() => UpdateIn(UpdateMode.FIXED_UPDATE);

    void UpdateIn(UpdateMode mode)
    {
        if (mode == _updateMode)
            UpdatePosition();
    }
}

/// <summary>Keeps an interface element beside an object of the world, for example a health bar above the player's head.</summary>
public sealed class UpdatedAnchorToTarget : AnchorToTarget
{
    [Authored] Vector3 _worldOffset;

    public UpdatedAnchorToTarget() => _updateMode = UpdateMode.LATE_UPDATE;

    public void SetWorldLocalOffset(Vector3 offset) => _worldLocalOffset = offset;

    public void SetWorldOffset(Vector3 offset) => _worldOffset = offset;

    protected override Vector3 PointAt(Transform target) => base.PointAt(target) + _worldOffset;
}
