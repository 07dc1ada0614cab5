namespace Korvel.Vosk;

/// <summary>
/// Takes a photograph of a place before it is loaded, at the latest behind the loading screen that shows it. The place is made ready
/// beside the running game. A location is shown by its first level, the first one by the picture that the game began with; an operation by
/// its own scene, which has another light.
/// </summary>
public sealed class LocationPicture : Component
{
    /// <summary>Seconds until a menu stands still.</summary>
    const float Coming = 1.5f;

    [Authored] Place _place = null!;
    [Authored] SceneObject _stage = null!;
    [Authored] Camera _camera = null!;

    /// <summary>By the paths of scenes.</summary>
    sealed class Album
    {
        public readonly Dictionary<string, RenderTexture> Taken = [];
        public readonly HashSet<string> Begun = [];

        /// <summary>That of the latest loading screen.</summary>
        public string Awaited = "";
    }

    static PlaceList Places => Host.Current.Store<PlaceList>();

    public static RenderTexture? Of(ConfLocation location) => Of(SceneOf(location));

    /// <summary>Of what loaded last: a level's location, or an operation.</summary>
    public static RenderTexture? OfLatestLoading => Of(Host.Current.Store<Album>().Awaited);

    /// <summary>Null until it is taken.</summary>
    public static RenderTexture? Of(string scene) => IsFirst(scene) ? LoadingPicture.Dawn : Host.Current.Store<Album>().Taken.GetValueOrDefault(scene);

    public static void Prepare(ConfLocation location) => Prepare(SceneOf(location));

    /// <summary>Begins the picture of a scene, if it has none yet.</summary>
    public static void Prepare(string scene)
    {
        if (IsFirst(scene) || !Places.IsDrawn || !Host.Current.Store<Album>().Begun.Add(scene))
            return;
        var picture = Assets.CreateImmortal<LocationPicture>("Main/LocationPicture");
        picture.StartRoutine(picture.Take(scene));
    }

    /// <summary>For a loading screen: all others wait until the level has been played.</summary>
    public static void Await(string scene)
    {
        Host.Current.Store<Album>().Awaited = scene;
        Prepare(scene);
    }

    public static string SceneOf(ConfLocation location) => WorldNavigator.Levels[(int)location.start_level_index].prefab;

    static bool IsFirst(string scene) => scene == WorldNavigator.Levels[0].prefab;

    void MakeReady(string path)
    {
        var scene = Scenes.Check(path);
        var place = scene.GetComponentInChildren<Place>(inactive: true)!;
        (_place.File, _place.Light, _place.Grain) = (place.File, place.Light, place.Grain);
        (_place.Reach, _place.Cells, _place.Shadows) = (place.Reach, place.Cells, place.Shadows);

        StandBehind(scene.Transform.Find("PlayerCover0/Hidden")!);
        Places.UpcomingPlaces.Add(_place);
    }

    void StandBehind(Transform seat)
    {
        const float pastTheCover = 9.2f;
        var ahead = (seat.Forward with { Y = 0 }).Normalized();
        _stage.Transform.Position = seat.Position with { Y = 0 } + ahead * pastTheCover;
        _stage.Transform.Rotation = Maths.LookRotation(ahead);
    }

    protected override void OnDestroyed() => Places.UpcomingPlaces.Remove(_place);

    static bool IsAwaited(string path) => UI.IsShowed<LoadLevelWindow>() && Host.Current.Store<Album>().Awaited == path;

    /// <summary>A fight has no time for it either.</summary>
    static bool IsInTheWay(string path) =>
        G.MainLoaderIsVisible || UI.IsShowed<PlayerWindow>() || !IsAwaited(path) && (UI.IsShowed<FadeWindow>() || UI.IsShowed<LoadLevelWindow>());

    IEnumerator Take(string path)
    {
        // Whoever waits for the menu or for another level does not wait for this, and a menu that is just coming has no time for it.
        for (float left = Coming; left > 0 && !IsAwaited(path); left = IsInTheWay(path) ? Coming : left - Clock.UnscaledDeltaTime)
            yield return null;
        MakeReady(path);
        while (!_place.IsReady || IsInTheWay(path))
            yield return null;
        var picture = LoadingPicture.NewPicture();
        (_camera.Target, _camera.Backdrop) = (picture, _place);
        _stage.SetActive(true);
        yield return new WaitFrames(3);
        while (Places.IsIncomplete && !UI.IsShowed<LoadLevelWindow>())  // there only the level is missing, and the picture is wanted now
            yield return null;
        Host.Current.Store<Album>().Taken[path] = picture;
        Destroy(Object);
    }
}
