namespace Korvel.Vosk;

/// <summary>A small stage with its own camera, far from every place: one thing turns on it, and follows the finger.</summary>
public sealed class PreviewContainer : Component
{
    const float SecondsOfTurn = 5;

    [Authored] Camera _camera = null!;
    [Authored] ItemPreviewer _previewer = null!;
    [Authored] float _dragRotateMultiplier = 0.4f;
    [Authored] bool _autoRotate = true, _dragHorizontal = true, _dragVertical;

    Vector2 _startMouse;
    Quaternion _startRot;
    Tween? _rotating;
    bool _isDrag;

    public RenderTexture Picture { get; } = new(900, 560);

    public ItemPreviewer Previewer => _previewer;

    public Camera Camera => _camera;

    static Vector2 Finger => new(Pointer.Current.Position.X, Pointer.Current.Position.Y);

    public void SetAutoRotate(bool autoRotate)
    {
        _autoRotate = autoRotate;
        SetRotation();
    }

    public void StartDrag()
    {
        if (!_dragHorizontal && !_dragVertical)
            return;
        _rotating?.Kill();
        (_startMouse, _startRot, _isDrag) = (Finger, _previewer.Transform.LocalRotation, true);
    }

    /// <summary>It turns back to where it was taken, and goes on.</summary>
    public void StopDrag()
    {
        if (!_isDrag)
            return;
        _isDrag = false;
        var from = _previewer.Transform.LocalRotation;
        Turn(Tweens.Float(0, 1, 1, part => _previewer.Transform.LocalRotation = Quaternion.Slerp(from, _startRot, part)).Eased(Ease.InOutCubic));
    }

    /// <summary>Shows the front for a moment, then turns.</summary>
    public void ResetRotation()
    {
        _isDrag = false;
        _previewer.Transform.LocalRotation = Quaternion.Identity;
        Turn(Tweens.Later(0.3f, static () => { }));
    }

    protected override void OnCreated() => _camera.Target = Picture;

    protected override void OnFirstRun() => SetRotation();

    protected override void OnUpdate()
    {
        if (!_isDrag)
            return;
        var way = (_startMouse - Finger) * _dragRotateMultiplier;
        _previewer.Transform.LocalRotation = Maths.FromEuler(new(_dragVertical ? way.Y : 0, _dragHorizontal ? way.X : 0, 0)) * _startRot;
    }

    protected override void OnDestroyed() => Tweens.KillAll(this);

    void Turn(Tween first)
    {
        _rotating?.Kill();
        _rotating = first.OwnedBy(this).OnCompleted(SetRotation);
    }

    void SetRotation()
    {
        _rotating?.Kill();
        if (!_autoRotate)
            return;
        var from = _previewer.Transform.LocalRotation;
        _rotating = Tweens.Float(0, 360, SecondsOfTurn, angle => _previewer.Transform.LocalRotation = Maths.FromEuler(new(0, angle, 0)) * from)
            .Eased(Ease.Linear).Looped().OwnedBy(this);
    }
}

/// <summary>Holds the model of an item.</summary>
public sealed class ItemPreviewer : Component
{
    SceneObject? _previewObject;

    public void ChangeItem(Item item)
    {
        if (item.Equipment is not { } proto)
            throw new Exception("ItemPreviewer: invalid type for item config " + item.Conf?.GetType().FullName);
        if (_previewObject.IsAlive())
            DestroyNow(_previewObject);
        _previewObject = Assets.Create<SceneObject>(proto.preview_path.Length > 0 ? proto.preview_path : proto.prefab, Transform);
        _previewObject.SetLayer(Layers.IndexOf("Item preview"));
    }

    public void Show() => _previewObject.OrNull()?.SetActive(true);

    public void Hide() => _previewObject.OrNull()?.SetActive(false);
}
