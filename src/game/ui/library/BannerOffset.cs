namespace Korvel.Vosk;

/// <summary>Keeps the lower edge of its rectangle clear of what lies at the bottom of the screen.</summary>
public sealed class BannerOffset : Component
{
    [Authored] float _offset;

    protected override void OnCreated()
    {
        var rect = (RectTransform)Transform;
        rect.OffsetMin = rect.OffsetMin with { Y = _offset };
    }
}
