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
    [Authored] public List<GradeData> Datas = [.. Enum.GetValues<EnumItemQuality>().Select(static quality => new GradeData { Grade = quality })];
    [Authored] public List<ColorMarkData> Colors = [.. Enum.GetValues<EnumColorMarkType>().Select(static mark => new ColorMarkData { ColorMark = mark })];

    public GradeSettings GetGradeSettings(EnumItemQuality quality) =>
        Datas.Find(data => data.Grade == quality)?.Settings ?? throw new ArgumentException($"Quality {quality} doesn't exists.");

    public Color GetColorSettings(EnumColorMarkType mark) =>
        Colors.Find(data => data.ColorMark == mark)?.Color ?? throw new ArgumentException($"Color {mark} doesn't exists.");
}
