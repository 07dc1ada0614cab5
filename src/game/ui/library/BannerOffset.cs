namespace Korvel.Vosk;

/// <summary>Moves the lower edge of its rectangle up, to leave room for a banner advertisement.</summary>
public sealed class BannerOffset : Component
{
    [Authored] float _offset;

    protected override void OnCreated()
    {
        var rect = (RectTransform)Transform;
        rect.OffsetMin = rect.OffsetMin with { Y = _offset };
    }
}
