namespace Korvel.Vosk;

/// <summary>Covers the whole screen with the loading screen's picture; while anything of it is seen, it takes the touches.</summary>
public sealed class FadeWindow : ParameterlessWindow, IAside
{
    [Authored] CanvasGroup _group = null!;
    [Authored] Panel _plain = null!;
    [Authored] RawImage _picture = null!;
    [Authored] SceneObject _loading = null!;

    Tween? _fade;

    public override int ZOrder => -19;

    public void SetFade(float value) => (_group.Alpha, _group.BlocksPointer) = (value, value > 0);

    /// <summary>Covers or uncovers what lies behind over time; a fade that still runs ends.</summary>
    public void Fade(float value, float time)
    {
        _fade?.Kill();
        _fade = Tweens.Float(_group.Alpha, value, time, SetFade).OwnedBy(_group);
    }

    /// <summary>Covers everything at once and lets it through again; touches pass from the start.</summary>
    /// <param name="onBegin">Called when what lies behind begins to be seen.</param>
    [NotForScripts]
    public static void LetThrough(float seconds, Action onBegin)
    {
        var cover = UI.Show<FadeWindow>(immediate: true);
        cover.SetMouseInteraction(false);
        cover.SetFade(1);
        cover.StartRoutine(cover.WaitForPicture(seconds, onBegin));
    }

    protected override void OnInit() => SetFade(0);

    /// <summary>The same picture as on the loading screen before or after it.</summary>
    protected override void OnShowed()
    {
        var picture = G.MainLoaderIsVisible ? LoadingPicture.Dawn : LocationPicture.OfLatestLoading;
        _loading.SetActive(picture != null);
        _plain.Color.A = picture == null ? 1 : 0;       // two covers, one over the other, let the menu through too late
        if (picture != null)
            LoadingPicture.Fill(_picture, picture);
        if (G.MainLoaderIsVisible)
            Scenes.FindFirst<LoaderView>()?.Transform.Find("Words")?.SetParent(_loading.Transform, keepWorldPose: false);
    }

    /// <summary>The first picture of a new place takes longer than others, which must not count as time that has passed.</summary>
    IEnumerator WaitForPicture(float seconds, Action onBegin)
    {
        yield return new WaitFrames(2);
        while (Host.Current.Store<PlaceList>().IsIncomplete)
            yield return null;
        onBegin();
        Fade(0, seconds);
        yield return CloseWithDelay(seconds);
    }
}
