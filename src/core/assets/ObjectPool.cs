namespace Korvel.Vosk.Core;

/// <summary>A component that must react when its object is taken from the pool or returned to it.</summary>
public interface IPooled
{
    void OnReused();

    void OnReleased();
}

/// <summary>Attached to every pooled object. Remembers the template from which the object was cloned.</summary>
public sealed class TemplateReference : Component
{
    public SceneObject? Template { get; internal set; }

    /// <summary>Number of times the object was returned to its pool.</summary>
    internal int Use { get; set; }
}

/// <summary>Clones a template, and reuses the clones that were released.</summary>
public sealed class ObjectPool : Component
{
    readonly List<SceneObject> _buffer = [], _inactive = [];

    public SceneObject? Template { get; private set; }

    public ObjectPool Init(SceneObject template)
    {
        Template = template;
        return this;
    }

    public SceneObject Reuse()
    {
        SceneObject instance;
        if (_inactive.Count == 0)
            instance = InstantiateObject();
        else
        {
            instance = _inactive[^1];
            _inactive.RemoveAt(_inactive.Count - 1);
        }
        instance.SetActive(true);
        foreach (var part in instance.GetComponents<IPooled>())
            part.OnReused();
        return instance;
    }

    /// <summary>Creates another object of this pool. The pool reuses it only after it was released.</summary>
    public SceneObject InstantiateObject()
    {
        var instance = Instantiate(Template!, Transform);
        instance.GetOrCreate<TemplateReference>().Template = Template;
        instance.Destroying += gone =>
        {
            _buffer.Remove(gone);
            _inactive.Remove(gone);
        };
        _buffer.Add(instance);
        return instance;
    }

    public void Release(SceneObject? instance)
    {
        if (!instance.IsAlive())
            return;
        if (!_buffer.Contains(instance))
            throw new Exception($"{instance.Name} doesn't belong to this pool");
        if (_inactive.Contains(instance))
            throw new Exception($"{instance.Name} already released");
        instance.SetActive(false);
        foreach (var part in instance.GetComponents<IPooled>())
            part.OnReleased();
        _inactive.Add(instance);
        instance.GetComponent<TemplateReference>()!.Use++;
    }

    public void Destroy() => Destroy(Object);

    protected override void OnDestroyed()
    {
        var all = _buffer.ToArray();
        _buffer.Clear();
        _inactive.Clear();
        foreach (var instance in all)
            Destroy(instance);
    }
}

public sealed class ObjectPoolManager : LazySingleton<ObjectPoolManager>
{
    readonly OrderedDictionary<SceneObject, ObjectPool> _poolsDict = [];

    /// <summary>Creates a pool that the caller has to destroy.</summary>
    public static ObjectPool CreateLocalPool(SceneObject template) =>
        new SceneObject(template.Name + " Pool").AddComponent<ObjectPool>().Init(template);

    public ObjectPool CreatePool(SceneObject template)
    {
        if (_poolsDict.ContainsKey(template))
            throw new ArgumentException($"{template.Name} has a pool already");
        var pool = CreateLocalPool(template);
        pool.Object.Destroying += _ => UnregisterPool(pool);
        RegisterPool(pool);
        return pool;
    }

    public void RegisterPool(ObjectPool pool) => _poolsDict.Add(pool.Template!, pool);

    public void UnregisterPool(ObjectPool pool)
    {
        if (_poolsDict.TryGetValue(pool.Template!, out var known) && ReferenceEquals(known, pool))
            _poolsDict.Remove(pool.Template!);
    }

    public ObjectPool EnsurePoolByTemplate(SceneObject template) =>
        _poolsDict.TryGetValue(template, out var pool) ? pool : CreatePool(template);

    public static SceneObject ExtractTemplate(SceneObject instance) =>
        instance.GetComponent<TemplateReference>()?.Template.OrNull() ?? throw new Exception($"{instance.Name} doesn't belong to any pool");

    public ObjectPool EnsurePoolByInstance(SceneObject instance) => EnsurePoolByTemplate(ExtractTemplate(instance));

    public void DestroyPoolByTemplate(SceneObject template)
    {
        if (!_poolsDict.TryGetValue(template, out var pool))
            return;
        pool.Destroy();
        UnregisterPool(pool);
    }

    public void DestroyPoolByInstance(SceneObject instance) => DestroyPoolByTemplate(ExtractTemplate(instance));

    public void DestroyAllPools()
    {
        var all = _poolsDict.Values.ToArray();
        _poolsDict.Clear();
        foreach (var pool in all)
            pool.Destroy();
    }

    protected override void OnDestroyed() => DestroyAllPools();
}
