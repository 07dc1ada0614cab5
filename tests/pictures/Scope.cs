namespace Korvel.Pictures;

/// <summary>Shows the image of a camera in an element of the interface, such as a rifle's scope.</summary>
public sealed class Scope : Component
{
    [Authored] public Camera Through = null!;

    protected override void OnCreated()
    {
        Through.Target = new RenderTexture();
        GetComponent<RawImage>()!.Source = Through.Target;
    }
}
