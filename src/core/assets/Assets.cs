namespace Korvel.Vosk.Core;

public sealed class NullResourcesLoadException : Exception
{
    public NullResourcesLoadException(string message) : base(message) { }

    public NullResourcesLoadException(string path, Exception inner)
        : base($"The file on this path does not exist in the resources {path}", inner) { }
}

/// <summary>Loads, clones and pools resources. Throws an exception if a resource is missing.</summary>
public static class Assets
{
    public static T Load<T>(string path) where T : EngineObject => Resources.Load<T>(path) ?? throw NotFound(path);

    public static T[] LoadAll<T>(string path) where T : EngineObject =>
        Resources.LoadAll<T>(path) is { Length: > 0 } all ? all : throw NotFound(path);

    /// <summary>Loads a resource in the next frame, so that loading many in a loop does not freeze the game.</summary>
    public static async Task<T> LoadAsync<T>(string path) where T : EngineObject
    {
        await FrameTask.NextFrame();
        try
        {
            return Load<T>(path);
        }
        catch (Exception)
        {
            throw NotFound(path);
        }
    }

    public static T Create<T>(T? template) where T : EngineObject =>
        template.IsAlive() ? EngineObject.Instantiate(template) : throw new NullReferenceException("Asset is null, it cant be instantiated");

    public static T Create<T>(T? template, Transform? parent) where T : EngineObject
    {
        if (!template.IsAlive())
            throw new NullReferenceException("Asset is null, it cant be instantiated");
        return parent.IsAlive() ? EngineObject.Instantiate(template, parent) : throw new NullReferenceException("Parent is null");
    }

    public static T Create<T>(string path) where T : EngineObject => EngineObject.Instantiate(Find<T>(path));

    public static T Create<T>(string path, Transform? parent) where T : EngineObject => Create(Find<T>(path), parent);

    public static async Task<T> CreateAsync<T>(string path) where T : EngineObject => Create(await LoadAsync<T>(path));

    public static T CreateImmortal<T>(T? template) where T : EngineObject => Immortal(Create(template));

    public static T CreateImmortal<T>(string path) where T : EngineObject => Immortal(Create(Load<T>(path)));

    public static async Task<T> CreateImmortalAsync<T>(string path) where T : EngineObject => Immortal(await CreateAsync<T>(path));

    public static SceneObject Reuse(SceneObject template) => ObjectPoolManager.Instance.EnsurePoolByTemplate(template).Reuse();

    public static T Reuse<T>(T template) where T : Component => Reuse(template.Object).GetComponent<T>()!;

    public static void Release(SceneObject? instance)
    {
        if (instance.IsAlive())
            ObjectPoolManager.Instance.EnsurePoolByInstance(instance).Release(instance);
    }

    /// <summary>Returns an object to its pool after a delay in seconds of game time.</summary>
    public static void Release(SceneObject? instance, float delay)
    {
        int use = instance.IsAlive() && instance.GetComponent<TemplateReference>() is { } mark ? mark.Use : 0;
        Tweens.Later(delay, () =>
        {
            if (instance.IsAlive() && (instance.GetComponent<TemplateReference>()?.Use ?? 0) == use)
                Release(instance);
        });
    }

    static T Find<T>(string path) where T : EngineObject =>
        Resources.Load<T>(path) ?? throw new NullReferenceException($"Asset at path \"{path}\" not found");

    static T Immortal<T>(T made) where T : EngineObject
    {
        if ((made as SceneObject ?? (made as Component)?.Object) is { } holder)
            EngineObject.Persist(holder);
        return made;
    }

    static NullResourcesLoadException NotFound(string path) => new($"File {path} not found.");
}
