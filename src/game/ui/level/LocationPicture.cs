namespace Korvel.Vosk;

/// <summary>Draws the image of a location or an operation for its loading screen.</summary>
public sealed class LocationPicture : Component
{
    /// <summary>Seconds to wait after a fight or a loading screen before the game draws an image.</summary>
    const float QuietSeconds = 1.5f;

    [Authored] Place _place = null!;
    [Authored] SceneObject _stage = null!;
    [Authored] Camera _camera = null!;

    /// <summary>The images of locations and operations, by the paths of their scenes.</summary>
    sealed class Album
    {
        public readonly Dictionary<string, RenderTexture> Taken = [];
        public readonly HashSet<string> Begun = [];

        /// <summary>Path of the scene whose image the latest loading screen shows.</summary>
        public string Awaited = "";
    }

    static PlaceList Places => Host.Current.Store<PlaceList>();

    public static RenderTexture? Of(ConfLocation location) => Of(SceneOf(location));

    /// <summary>The image of the latest loading screen, or null if it is not drawn yet.</summary>
    public static RenderTexture? OfLatestLoading => Of(Host.Current.Store<Album>().Awaited);

    /// <summary>Returns the image of a scene, or null if it is not drawn yet.</summary>
    public static RenderTexture? Of(string scene) => IsFirst(scene) ? LoadingPicture.Dawn : Host.Current.Store<Album>().Taken.GetValueOrDefault(scene);

    public static void Prepare(ConfLocation location) => Prepare(SceneOf(location));

    /// <summary>Starts to draw the image of a scene, unless an earlier call has done so.</summary>
    public static void Prepare(string scene)
    {
        if (IsFirst(scene) || !Places.IsDrawn || !Host.Current.Store<Album>().Begun.Add(scene))
            return;
        var picture = Assets.CreateImmortal<LocationPicture>("Main/LocationPicture");
        picture.StartRoutine(picture.Take(scene));
    }

    /// <summary>Starts to draw the image that the loading screen needs. All other images have to wait.</summary>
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
        _place.File = place.File;
        _place.Light = place.Light;
        _place.Grain = place.Grain;
        _place.Reach = place.Reach;
        _place.Cells = place.Cells;
        _place.Shadows = place.Shadows;

        StandBehind(scene.Transform.Find("PlayerCover0/Hidden")!);
        if (scene.Transform.Find("PictureStage") is { } own)            // only in scenes where he would stand on water otherwise
            _stage.Transform.Position = own.Position;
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

    /// <summary>Whether the game is too busy to draw the image.</summary>
    static bool HasToWait(string path)
    {
        if (G.MainLoaderIsVisible || UI.IsShowed<PlayerWindow>())
            return true;
        bool isLoading = UI.IsShowed<FadeWindow>() || UI.IsShowed<LoadLevelWindow>();
        return isLoading && !IsAwaited(path);
    }

    IEnumerator Take(string path)
    {
        // Waits for a quiet moment, so that the game does not stutter.
        float left = QuietSeconds;
        while (left > 0 && !IsAwaited(path))
        {
            yield return null;
            left = HasToWait(path) ? QuietSeconds : left - Clock.UnscaledDeltaTime;
        }
        MakeReady(path);
        while (!_place.IsReady || HasToWait(path))
            yield return null;
        var picture = LoadingPicture.NewPicture();
        (_camera.Target, _camera.Backdrop) = (picture, _place);
        _stage.SetActive(true);
        yield return new WaitFrames(3);
        // Waits until this image is complete. Does not wait while a level loads, because IsIncomplete then describes the level.
        while (Places.IsIncomplete && !UI.IsShowed<LoadLevelWindow>())
            yield return null;
        Host.Current.Store<Album>().Taken[path] = picture;
        Destroy(Object);
    }
}
