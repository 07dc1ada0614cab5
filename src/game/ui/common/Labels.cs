namespace Korvel.Vosk;

/// <summary>The colors that a level asks for.</summary>
[AuthoredRecord]
public sealed class ColorLabels
{
    [Authored] public SceneObject? _redLabel, _greenLabel, _blueLabel, _purpleLabel, _nonLabel;

    public void Init(IReadOnlyCollection<EnumColorMarkType> colors)
    {
        Show(_redLabel, EnumColorMarkType.RED);
        Show(_greenLabel, EnumColorMarkType.GREEN);
        Show(_blueLabel, EnumColorMarkType.BLUE);
        Show(_purpleLabel, EnumColorMarkType.PURPLE);
        _nonLabel.OrNull()?.SetActive(colors.All(color => color == EnumColorMarkType.NONE));

        void Show(SceneObject? label, EnumColorMarkType color) => label.OrNull()?.SetActive(colors.Contains(color));
    }
}
