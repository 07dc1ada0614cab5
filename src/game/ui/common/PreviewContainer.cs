namespace Korvel.Vosk;

/// <summary>A small scene with its own camera that shows one object.</summary>
public sealed class PreviewContainer : Component
{
    const string Pivot = "MarketPivot";
    const float SecondsOfTurn = 5;

    [Authored] Camera _camera = null!;
    [Authored] ItemPreviewer _previewer = null!;

    /// <summary>Parent of the shown object. If null, <see cref="_previewer"/> is the parent.</summary>
    [Authored] Transform? _spot;

    [Authored] float _dragRotateMultiplier = 0.4f;
    [Authored] bool _autoRotate = true, _dragHorizontal = true, _dragVertical;
    [Authored] Vector2 _pictureSize = new(900, 560);

    Vector2 _startMouse;
    Quaternion _startRot;
    Tween? _rotating, _turningBack;
    bool _isDrag;

    public RenderTexture Picture { get; private set; } = null!;

    public ItemPreviewer Previewer => _previewer;

    public Camera Camera => _camera;

    static Vector2 Finger => new(Pointer.Current.Position.X, Pointer.Current.Position.Y);

    public void SetAutoRotate(bool autoRotate)
    {
        _autoRotate = autoRotate;
        SetRotation();
    }

    /// <summary>Shows an object, and destroys the one that was shown before. A child named "MarketPivot" marks the object's center.</summary>
    public void SetItemForPreview(SceneObject thing, bool needShade = false)
    {
        var (shown, spot) = (thing.Transform, _spot ?? _previewer.Transform);
        shown.SetParent(spot, keepWorldPose: false);
        shown.Position += spot.Position - (shown.Find(Pivot) ?? shown).Position;
        _previewer.SetItemForPreview(thing, needShade);
    }

    public void StartDrag()
    {
        if (!_dragHorizontal && !_dragVertical)
            return;
        _turningBack?.Kill(complete: true);     // otherwise the object would not turn back all the way after this drag
        _rotating?.Kill();
        _startMouse = Finger;
        _startRot = _previewer.Transform.LocalRotation;
        _isDrag = true;
    }

    /// <summary>Turns the object back to where it was before the drag.</summary>
    public void StopDrag()
    {
        if (!_isDrag)
            return;
        _isDrag = false;
        var from = _previewer.Transform.LocalRotation;
        _turningBack = Tweens.Float(0, 1, 1, part => _previewer.Transform.LocalRotation = Quaternion.Slerp(from, _startRot, part)).Eased(Ease.InOutCubic);
        Turn(_turningBack);
    }

    /// <summary>Shows the object from the front.</summary>
    public void ResetRotation()
    {
        _isDrag = false;
        _previewer.Transform.LocalRotation = Quaternion.Identity;
        Turn(Tweens.Later(0.3f, static () => { }));
    }

    /// <summary>Starts to turn the object around, unless automatic rotation is off.</summary>
    public void SetRotation()
    {
        _rotating?.Kill();
        if (!_autoRotate)
            return;
        var from = _previewer.Transform.LocalRotation;
        _rotating = Tweens.Float(0, 360, SecondsOfTurn, angle => _previewer.Transform.LocalRotation = Maths.FromEuler(new(0, angle, 0)) * from)
            .Eased(Ease.Linear).Looped().OwnedBy(this);
    }

    protected override void OnCreated() => _camera.Target = Picture = new((int)_pictureSize.X, (int)_pictureSize.Y);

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
}

public sealed class ItemPreviewer : Component
{
    const string Shade = "Market/shop_shade";

    SceneObject? _previewObject;

    /// <param name="needShade">True to show the item only as a dark shape.</param>
    public void ChangeItem(Item item, bool needShade = false)
    {
        if (item.Equipment is not { } proto)
            throw new Exception("ItemPreviewer: invalid type for item config " + item.Conf?.GetType().FullName);
        RemoveModel();
        SetItemForPreview(Assets.Create<SceneObject>(proto.preview_path.Length > 0 ? proto.preview_path : proto.prefab, Transform), needShade);
    }

    public void SetItemForPreview(SceneObject model, bool needShade)
    {
        RemoveModel();
        _previewObject = model;
        ApplySettingForItem(model);
        if (needShade)
            ShadeObject(model);
    }

    /// <summary>Moves an object to the layer that only preview cameras draw.</summary>
    public static void ApplySettingForItem(SceneObject thing) => thing.SetLayer(Layers.IndexOf("Item preview"));

    public static void ShadeObject(SceneObject model)
    {
        var shade = Assets.Load<Material>(Shade);
        foreach (var renderer in model.GetComponentsInChildren<Renderer>(inactive: true))
            renderer.Materials = [.. renderer.Materials.Select(_ => shade)];
    }

    public void Show() => _previewObject.OrNull()?.SetActive(true);

    public void Hide() => _previewObject.OrNull()?.SetActive(false);

    void RemoveModel()
    {
        if (_previewObject.IsAlive())
            DestroyNow(_previewObject);
        _previewObject = null;
    }
}
