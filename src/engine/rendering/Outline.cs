namespace Korvel.Engine;

/// <summary>Where a unit's outline is drawn; with a silhouette it is also filled where something hides it.</summary>
public enum HighlightMode
{
    OutlineAll,
    OutlineVisible,
    OutlineHidden,
    OutlineAndSilhouette,
    SilhouetteOnly,
}

/// <summary>A colored edge around everything that its object and the objects below it show.</summary>
public sealed class Outline : Component
{
    sealed class Switch
    {
        public bool IsOn = true;
    }

    [Authored] public Color Color = Color.White;
    [Authored] public float Width = 2;
    [Authored] public HighlightMode Mode;

    /// <summary>Whether the camera shows the outline: it is enabled, and outlines are shown at all or the camera sees warmth.</summary>
    public bool IsShownTo(Camera camera) => IsActiveAndEnabled && (camera.IsThermal || Host.Current.Store<Switch>().IsOn);

    /// <summary>Switches all outlines on or off at once.</summary>
    public static void SetGlobalVisibility(bool value) => Host.Current.Store<Switch>().IsOn = value;
}
