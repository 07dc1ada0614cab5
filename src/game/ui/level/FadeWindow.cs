namespace Korvel.Vosk;

/// <summary>Covers the screen with the image of the loading screen.</summary>
public sealed class FadeWindow : ParameterlessWindow, IAside
{
    [Authored] CanvasGroup _group = null!;
    [Authored] Panel _plain = null!;
    [Authored] RawImage _picture = null!;
    [Authored] SceneObject _loading = null!;

    Tween? _fade;

    public override int ZOrder => -19;

    public void SetFade(float value) => (_group.Alpha, _group.BlocksPointer) = (value, value > 0);

    /// <summary>Fades the window to the opacity <paramref name="value"/>. Stops an earlier fade.</summary>
    public void Fade(float value, float time)
    {
        _fade?.Kill();
        _fade = Tweens.Float(_group.Alpha, value, time, SetFade).OwnedBy(_group);
    }

    /// <summary>Covers the screen until the scene is completely drawn, then fades out. Does not block touches.</summary>
    /// <param name="onBegin">Called when the fade begins.</param>
    [NotForScripts]
    public static void LetThrough(float seconds, Action onBegin)
    {
        var cover = UI.Show<FadeWindow>(immediate: true);
        cover.SetMouseInteraction(false);
        cover.SetFade(1);
        cover.StartRoutine(cover.WaitForPicture(seconds, onBegin));
    }

    protected override void OnInit() => SetFade(0);

    /// <summary>While the game starts, shows the image of the first location. Later, shows the image of the latest loading screen.</summary>
    protected override void OnShowed()
    {
        var picture = G.MainLoaderIsVisible ? LoadingPicture.Dawn : LocationPicture.OfLatestLoading;
        _loading.SetActive(picture != null);
        _plain.Color.A = picture == null ? 1 : 0;       // a black panel behind the image would show through during the fade
        if (picture != null)
            LoadingPicture.Fill(_picture, picture);
        if (G.MainLoaderIsVisible)
            Scenes.FindFirst<LoaderView>()?.Transform.Find("Words")?.SetParent(_loading.Transform, keepWorldPose: false);
    }

    protected override void OnUpdate() => LoadingPicture.Fit(_picture);

    IEnumerator WaitForPicture(float seconds, Action onBegin)
    {
        yield return new WaitFrames(2);             // the first frame can take longer than the whole fade
        while (Host.Current.Store<PlaceList>().IsIncomplete)
            yield return null;
        onBegin();
        Fade(0, seconds);
        yield return CloseWithDelay(seconds);
    }
}
