namespace Korvel.Vosk;

/// <summary>Leaves room for a banner advertisement below its rectangle.</summary>
public sealed class BannerOffset : Component
{
    [Authored] float _offset;

    protected override void OnCreated()
    {
        var rect = (RectTransform)Transform;
        rect.OffsetMin = rect.OffsetMin with { Y = _offset };
    }
}
