namespace Korvel.Vosk;

/// <summary>Finds a text even if its name lacks the category, as in some records and scripts.</summary>
public static class LocalizationHelper
{
    public static string? GetTranslation(string term, string? overrideLanguage = null, IEnumerable<string>? categories = null)
    {
        string language = overrideLanguage ?? Localization.Current.Language;
        return Localization.FindIn(language, term)
            ?? (categories ?? Localization.Current.Categories).Select(category => Localization.FindIn(language, $"{category}/{term}")).FirstOrDefault(text => text != null);
    }

    public static string GetTranslationOrTerm(string term, string? overrideLanguage = null, IEnumerable<string>? categories = null) =>
        GetTranslation(term, overrideLanguage, categories) ?? term;

    /// <summary>Returns the name of the text for this type of item, or an empty string if there is none.</summary>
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
