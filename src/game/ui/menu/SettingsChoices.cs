// Settings that the player chooses from a list.
namespace Korvel.Vosk;

/// <summary>The choice of language. Each language is listed under its own name, such as "Deutsch".</summary>
public sealed class ChangeLanguageItem : Component
{
    [Authored] Label activeItemText = null!;

    IReadOnlyList<string> _languages = [];
    Dropdown? _dropdown;

    public void UpdateActiveItem() => activeItemText.Text = NameOf(Localization.Current.Language);

    public void OnValueChanged(int index)
    {
        GameSettings.SetLanguage(_languages[Math.Max(index, 0)]);
        UpdateActiveItem();
    }

    protected override void OnEnabled()
    {
        _dropdown = GetComponent<Dropdown>();
        if (_dropdown == null)
            return;
        _languages = Localization.Current.Languages;
        _dropdown.SetOptions(_languages.Select(NameOf), _languages.ToList().IndexOf(Localization.Current.Language));
        _dropdown.Changed.Remove(OnValueChanged);
        _dropdown.Changed.Add(OnValueChanged);
        UpdateActiveItem();
    }

    static string NameOf(string language) => Localization.FindIn(language, "Language/" + language) ?? language;
}

public sealed class ChangeQuality : Component
{
    Dropdown? _dropdown;

    protected override void OnFirstRun()
    {
        _dropdown = GetComponent<Dropdown>()!;
        ShowNames();
        _dropdown.Changed.Add(OnValueChanged);
        Localization.Current.LanguageChanged += ShowNames;
    }

    protected override void OnDestroyed() => Localization.Current.LanguageChanged -= ShowNames;

    void ShowNames()
    {
        if (G.QualityPresetController is { } controller)
            _dropdown!.SetOptions(controller.Presets.Select(static preset => Localization.Translate("Quality/" + preset.Title)), controller.CurrentPresetIdx);
    }

    static void OnValueChanged(int index) => Save.QualityKey = G.QualityPresetController!.CurrentPresetIdx = Math.Max(index, 0);
}
