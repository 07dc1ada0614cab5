namespace Korvel.Vosk;

/// <summary>
/// Five seconds over everything else, in which the view glides through a place of the campaign. The game stands still and is silent
/// meanwhile. The cross ends it early. It is made for one showing.
/// </summary>
public sealed class Clip : Component
{
    const float Seconds = 5, SecondsToLightUp = 0.35f;

    /// <summary>A stall must not cost the player the clip, nor give it to him.</summary>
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

    /// <summary>Whether the clip would begin without a wait.</summary>
    public bool IsReady => _place.IsReady || !Places.IsDrawn;

    static PlaceList Places => Host.Current.Store<PlaceList>();

    /// <summary>What it will show; the place is made ready from now on.</summary>
    public void Show(ConfLevel level)
    {
        var scene = Scenes.Check(level.prefab);
        var place = scene.GetComponentInChildren<Place>(inactive: true) ?? throw new ContentException($"The scene \"{level.prefab}\" has no place");
        (_place.File, _place.Light, _place.Grain) = (place.File, place.Light, place.Grain);
        (_place.Reach, _place.Cells, _place.Shadows) = (place.Reach, place.Cells, place.Shadows);

        // Where the first fight is seen from, the place looks as it was meant to. From there on over the cover, down the lane.
        var seat = scene.Transform.Find("PlayerCover0/Hidden") ?? throw new ContentException($"The scene \"{level.prefab}\" has no first cover");
        var (ahead, up) = (seat.Forward with { Y = 0 }, Vector3.UnitY);
        (_from, _to) = (seat.Position - ahead * 0.6f + up * 1.1f, seat.Position + ahead * 9 + up * 0.25f);
        (_turnFrom, _turnTo) = (seat.Rotation * Maths.FromEuler(new(7, -5, 0)), seat.Rotation * Maths.FromEuler(new(-3, 4, 0)));

        _location = WorldNavigator.Locations.Find(conf => WorldNavigator.Levels.IndexOf(level) is var index
            && index >= conf.start_level_index && index <= conf.finish_level_index);
        _title = level.name;                        // the next clip is of another level in the same location
        Places.UpcomingPlaces.Add(_place);
    }

    /// <summary>True when it was watched to its end.</summary>
    public Task<bool> Play(bool isForReward)
    {
        _hint.Term = isForReward ? "Video/Hint" : "Video/Between";
        _name.Text = Localization.Translate(_title).InCapitals();       // the language may be another one by now
        _soon.SetActive(_location != null && !WorldNavigator.IsLocationUnlocked(_location.id));     // he may have got there meanwhile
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

    /// <summary>Everything is as before when others hear of it.</summary>
    void End(bool isWatched)
    {
        if (_end.Task.IsCompleted)
            return;
        Object.SetActive(false);
        Destroy(Object);
        TimeService.Instance!.IsStopped = false;
        if (GameSettings.SoundIsActive)
            Sound.Unmute();
        _end.SetResult(isWatched);
    }
}
