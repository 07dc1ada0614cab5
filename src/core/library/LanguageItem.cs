namespace Korvel.Vosk.Core;

public sealed class LanguageItem : Component
{
    const string FlagTerm = "FlagSprite";

    [Authored] public Image flagImage = null!;
    [Authored] public Label text = null!;

    public string term { get; private set; } = "";

    public void SetTextFromTerm(string term)
    {
        text.Text = Localization.Translate(term);
        SetFlagTerm(term);
    }

    public void SetFlagTerm(string term)
    {
        if (Localization.FindIn(term, FlagTerm) is { } flag)
            flagImage.Sprite = Assets.Load<Sprite>(flag);
    }

    protected override void OnFirstRun()
    {
        term = text.Text;       // in the template, the label contains the name of the text instead of its translation
        SetTextFromTerm(term);
    }
}
