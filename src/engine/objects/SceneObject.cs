// An object in a scene or a window: a name, a transform, components and child objects.
using Korvel.Logs;

namespace Korvel.Engine;

public sealed class SceneObject : EngineObject
{
    static readonly string[] Tags = ["Untagged", "Player", "Tutorial", "WeatherFX"];

    string _tag = Tags[0];
    int _layer;
    Scene? _scene;

    /// <summary>Creates an object at the origin of the active scene.</summary>
    public SceneObject(string name = "Object") : this(name, new Transform()) => Host.Current.Scenes.Active.Take(this);

    /// <summary>Creates an object outside all scenes, such as a template. Its components get no callbacks.</summary>
    internal SceneObject(string name, Transform transform)
    {
        Name = name;
        Transform = transform;
        transform.Object = this;
        ComponentList.Add(transform);
    }

    public override string Name { get; set; }

    public Transform Transform { get; }

    /// <summary>A number from 0 to 31: see <see cref="Layers"/>.</summary>
    public int Layer
    {
        get => _layer;
        set
        {
            if (value is >= 0 and < 32)
                _layer = value;
            else
                Log.Error($"\"{Name}\" cannot have the layer {value}: layers go from 0 to 31");
        }
    }

    /// <summary>One of <see cref="Tags"/>.</summary>
    public string Tag
    {
        get => _tag;
        set => _tag = IsTag(value) ? value : throw new ArgumentException($"There is no tag \"{value}\"");
    }

    public bool ActiveSelf { get; internal set; } = true;

    /// <summary>Whether this object and all objects above it are switched on and belong to a scene.</summary>
    public bool ActiveInScene { get; internal set; }

    public Scene? Scene => Transform.Root.Object.OwnScene;

    /// <summary>Raised just before the object is destroyed. Its components and children still exist.</summary>
    public event Action<SceneObject>? Destroying;

    /// <summary>All components, oldest first. The first is always the transform.</summary>
    internal List<Component> ComponentList { get; } = [];

    internal bool IsBeingDestroyed { get; set; }

    /// <summary>The scene of a root object; null for an object that has a parent.</summary>
    internal Scene? OwnScene
    {
        get => _scene;
        set
        {
            _scene = value;
            Host.Current.Lifecycle.Refresh(this);
        }
    }

    public void SetActive(bool active)
    {
        if (active == ActiveSelf)
            return;
        if (active && IsBeingDestroyed)
            return;
        ActiveSelf = active;
        Host.Current.Lifecycle.Refresh(this);
    }

    public void SetLayer(int layer, bool withChildren = true)
    {
        Layer = layer;
        if (withChildren)
            for (int i = 0; i < Transform.ChildCount; i++)
                Transform.GetChild(i).Object.SetLayer(layer);
    }

    public T AddComponent<T>() where T : Component, new() => (T)Add(new T());

    /// <summary>Adds a component and returns it. A second <see cref="RigidBody"/> is not added: the first one is returned.</summary>
    internal Component Add(Component component)
    {
        if (component is RigidBody && GetComponent<RigidBody>() is { } present)
            return present;
        component.Object = this;
        ComponentList.Add(component);
        if (ActiveInScene)
            Host.Current.Lifecycle.Refresh(component);
        return component;
    }

    /// <summary>Returns the first component of type T (a class or interface), or null. Disabled components count, too.</summary>
    public T? GetComponent<T>() where T : class
    {
        foreach (var component in ComponentList)
            if (component is T wanted && !component.Destroyed)
                return wanted;
        return null;
    }

    public Component? GetComponent(Type type)
    {
        foreach (var component in ComponentList)
            if (type.IsInstanceOfType(component) && !component.Destroyed)
                return component;
        return null;
    }

    public List<T> GetComponents<T>() where T : class => [.. ComponentList.OfType<T>()];

    /// <summary>Returns the first T on this object or one of its children, or null.</summary>
    public T? GetComponentInChildren<T>(bool inactive = false) where T : class
    {
        if (!inactive && !ActiveInScene)
            return null;
        if (GetComponent<T>() is { } own)
            return own;
        for (int i = 0; i < Transform.ChildCount; i++)
            if (Transform.GetChild(i).Object.GetComponentInChildren<T>(inactive) is { } found)
                return found;
        return null;
    }

    public List<T> GetComponentsInChildren<T>(bool inactive = false) where T : class
    {
        var found = new List<T>();
        Collect(found, inactive);
        return found;
    }

    /// <summary>Returns the nearest T on this object or above it, or null.</summary>
    public T? GetComponentInParent<T>() where T : class
    {
        for (var at = Transform; at is not null; at = at.Parent)
            if (at.Object.GetComponent<T>() is { } found)
                return found;
        return null;
    }

    /// <summary>Returns the first active object with this name in all loaded scenes, or null.</summary>
    public static SceneObject? Find(string name) => Host.Current.Scenes.Find(name);

    internal void Collect<T>(List<T> found, bool inactive) where T : class
    {
        if (!inactive && !ActiveInScene)
            return;
        foreach (var component in ComponentList)
            if (component is T wanted && !component.Destroyed)
                found.Add(wanted);
        for (int i = 0; i < Transform.ChildCount; i++)
            Transform.GetChild(i).Object.Collect(found, inactive);
    }

    internal static bool IsTag(string name) => Array.IndexOf(Tags, name) >= 0;

    internal void RaiseDestroying()
    {
        var watchers = Destroying;
        Destroying = null;
        watchers?.Invoke(this);
    }
}
