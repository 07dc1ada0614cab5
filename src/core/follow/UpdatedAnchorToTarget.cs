namespace Korvel.Vosk.Core;

/// <summary>Keeps an element of the canvas over something in the world, also when that lies behind the camera.</summary>
public sealed class UpdatedAnchorToTarget : Component
{
    public enum UpdateMode
    {
        UPDATE,
        LATE_UPDATE,
        FIXED_UPDATE,
    }

    [Authored] UpdateMode _updateMode = UpdateMode.LATE_UPDATE;
    [Authored] Vector3 _anchorOffset, _worldLocalOffset, _worldOffset;
    [Authored] Transform? _target;

    public void SetTarget(Transform? target, bool needUpdate)
    {
        _target = target;
        if (needUpdate)
            UpdatePosition();
    }

    public void SetWorldLocalOffset(Vector3 offset) => _worldLocalOffset = offset;

    public void SetWorldOffset(Vector3 offset) => _worldOffset = offset;

    public void UpdatePosition()
    {
        if (!_target.IsAlive())
            return;
        var point = UI.Canvas.WorldToCanvasPosition(_target.Position + Vector3.Transform(_worldLocalOffset, _target.Rotation) + _worldOffset);
        ((RectTransform)Transform).AnchoredPosition = new(point.X + _anchorOffset.X, point.Y + _anchorOffset.Y);
    }

    protected override void OnUpdate() => UpdateIn(UpdateMode.UPDATE);

    protected override void OnLateUpdate() => UpdateIn(UpdateMode.LATE_UPDATE);

    protected override void OnPhysicsStep() => UpdateIn(UpdateMode.FIXED_UPDATE);

    void UpdateIn(UpdateMode mode)
    {
        if (mode == _updateMode)
            UpdatePosition();
    }
}
