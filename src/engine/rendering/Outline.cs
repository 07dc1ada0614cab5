namespace Korvel.Engine;

/// <summary>Where the outline is visible. A silhouette also fills the hidden parts of the object with color.</summary>
public enum HighlightMode
{
    OutlineAll,
    OutlineVisible,
    OutlineHidden,
    OutlineAndSilhouette,
    SilhouetteOnly,
}

/// <summary>Draws a colored outline around the object and its children.</summary>
public sealed class Outline : Component
{
    sealed class Switch
    {
        public bool IsOn = true;
    }

    [Authored] public Color Color = Color.White;
    [Authored] public float Width = 2;
    [Authored] public HighlightMode Mode;

    public bool IsShownTo(Camera camera) => IsActiveAndEnabled && (camera.IsThermal || Host.Current.Store<Switch>().IsOn);

    /// <summary>Switches all outlines on or off. Thermal cameras always show them.</summary>
    public static void SetGlobalVisibility(bool value) => Host.Current.Store<Switch>().IsOn = value;
}
