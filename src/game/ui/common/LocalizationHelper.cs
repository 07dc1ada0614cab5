namespace Korvel.Vosk;

/// <summary>Finds a text even without the first part of its name: "Pistol" finds "Weapons/Pistol".</summary>
public static class LocalizationHelper
{
    public static string? GetTranslation(string term, string? overrideLanguage = null, IEnumerable<string>? categories = null)
    {
        string language = overrideLanguage ?? Localization.Current.Language;
        if (Localization.FindIn(language, term) is { } whole)
            return whole;
        foreach (string category in categories ?? Localization.Current.Categories)
            if (Localization.FindIn(language, $"{category}/{term}") is { } text)
                return text;
        return null;
    }

    public static string GetTranslationOrTerm(string term, string? overrideLanguage = null, IEnumerable<string>? categories = null) =>
        GetTranslation(term, overrideLanguage, categories) ?? term;

    /// <summary>Returns the key of the translated text for this type of item, or an empty string if the type has no key.</summary>
    public static string GetItemTermByType(EnumItemType type) => type switch
    {
        EnumItemType.SNIPER_RIFLE => "SniperRifle",
        EnumItemType.GEAR => "Gear",
        EnumItemType.ASSAULT_RIFLE => "AssaultRifle",
        EnumItemType.PISTOL => "Pistol",
        EnumItemType.SKIN => "Skin",
        EnumItemType.BULLET => "Bullets",
        EnumItemType.ROCKET_LAUNCHER => "Rocket Launcher",
        _ => "",
    };
}
