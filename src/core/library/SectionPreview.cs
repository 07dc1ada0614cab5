namespace Korvel.Vosk.Core;

public abstract class BaseShopSectionPreview : Component
{
    public abstract bool IsActive { get; }

    public abstract void Show(bool skipAnimation = true);

    public abstract void Hide(bool skipAnimation = true);
}

/// <summary>A preview that shows nothing.</summary>
public sealed class SectionPreview : BaseShopSectionPreview
{
    public override bool IsActive => false;

    public override void Show(bool skipAnimation = true) { }

    public override void Hide(bool skipAnimation = true) { }

    public void ChangeItem(SceneObject item) { }
}
