namespace Korvel.Vosk;

/// <summary>Shows a model in a preview, given the path of its template. For items, there is <see cref="ItemPreviewer"/>.</summary>
public abstract class BaseItemPreviewer : Component
{
    protected SceneObject? PreviewObject { get; private set; }

    public void SetContainer(PreviewContainer container) => Transform.SetParent(container.Previewer.Transform, keepWorldPose: false);

    public abstract void SetCamera(Camera camera);

    /// <param name="needShade">True to show only a dark shape, because the player should not know the item yet.</param>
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
        var at = model.Transform;
        (at.LocalPosition, at.LocalScale) = (Vector3.Zero, Vector3.One);
        Box? around = null;
        foreach (var renderer in model.GetComponentsInChildren<Renderer>())
        {
            if (renderer.ShapeBox is not { } shape)
                continue;
            for (int corner = 0; corner < 8; corner++)
            {
                var point = at.Parent!.ToLocalPoint(renderer.Transform.ToWorldPoint(new(
                    (corner & 1) == 0 ? shape.Min.X : shape.Max.X, (corner & 2) == 0 ? shape.Min.Y : shape.Max.Y, (corner & 4) == 0 ? shape.Min.Z : shape.Max.Z)));
                around = around is { } box ? new(Vector3.Min(box.Min, point), Vector3.Max(box.Max, point)) : new(point, point);
            }
        }
        if (around is not { } all)
            return;
        var size = all.Max - all.Min;
        float seen = 2 * camera.HalfSize.Y * (camera.IsOrthographic ? 1 : Vector3.Distance(camera.Transform.Position, at.Position));
        float scale = seen * share / MathF.Max(size.X, MathF.Max(size.Y, size.Z));
        (at.LocalScale, at.LocalPosition) = (new(scale), -all.Center * scale);
    }
}

public static class FactorySectionItemPreview
{
    public static DefaultItemPreviewer CreateDefaultPreview() => new SceneObject("SkinPreview").AddComponent<DefaultItemPreviewer>();
}
