namespace Korvel.Pictures;

/// <summary>Shows the image of another camera, like the scope of a rifle.</summary>
public sealed class Scope : Component
{
    [Authored] public Camera Through = null!;

    protected override void OnCreated()
    {
        Through.Target = new RenderTexture();
        GetComponent<RawImage>()!.Source = Through.Target;
    }
}
