namespace Korvel.Vosk;

/// <summary>
/// A photograph of the place behind the first loading screen. Later ones show it, since no place stands while levels are
/// exchanged.
/// </summary>
public sealed class LoadingPicture : Component
{
    const int HighestInPixels = 1280;

    [Authored] Camera _camera = null!;

    sealed class Taken
    {
        public RenderTexture? Picture;
    }

    public static RenderTexture? Picture => Host.Current.Store<Taken>().Picture;

    protected override void OnCreated()
    {
        var size = Host.Current.ScreenSize * MathF.Min(1, HighestInPixels / Host.Current.ScreenSize.Y);
        _camera.Target = Host.Current.Store<Taken>().Picture = new((int)size.X, (int)size.Y);
        StartRoutine(Take());
    }

    IEnumerator Take()
    {
        yield return new WaitFrames(3);
        _camera.Enabled = false;
    }
}
