namespace Korvel.Vosk;

/// <summary>Shows a label for each color that the enemies of a level have.</summary>
[AuthoredRecord]
public sealed class ColorLabels
{
    [Authored] public SceneObject _redLabel = null!, _greenLabel = null!, _blueLabel = null!, _purpleLabel = null!, _nonLabel = null!;

    public void Init(IReadOnlyCollection<EnumColorMarkType> colors)
    {
        SceneObject[] labels = [_nonLabel, _redLabel, _greenLabel, _blueLabel, _purpleLabel];
        foreach (var color in colors)
            if ((uint)color >= labels.Length)
                throw new ArgumentOutOfRangeException(nameof(colors), color, "There is no label for this color");
        for (int i = 1; i < labels.Length; i++)
            labels[i].SetActive(colors.Contains((EnumColorMarkType)i));
        _nonLabel.SetActive(colors.All(static color => color == EnumColorMarkType.NONE));
    }
}
