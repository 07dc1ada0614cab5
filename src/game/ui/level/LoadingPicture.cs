namespace Korvel.Vosk;

/// <summary>
/// A photograph of the place behind the first loading screen, if that shows one. Later ones show it, since no place stands while levels
/// are exchanged.
/// </summary>
public sealed class LoadingPicture : Component
{
    const int HighestInPixels = 1280;

    [Authored] Camera _camera = null!;

    bool _isTaken;

    sealed class Taken
    {
        public RenderTexture? Picture;
    }

    public static RenderTexture? Picture => Host.Current.Store<Taken>().Picture;

    /// <summary>Fills the screen, whatever shape that has by now. False when there is no picture.</summary>
    /// <param name="image">Shows it.</param>
    /// <param name="location">Its own picture is shown if it has one.</param>
    public static bool FillScreen(RawImage image, uint location = 0)
    {
        if ((LocationPicture.Of(location) ?? Picture) is not { } picture)
            return false;
        image.Source = picture;
        var screen = UI.Canvas.Size;
        ((RectTransform)image.Transform).Size = new Vector2(picture.Width, picture.Height) * MathF.Max(screen.X / picture.Width, screen.Y / picture.Height);
        return true;
    }

    public static RenderTexture NewPicture()
    {
        var size = Host.Current.ScreenSize * MathF.Min(1, HighestInPixels / Host.Current.ScreenSize.Y);
        return new((int)size.X, (int)size.Y);
    }

    protected override void OnCreated()
    {
        _camera.Target = Host.Current.Store<Taken>().Picture = NewPicture();
        StartRoutine(Take());
    }

    /// <summary>A start that was over sooner leaves none.</summary>
    protected override void OnDestroyed()
    {
        if (!_isTaken && Host.Exists)
            Host.Current.Store<Taken>().Picture = null;
    }

    IEnumerator Take()
    {
        yield return new WaitFrames(3);
        while (Host.Current.Store<PlaceList>().IsIncomplete)
            yield return null;
        _camera.Enabled = false;
        _isTaken = true;
    }
}
