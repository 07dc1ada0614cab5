namespace Korvel.Vosk;

/// <summary>Covers the screen while a level loads. The progress bar depends only on the time, not on the real progress.</summary>
[ScriptType]
public sealed class LoadLevelWindow : ParameterlessWindow
{
    [Authored] CanvasGroup _group = null!;
    [Authored] LoaderView _loaderView = null!;
    [Authored] RawImage _picture = null!;
    [Authored] Label _title = null!;

    ConfSpecialOperation? _operation;

    public override int ZOrder => -20;

    /// <summary>Makes the next loading screen show this operation instead of a level.</summary>
    [NotForScripts]
    public void Announce(ConfSpecialOperation operation) => _operation = operation;

    static ConfLocation LocationToShow
    {
        get
        {
            var location = G.TaskTracker.Level is { } level ? WorldNavigator.GetLocationOf(level.Conf) : null;
            return location ?? WorldNavigator.GetCurrentLocation();
        }
    }

    /// <summary>Undoes <see cref="Announce"/>. Has to be called if the operation does not load after all.</summary>
    [NotForScripts]
    public void Forget() => _operation = null;

    public void HardShow()
    {
        Tweens.KillAll(_group);
        _group.Alpha = 1;
    }

    public void CloseAnim() => new Sequence()
        .Append(SetFill(1, 0.5f))
        .Pause(0.5f)
        .Append(Tweens.Fade(_group, 0, 0.6f))
        .Call(Close)
        .OwnedBy(this);

    protected override void OnShowed()
    {
        var (name, scene) = _operation != null ? (_operation.name, _operation.scene) : (LocationToShow.name, LocationPicture.SceneOf(LocationToShow));
        ShowPicture(scene);
        _title.Text = Localization.Translate(name).InCapitals();
        _operation = null;
        _group.Alpha = 0;
        Tweens.Fade(_group, 1, 0.4f);
        _loaderView.Fill(0.3f);
        SetFill(0.8f, 5);
    }

    protected override void OnUpdate() => LoadingPicture.Fit(_picture);

    [NotForScripts]
    public Tween SetFill(float value, float duration)
    {
        Tweens.KillAll(_loaderView);
        return Tweens.Float(() => _loaderView.Amount, _loaderView.Fill, value, duration).OwnedBy(_loaderView);
    }

    /// <summary>Shows the image of a scene. If the image is not drawn yet, it fades in later.</summary>
    void ShowPicture(string scene)
    {
        _picture.Source = null;
        LocationPicture.Await(scene);
        if (!TryShowPicture(scene))
            StartRoutine(AwaitPicture(scene));
    }

    bool TryShowPicture(string scene)
    {
        if (LocationPicture.Of(scene) is not { } picture)
            return false;
        LoadingPicture.Fill(_picture, picture);
        Tweens.KillAll(_picture);
        _picture.Color = Color.White;
        _picture.Transform.LocalScale = Vector3.One;
        Tweens.Scale(_picture.Transform, new(1.04f), 4).Eased(Ease.Linear).Unscaled().OwnedBy(_picture);
        return true;
    }

    IEnumerator AwaitPicture(string scene)
    {
        while (!TryShowPicture(scene))
            yield return null;
        _picture.Color = Color.White with { A = 0 };
        Tweens.Fade(_picture, 1, 0.3f).Unscaled().OwnedBy(_picture);
    }
}
