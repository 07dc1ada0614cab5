/// <summary>Lets the player choose a language from a drop-down list.</summary>
public sealed class ChangeLanguage : Component
{
    [Authored] public Label activeItemText = null!;

    IReadOnlyList<string> _languages = [];
    Dropdown? _dropdown;

    protected override void OnEnabled()
    {
        _dropdown = GetComponent<Dropdown>();
        if (_dropdown == null)
            return;
        _languages = Localization.Current.Languages;
        _dropdown.SetOptions(_languages.Select(NameOf), _languages.ToList().IndexOf(Localization.Current.Language));
        _dropdown.Changed.Remove(Choose);
        _dropdown.Changed.Add(Choose);
        ShowActive();
    }

    void Choose(int index)
    {
        if (index < 0)
        {
            index = 0;
            _dropdown!.Value = 0;
        }
        Localization.Current.Language = _languages[index];
        ShowActive();
    }

    void ShowActive() => activeItemText.Text = NameOf(Localization.Current.Language);

    static string NameOf(string language) => Localization.FindIn(language, "Language/" + language) ?? language;
}
