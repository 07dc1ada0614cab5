namespace Korvel.Vosk;

/// <summary>The colours that a level asks for.</summary>
[AuthoredRecord]
public sealed class ColourLabels
{
    [Authored] public SceneObject? _redLabel, _greenLabel, _blueLabel, _purpleLabel, _nonLabel;

    public void Init(IReadOnlyCollection<EnumColorMarkType> colours)
    {
        Show(_redLabel, EnumColorMarkType.RED);
        Show(_greenLabel, EnumColorMarkType.GREEN);
        Show(_blueLabel, EnumColorMarkType.BLUE);
        Show(_purpleLabel, EnumColorMarkType.PURPLE);
        _nonLabel.OrNull()?.SetActive(colours.All(colour => colour == EnumColorMarkType.NONE));

        void Show(SceneObject? label, EnumColorMarkType colour) => label.OrNull()?.SetActive(colours.Contains(colour));
    }
}
