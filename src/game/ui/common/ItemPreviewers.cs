namespace Korvel.Vosk;

/// <summary>Shows the model of an item, given the path of the model. If you have the item itself, use <see cref="ItemPreviewer"/>.</summary>
public abstract class BaseItemPreviewer : Component
{
    protected SceneObject? PreviewObject { get; private set; }

    public void SetContainer(PreviewContainer container) => Transform.SetParent(container.Previewer.Transform, keepWorldPose: false);

    public abstract void SetCamera(Camera camera);

    /// <param name="needShade">True to show the item only as a dark shape.</param>
    public void ChangeItem(string previewPath, bool needShade = false)
    {
        OnChangeItem(previewPath);
        if (PreviewObject.IsAlive())
            DestroyNow(PreviewObject);
        PreviewObject = CreatePreview();
        if (needShade)
            ItemPreviewer.ShadeObject(PreviewObject);
    }

    public void Show() => PreviewObject.OrNull()?.SetActive(true);

    public void Hide() => PreviewObject.OrNull()?.SetActive(false);

    protected abstract void OnChangeItem(string previewPath);

    protected abstract SceneObject CreatePreview();
}

/// <summary>Scales every model so that it fills the preview.</summary>
public sealed class DefaultItemPreviewer : BaseItemPreviewer
{
    const float Share = 0.9f;

    Camera? _camera;
    string _itemPreviewPath = "";

    public override void SetCamera(Camera camera) => _camera = camera;

    protected override void OnChangeItem(string previewPath) => _itemPreviewPath = previewPath.Length > 0 ? previewPath
        : throw new ArgumentException("SkinShopItemPreviewer: preview path is null or empty");

    protected override SceneObject CreatePreview()
    {
        var model = Assets.Create<SceneObject>(_itemPreviewPath, Transform);
        ItemPreviewer.ApplySettingForItem(model);
        if (_camera.IsAlive())
            Fit(model, _camera, Share);
        return model;
    }

    /// <summary>Scales the model until its longest side takes this share of the image's height, and centers it.</summary>
    static void Fit(SceneObject model, Camera camera, float share)
    {
        var whole = model.Transform;
        whole.LocalPosition = Vector3.Zero;
        whole.LocalScale = Vector3.One;
        var box = Box.Empty;
        foreach (var renderer in model.GetComponentsInChildren<Renderer>())
            if (renderer.ShapeBox is { } shape)
                foreach (var corner in CornersOf(shape))
                    box = box.Including(whole.Parent!.ToLocalPoint(renderer.Transform.ToWorldPoint(corner)));
        if (box == Box.Empty)
            return;
        float distance = camera.IsOrthographic ? 1 : Vector3.Distance(camera.Transform.Position, whole.Position);
        float visibleHeight = 2 * camera.HalfSize.Y * distance;
        float scale = visibleHeight * share / MathF.Max(box.Size.X, MathF.Max(box.Size.Y, box.Size.Z));
        whole.LocalScale = new(scale);
        whole.LocalPosition = -box.Center * scale;
    }

    static IEnumerable<Vector3> CornersOf(Box box) =>
        from x in new[] { box.Min.X, box.Max.X }
        from y in new[] { box.Min.Y, box.Max.Y }
        from z in new[] { box.Min.Z, box.Max.Z }
        select new Vector3(x, y, z);
}

public static class FactorySectionItemPreview
{
    public static DefaultItemPreviewer CreateDefaultPreview() => new SceneObject("SkinPreview").AddComponent<DefaultItemPreviewer>();
}
