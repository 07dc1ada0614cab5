namespace Korvel.Pictures;

/// <summary>Shows what a camera of its own sees, as the sight of a rifle does.</summary>
public sealed class Scope : Component
{
    [Authored] public Camera Through = null!;

    protected override void OnCreated() => GetComponent<RawImage>()!.Source = Through.Target = new RenderTexture();
}
