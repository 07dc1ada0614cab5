namespace Korvel.Vosk.Core;

/// <summary>A step of loading. When the step has finished, the progress bar moves on.</summary>
public interface ILoading
{
    IEnumerator Load();
}

public interface ILoader
{
    IEnumerator Load(ILoading? target, float progress);

    void Close();
}

/// <summary>Used when the game's scene is started directly, without the loading scene.</summary>
public sealed class NullLoader : ILoader
{
    public IEnumerator Load(ILoading? target, float progress)
    {
        yield return null;
    }

    public void Close() { }
}

/// <summary>Loads the game's scene behind a progress bar.</summary>
public sealed class Loader : Singleton<Loader>, ILoader
{
    /// <summary>The progress at which a loaded scene waits until AllowActivation is set.</summary>
    const float Loaded = 0.9f;

    [Authored] float _initialValue, _afterSceneLoadValue;
    [Authored] LoaderView _view = null!;

    Scene _own = null!;

    public IEnumerator Load(ILoading? target, float progress)
    {
        yield return target == null ? null : StartRoutine(target.Load());
        if (_view.IsAlive())
            _view.Fill(MathF.Max(progress, 0));
    }

    public void Close()
    {
        if (Scenes.Count > 1)
            Scenes.Unload(_own).Forget();
    }

    protected override void OnCreated()
    {
        _own = Object.Scene!;
        GameSettings.Load();            // before the first text is shown, because it should be in the player's language
        StartRoutine(LoadGame());
    }

    IEnumerator LoadGame()
    {
        StartRoutine(Load(null, _initialValue));
        var load = Scenes.Load("game");
        load.AllowActivation = false;
        while (load.Progress < Loaded && load.Failure == null)
            yield return null;
        load.AllowActivation = true;
        StartRoutine(Load(null, _afterSceneLoadValue));
        while (!load.IsDone)
            yield return null;
        if (load.Scene is { } scene)
            Scenes.Active = scene;
        else
            StartFailure.Report(load.Failure!);
    }
}

/// <summary>A progress bar, with hints that change while the player waits.</summary>
public sealed class LoaderView : Component
{
    [Authored] float _initialValue;
    [Authored] Image? _filler;
    [Authored] Label? _message;
    [Authored] string[] _messagesVariants = [];
    [Authored] float _updateMessageInterval;

    float _timer;

    public event Action<float>? OnValueChange;

    public float Amount => _filler.IsAlive() ? _filler.FillAmount : 0;

    public void Fill(float value)
    {
        if (_filler.IsAlive())
            _filler.FillAmount = value;
        OnValueChange?.Invoke(value);
    }

    protected override void OnCreated()
    {
        if (_filler.IsAlive() && _filler.Fill == FillKind.None)
            _filler.Fill = FillKind.Straight;
        Fill(_initialValue);
    }

    protected override void OnFirstRun() => ShowTip();

    protected override void OnUpdate()
    {
        _timer -= Clock.UnscaledDeltaTime;
        if (_timer <= 0)
            ShowTip();
    }

    void ShowTip()
    {
        _timer = _updateMessageInterval;
        if (_message.IsAlive() && _messagesVariants.Length > 0)
            _message.Text = Localization.Translate(_messagesVariants.RandomValue());
    }
}
