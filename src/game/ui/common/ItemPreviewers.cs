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

    public void Show() => SetShown(true);

    public void Hide() => SetShown(false);

    protected abstract void OnChangeItem(string previewPath);

    protected abstract SceneObject CreatePreview();

    protected virtual void OnShow() { }

    protected virtual void OnHide() { }

    void SetShown(bool isShown)
    {
        if (!PreviewObject.IsAlive())
            return;
        PreviewObject.SetActive(isShown);
        if (isShown)
            OnShow();
        else
            OnHide();
    }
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
            RenderObjectCamera.AlignModelToParentCenter(model, _camera, Share);
        return model;
    }
}

public static class FactorySectionItemPreview
{
    public static DefaultItemPreviewer CreateDefaultPreview() => new SceneObject("SkinPreview").AddComponent<DefaultItemPreviewer>();
}
