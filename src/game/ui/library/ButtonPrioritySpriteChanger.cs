namespace Korvel.Vosk;

public enum EnumPriorityType
{
    DEFAULT = 0,
    ACCENT = 1,
}

/// <summary>Gives a button its background: the usual one, or one that attracts attention.</summary>
public sealed class ButtonPrioritySpriteChanger : Component
{
    [Authored] EnumPriorityType _initialType;
    [Authored] Sprite? _overridenDefaultSprite, _overridenAccentSprite;

    Image? _image;
    Sprite? _loadedDefaultSprite, _loadedAccentSprite;

    public Image Image => _image ??= GetComponent<Image>()!;

    public Sprite DefaultSprite => _overridenDefaultSprite ?? (_loadedDefaultSprite ??= Assets.Load<Sprite>("UI/Buttons/defaultPriorityButton"));

    public Sprite AccentSprite => _overridenAccentSprite ?? (_loadedAccentSprite ??= Assets.Load<Sprite>("UI/Buttons/accentPriorityButton"));

    public Sprite GetSpriteForType(EnumPriorityType type) => type == EnumPriorityType.ACCENT ? AccentSprite : DefaultSprite;

    public void SetType(EnumPriorityType type) => Image.Sprite = GetSpriteForType(type);

    protected override void OnCreated() => SetType(_initialType);
}
