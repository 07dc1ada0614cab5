namespace Korvel.Vosk;

[AuthoredRecord]
public sealed class GradeSettings
{
    [Authored] public Color BottomGlowColor = Color.Clear;
}

[AuthoredRecord]
public sealed class GradeData
{
    [Authored] public EnumItemQuality Grade;
    [Authored] public GradeSettings Settings = new();
}

[AuthoredRecord]
public sealed class ColorMarkData
{
    [Authored] public EnumColorMarkType ColorMark;
    [Authored] public Color Color = Color.White;
}

/// <summary>The background color for each item quality, and the RGB values of the colors that weapons can have.</summary>
public sealed class ItemSettings : DataAsset
{
    [Authored] public List<GradeData> Datas = [];
    [Authored] public List<ColorMarkData> Colors = [];

    public GradeSettings GetGradeSettings(EnumItemQuality quality) => Datas.First(data => data.Grade == quality).Settings;

    public Color GetColorSettings(EnumColorMarkType mark) => Colors.First(data => data.ColorMark == mark).Color;
}
