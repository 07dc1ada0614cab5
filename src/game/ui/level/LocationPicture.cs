using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <summary>
/// Takes a photograph of a location before it is loaded, at the latest behind the loading screen that shows it. Its place is made ready
/// beside the running game. The first location has the picture that the game began with.
/// </summary>
public sealed class LocationPicture : Component
{
    /// <summary>Seconds until a menu stands still.</summary>
    const float Coming = 1.5f;

    [Authored] Place _place = null!;
    [Authored] SceneObject _stage = null!;
    [Authored] FigureBody _player = null!;
    [Authored] Camera _camera = null!;

    uint _location;

    sealed class Album
    {
        public readonly Dictionary<uint, RenderTexture> Taken = [];
        public readonly HashSet<uint> Begun = [];
    }

    static PlaceList Places => Host.Current.Store<PlaceList>();

    /// <summary>Null until it is taken.</summary>
    public static RenderTexture? Of(ConfLocation location) => IsFirst(location) ? LoadingPicture.Dawn : Host.Current.Store<Album>().Taken.GetValueOrDefault(location.id);

    /// <summary>Begins the picture of a location, if it has none yet.</summary>
    public static void Prepare(ConfLocation location)
    {
        if (IsFirst(location) || !Places.IsDrawn || !Host.Current.Store<Album>().Begun.Add(location.id))
            return;
        Assets.CreateImmortal<LocationPicture>("Main/LocationPicture").Begin(location);
    }

    static bool IsFirst(ConfLocation location) => location.start_level_index == 0;

    void Begin(ConfLocation location)
    {
        _location = location.id;
        var scene = Scenes.Check(WorldNavigator.Levels[(int)location.start_level_index].prefab);
        var place = scene.GetComponentInChildren<Place>(inactive: true)!;
        (_place.File, _place.Light, _place.Grain) = (place.File, place.Light, place.Grain);
        (_place.Reach, _place.Cells, _place.Shadows) = (place.Reach, place.Cells, place.Shadows);

        StandBehind(scene.Transform.Find("PlayerCover0/Hidden")!);
        Places.UpcomingPlaces.Add(_place);
        StartRoutine(Take());
    }

    void StandBehind(Transform seat)
    {
        const float pastTheCover = 9.2f;
        var ahead = (seat.Forward with { Y = 0 }).Normalized();
        _stage.Transform.Position = seat.Position with { Y = 0 } + ahead * pastTheCover;
        _stage.Transform.Rotation = Maths.LookRotation(ahead);
    }

    protected override void OnDestroyed() => Places.UpcomingPlaces.Remove(_place);

    IEnumerator Take()
    {
        // Behind the first loading screen nothing is drawn, and a fight has no time for it.
        while (!_place.IsReady || G.MainLoaderIsVisible || UI.IsShowed<PlayerWindow>())
            yield return null;
        // Nor has a menu that is just coming.
        for (float left = Coming; left > 0 && !UI.IsShowed<LoadLevelWindow>(); left -= Clock.UnscaledDeltaTime)
            yield return null;
        var picture = LoadingPicture.NewPicture();
        (_camera.Target, _camera.Backdrop) = (picture, _place);
        _player.Look = G.Character.Equipment.GetLook();
        _stage.SetActive(true);
        yield return new WaitFrames(3);
        while (Places.IsIncomplete && !UI.IsShowed<LoadLevelWindow>())  // there only the level is missing, and the picture is wanted now
            yield return null;
        Host.Current.Store<Album>().Taken[_location] = picture;
        Destroy(Object);
    }
}
