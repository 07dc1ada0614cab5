// Loads templates, icons, sounds and shared data by path. An index
// contains all allowed paths, so that scripts cannot read other files.
namespace Korvel.Engine;

/// <summary>A loaded resource that is not a scene object. Loading the same path again returns the same asset.</summary>
public abstract class Asset : EngineObject
{
    public virtual Asset Copy() => (Asset)MemberwiseClone();
}

public sealed class BytesAsset(byte[] bytes) : Asset
{
    public byte[] Bytes { get; } = bytes;
}

/// <summary>An asset whose [Authored] fields are set in a file of content/assets. All objects that refer to it share it.</summary>
public abstract class DataAsset : Asset;

public static class Resources
{
    /// <summary>Returns the resource, or null if there is none. T can also be a component of the template at this path.</summary>
    public static T? Load<T>(string path) where T : class => Host.Current.Resources.Load(path, typeof(T)) as T;

    public static EngineObject? Load(string path, Type type) => Host.Current.Resources.Load(path, type);

    /// <summary>Returns all resources of this type in a folder and below it, ordered by path.</summary>
    public static T[] LoadAll<T>(string folder) where T : class => Host.Current.Resources.LoadAll<T>(folder);

    /// <summary>Starts to read the templates in a folder on another thread, because they will be needed soon.</summary>
    public static void ReadAhead(string folder) => Host.Current.Resources.ReadAhead(folder);

    /// <summary>All content files, for code that reads them itself instead of loading a resource.</summary>
    public static ContentSource Content => Host.Current.Resources.Content;
}

sealed class ResourceIndex
{
    const string Templates = "templates/", SceneFiles = "scenes/", Assets = "assets/", Bytes = "bytes/", Yaml = ".yaml";

    readonly Host _host;
    readonly Dictionary<string, string> _templates = [], _scenes = [], _assets = [], _bytes = [];
    readonly Dictionary<(string Path, Type Kind), EngineObject?> _loaded = [];
    readonly TreeReader _trees;

    public ResourceIndex(Host host, ContentSource content)
    {
        _host = host;
        Content = content;
        _trees = new TreeReader(this);
        foreach (string file in content.Files)
        {
            Index(file, Templates, _templates);
            Index(file, Assets, _assets);
            Index(file, Bytes, _bytes);
            if (file.StartsWith(SceneFiles, StringComparison.Ordinal) && file.EndsWith(Yaml, StringComparison.Ordinal))
                _scenes.Add(Scenes.Folder + file[SceneFiles.Length..], file);
        }
    }

    public ContentSource Content { get; }

    public EngineObject? Load(string path, Type type)
    {
        if (type == typeof(SceneObject))
            return Template(path);
        if (type.IsSubclassOf(typeof(Component)) || type.IsInterface)
            return Template(path)?.GetComponent(type);
        var asset = Asset(path, type);
        return type.IsInstanceOfType(asset) ? asset : null;
    }

    public T[] LoadAll<T>(string folder) where T : class =>
    [
        .. _templates.Keys.Concat(_assets.Keys).Concat(_bytes.Keys)
            .Where(path => path.StartsWith(folder + "/", StringComparison.Ordinal))
            .Distinct().Order(StringComparer.Ordinal)
            .Select(path => Load(path, typeof(T)) as T).OfType<T>(),
    ];

    public void ReadAhead(string folder)
    {
        string[] files = [.. _templates.Where(template => template.Key.StartsWith(folder + "/", StringComparison.Ordinal)).Select(static template => template.Value)];
        Task.Run(() => _trees.ParseAhead(files));
    }

    public string? ScenePath(string pathOrName) =>
        _scenes.ContainsKey(pathOrName) ? pathOrName : _scenes.Keys.FirstOrDefault(path => Path.GetFileNameWithoutExtension(path) == pathOrName);

    /// <summary>Reads a scene and returns a new object whose children are the root objects of the scene.</summary>
    public SceneObject ReadScene(string path) => _trees.Read(_scenes[path]);

    /// <summary>Returns a template, or null if there is none. Each file is read only once.</summary>
    public SceneObject? Template(string path)
    {
        if (!_templates.TryGetValue(path, out string? file))
            return null;
        var key = (path, typeof(SceneObject));
        if (!_loaded.TryGetValue(key, out var template))
            _loaded[key] = template = _trees.Read(file);
        return (SceneObject?)template;
    }

    public string? TemplateFile(string path) => _templates.GetValueOrDefault(path);

    EngineObject? Asset(string path, Type type)
    {
        var key = (path, type);
        if (_loaded.TryGetValue(key, out var asset))
            return asset;
        if (type == typeof(BytesAsset))
            asset = _bytes.TryGetValue(path, out string? file) ? new BytesAsset(Content.Read(file)) { Name = path } : null;
        else if (typeof(DataAsset).IsAssignableFrom(type))
            asset = _assets.TryGetValue(path, out string? file) ? _trees.ReadAsset(file, path) : null;
        else
            asset = _host.Store<AssetKinds>().Load(path, type);
        return _loaded[key] = asset;
    }

    static void Index(string file, string folder, Dictionary<string, string> index)
    {
        if (file.StartsWith(folder, StringComparison.Ordinal))
            index.TryAdd(file[folder.Length..^Path.GetExtension(file).Length], file);
    }
}

/// <summary>Loads assets that have no file of their own but are lines of a table.</summary>
public sealed class AssetKinds
{
    readonly Dictionary<Type, Func<string, EngineObject?>> _loaders = new()
    {
        [typeof(Sprite)] = Sprite.Load,
        [typeof(AudioClip)] = AudioClip.Load,
    };

    internal EngineObject? Load(string path, Type type) => _loaders.TryGetValue(type, out var loader) ? loader(path) : null;
}
