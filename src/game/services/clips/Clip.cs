namespace Korvel.Vosk;

/// <summary>A video of five seconds, in which the camera flies through a level. Each instance plays once.</summary>
public sealed class Clip : Component
{
    const float Seconds = 5, SecondsToLightUp = 0.35f;

    /// <summary>In one frame, the video advances at most this many seconds, so that it does not jump.</summary>
    const float LongestFrame = 0.1f;

    [Authored] Place _place = null!;
    [Authored] Transform _view = null!;
    [Authored] Image _ring = null!;
    [Authored] Label _left = null!, _name = null!;
    [Authored] Localize _hint = null!;
    [Authored] SceneObject _soon = null!;
    [Authored] Graphic _dark = null!;
    [Authored] Button _close = null!;

    readonly TaskCompletionSource<bool> _end = new();
    ConfLocation? _location;
    string _title = "";
    Vector3 _from, _to;
    Quaternion _turnFrom, _turnTo;
    float _time;

    /// <summary>Whether the video can start at once. Always true if the game runs without a window.</summary>
    public bool IsReady => _place.IsReady || !Places.IsDrawn;

    static PlaceList Places => Host.Current.Store<PlaceList>();

    /// <summary>Sets the level that the video shows, and starts loading its scenery.</summary>
    public void Show(ConfLevel level)
    {
        var scene = Scenes.Check(level.prefab);
        var place = scene.GetComponentInChildren<Place>(inactive: true) ?? throw new ContentException($"The scene \"{level.prefab}\" has no place");
        _place.File = place.File;
        _place.Light = place.Light;
        _place.Grain = place.Grain;
        _place.Reach = place.Reach;
        _place.Cells = place.Cells;
        _place.Shadows = place.Shadows;

        // The camera starts at the player's first cover, because levels are built to be seen from there.
        var seat = scene.Transform.Find("PlayerCover0/Hidden") ?? throw new ContentException($"The scene \"{level.prefab}\" has no first cover");
        var (ahead, up) = (seat.Forward with { Y = 0 }, Vector3.UnitY);
        (_from, _to) = (seat.Position - ahead * 0.6f + up * 1.1f, seat.Position + ahead * 9 + up * 0.25f);
        (_turnFrom, _turnTo) = (seat.Rotation * Maths.FromEuler(new(7, -5, 0)), seat.Rotation * Maths.FromEuler(new(-3, 4, 0)));

        _location = WorldNavigator.GetLocationOf(level);
        _title = level.name;                        // not the location's name, because several videos show levels of the same location
        Places.UpcomingPlaces.Add(_place);
    }

    /// <summary>Plays the video. Returns true if the player has watched all of it.</summary>
    public Task<bool> Play(bool isForReward)
    {
        _hint.Term = isForReward ? "Video/Hint" : "Video/Between";
        // Set only now, because the language may have changed since the video was loaded.
        _name.Text = Localization.Translate(_title).InCapitals();
        _soon.SetActive(_location != null && !WorldNavigator.IsLocationUnlocked(_location.id));
        Object.SetActive(true);
        TimeService.Instance!.IsStopped = true;
        Sound.Mute();
        return _end.Task;
    }

    protected override void OnCreated()
    {
        _close.Clicked.Add(() => End(isWatched: false));
        Glide();
    }

    protected override void OnUpdate()
    {
        _time += MathF.Min(Clock.UnscaledDeltaTime, LongestFrame);
        Glide();
        if (_time >= Seconds)
            End(isWatched: true);
    }

    protected override void OnDestroyed() => Places.UpcomingPlaces.Remove(_place);

    void Glide()
    {
        float part = Maths.Clamp01(_time / Seconds);
        _view.Position = Vector3.Lerp(_from, _to, Ease.InOutSine.At(part));
        _view.Rotation = Quaternion.Slerp(_turnFrom, _turnTo, part);
        _ring.FillAmount = 1 - part;
        _left.Text = $"{(int)MathF.Ceiling(Seconds - _time)}";
        _dark.Color = _dark.Color with { A = 1 - Maths.Clamp01(_time / SecondsToLightUp) };
    }

    /// <summary>Ends the video, and lets the game continue.</summary>
    void End(bool isWatched)
    {
        if (_end.Task.IsCompleted)
            return;
        _view.Object.GetComponent<Camera>()!.Priority = -1;         // otherwise, this frame would still show the scenery of the video
        Object.SetActive(false);
        Destroy(Object);
        TimeService.Instance!.IsStopped = false;
        if (GameSettings.SoundIsActive)
            Sound.Unmute();
        _end.SetResult(isWatched);
    }
}
