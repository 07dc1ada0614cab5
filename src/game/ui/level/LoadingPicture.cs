namespace Korvel.Vosk;

/// <summary>The image on the screen while the game starts.</summary>
public sealed class LoadingPicture : Component
{
    const int HighestInPixels = 1280;

    /// <summary>The image of the first location. It comes from a file, because the game cannot draw it early enough.</summary>
    public static readonly RenderTexture Dawn = new(1536, 900, "pictures/dawn.jpg");

    RawImage _image = null!;

    public static void Fill(RawImage image, RenderTexture picture)
    {
        image.Source = picture;
        Fit(image);
    }

    /// <summary>Lets the image cover the whole screen. Must be called in each frame, because the player can resize the game's window.</summary>
    public static void Fit(RawImage image)
    {
        if (image.Source is not { } picture)
            return;
        var screen = ((RectTransform)image.Transform.Parent!).Size;
        ((RectTransform)image.Transform).Size = new Vector2(picture.Width, picture.Height) * MathF.Max(screen.X / picture.Width, screen.Y / picture.Height);
    }

    public static RenderTexture NewPicture()
    {
        var size = Host.Current.ScreenSize * MathF.Min(1, HighestInPixels / Host.Current.ScreenSize.Y);
        return new((int)size.X, (int)size.Y);
    }

    protected override void OnCreated()
    {
        _image = GetComponent<RawImage>()!;
        Fill(_image, Dawn);
    }

    protected override void OnUpdate() => Fit(_image);
}
