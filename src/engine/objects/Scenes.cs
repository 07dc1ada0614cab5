// Several scenes can be loaded at the same time. New objects join the active scene and
// are destroyed with it. Persistent objects belong to a scene that is never unloaded.
namespace Korvel.Engine;

public sealed class Scene
{
    readonly List<SceneObject> _roots = [];

    internal Scene(string path) => Path = path;

    /// <summary>The file, such as "Assets/Scenes/Levels/Yard1.yaml".</summary>
    public string Path { get; }

    public string Name => System.IO.Path.GetFileNameWithoutExtension(Path);

    public bool IsLoaded { get; internal set; }

    public IReadOnlyList<SceneObject> Roots => _roots;

    internal void Take(SceneObject root)
    {
        if (root.OwnScene == this)
            return;
        root.OwnScene?.Forget(root);
        _roots.Add(root);
        root.OwnScene = this;
    }

    internal void Forget(SceneObject root) => _roots.Remove(root);
}

/// <summary>A scene that is being loaded. Check <see cref="IsDone"/> in each frame.</summary>
public sealed class SceneLoad
{
    /// <summary>From 0 to 1. It stops at 0.9 while <see cref="AllowActivation"/> is false.</summary>
    public float Progress { get; internal set; }

    public bool IsDone { get; internal set; }

    /// <summary>Whether the scene may appear. While this is false, loading does not finish.</summary>
    public bool AllowActivation { get; set; } = true;

    public Scene? Scene { get; internal set; }

    public Exception? Failure { get; internal set; }
}

public static class Scenes
{
    public const string Folder = "Assets/Scenes/", Extension = ".yaml";

    static SceneList All => Host.Current.Scenes;

    /// <summary>Number of loaded scenes. The scene of persistent objects does not count.</summary>
    public static int Count => All.Loaded.Count;

    public static IReadOnlyList<Scene> Loaded => All.Loaded;

    /// <summary>The scene that new objects join.</summary>
    public static Scene Active
    {
        get => All.Active;
        set
        {
            if (value.IsLoaded)
                All.Active = value;
        }
    }

    /// <summary>Starts to load a scene, by its name or path. Scenes that are already loaded stay.</summary>
    public static SceneLoad Load(string pathOrName) => All.Load(pathOrName);

    /// <summary>Unloads a scene. Its objects are destroyed at the end of the frame.</summary>
    public static Task Unload(Scene scene) => All.Unload(scene);

    /// <summary>Whether there is a scene with this path below <see cref="Folder"/>, such as "Levels/Yard1".</summary>
    public static bool Exists(string path) => Host.Current.Resources.ScenePath(Folder + path + Extension) != null;

    /// <summary>Reads a scene without starting it. Throws if the file has a mistake.</summary>
    public static SceneObject Check(string path) => Host.Current.Resources.ReadScene(Folder + path + Extension);

    /// <summary>Returns the first active component of this class in all loaded scenes, or null.</summary>
    public static T? FindFirst<T>() where T : class
    {
        foreach (var root in All.Roots())
            if (root.GetComponentInChildren<T>() is { } found)
                return found;
        return null;
    }

    public static List<T> FindAll<T>() where T : class
    {
        var found = new List<T>();
        foreach (var root in All.Roots())
            root.Collect(found, inactive: false);
        return found;
    }
}

sealed class SceneList
{
    readonly Host _host;
    readonly List<(string Path, SceneLoad Load)> _loading = [];
    readonly List<Scene> _unloaded = [];
    readonly Scene _first = new("") { IsLoaded = true };

    public SceneList(Host host)
    {
        _host = host;
        Active = _first;
    }

    public Scene Persistent { get; } = new("Persistent") { IsLoaded = true };

    public List<Scene> Loaded { get; } = [];

    /// <summary>The scene that new objects join.</summary>
    public Scene Active { get; set; }

    public IEnumerable<SceneObject> Roots() =>
        Loaded.Prepend(_first).Prepend(Persistent).SelectMany(scene => scene.Roots.ToArray());

    public SceneObject? Find(string name)
    {
        foreach (var root in Roots())
            if (Find(root, name) is { } found)
                return found;
        return null;

        static SceneObject? Find(SceneObject at, string name)
        {
            if (!at.ActiveInScene)
                return null;
            if (at.Name == name)
                return at;
            foreach (var child in at.Transform)
                if (Find(child.Object, name) is { } found)
                    return found;
            return null;
        }
    }

    public SceneLoad Load(string pathOrName)
    {
        var load = new SceneLoad();
        _loading.Add((pathOrName, load));
        return load;
    }

    public void PutLoadedInPlace()
    {
        for (int i = 0; i < _loading.Count; i++)
        {
            var (wanted, load) = _loading[i];
            load.Progress = 0.9f;
            if (!load.AllowActivation)
                continue;
            _loading.RemoveAt(i--);
            try
            {
                string path = _host.Resources.ScenePath(wanted) ?? throw new ContentException($"There is no scene \"{wanted}\"");
                var content = _host.Resources.ReadScene(path);
                var scene = new Scene(path) { IsLoaded = true };
                Loaded.Add(scene);
                if (Active == _first)
                    Active = scene;
                while (content.Transform.ChildCount > 0)
                {
                    var root = content.Transform.GetChild(0);
                    content.Transform.Release(root);
                    scene.Take(root.Object);
                }
                load.Scene = scene;
                load.Progress = 1;
            }
            catch (Exception failure)
            {
                load.Failure = failure;
                _host.Report(failure, $"The scene \"{wanted}\" could not be loaded");
            }
            load.IsDone = true;
        }
    }

    public Task Unload(Scene scene)
    {
        if (!scene.IsLoaded || !Loaded.Remove(scene))
            throw new InvalidOperationException($"The scene \"{scene.Path}\" is not loaded");
        scene.IsLoaded = false;
        if (Active == scene)
            Active = Loaded.Count > 0 ? Loaded[0] : _first;
        _unloaded.Add(scene);
        return FrameTask.NextFrame();
    }

    /// <summary>Destroys the objects of scenes that were unloaded in this frame.</summary>
    public void DestroyUnloaded()
    {
        foreach (var scene in _unloaded)
            while (scene.Roots.Count > 0)
                EngineObject.DestroyNow(scene.Roots[0]);
        _unloaded.Clear();
    }

    public void Clear()
    {
        foreach (var root in Roots().ToArray())
            EngineObject.DestroyNow(root);
        Loaded.Clear();
    }
}
