namespace Korvel.Vosk;

/// <summary>Reports which link in a text was tapped.</summary>
public sealed class TextWithLinks : Component, IPointerTarget
{
    [Authored] Label _text = null!;

    public event Action<string>? OnClickURL;

    public void OnClick()
    {
        var touched = new Vector2(Pointer.Current.Position.X, Pointer.Current.Position.Y);
        if (_text.LinkAt(UI.Canvas.FromScreen(touched)) is { } link)
            OnClickURL?.Invoke(link);
    }
}

/// <summary>A link that replaces a placeholder in a text. <see cref="Param"/> is the name of the placeholder.</summary>
[AuthoredRecord]
public sealed class TextLink
{
    [Authored] public string Link = "", Text = "", Param = "";

    public string Markup => $"<link=\"{Link}\"><u>{Localization.Translate(Text)}</u></link>";
}
