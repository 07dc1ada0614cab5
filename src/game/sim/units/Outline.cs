namespace Korvel.Vosk;

/// <summary>Where a unit's outline is drawn; with a silhouette it is also filled where something hides it.</summary>
public enum HighlightMode
{
    OutlineAll,
    OutlineVisible,
    OutlineHidden,
    OutlineAndSilhouette,
    SilhouetteOnly,
}

/// <summary>A coloured edge around everything that its object and the objects below it show. Off until it is enabled.</summary>
public sealed class Outline : Component
{
    public Colour Colour { get; set; } = Colour.White;

    public float Width { get; set; } = 2;

    public HighlightMode Mode { get; set; }
}
