// An object of a scene or of the interface: a name, a transform, components and children in a fixed order.
using Korvel.Logs;

namespace Korvel.Engine;

public sealed class SceneObject : EngineObject
{
    static readonly string[] Tags = ["Untagged", "Player", "Tutorial", "WeatherFX"];

    string _tag = Tags[0];
    int _layer;
    Scene? _scene;

    /// <summary>A new active object at the world's origin, without a parent, in the active scene.</summary>
    public SceneObject(string name = "Object") : this(name, new Transform()) => Host.Current.Scenes.Active.Take(this);

    /// <summary>Makes an object outside every scene, as a template is: nothing on it is called.</summary>
    internal SceneObject(string name, Transform transform)
    {
        Name = name;
        Transform = transform;
        transform.Object = this;
        ComponentList.Add(transform);
    }

    public override string Name { get; set; }

    public Transform Transform { get; }

    /// <summary>0 to 31; see <see cref="Layers"/> for their names. Another number, as of an unknown name, changes nothing.</summary>
    public int Layer
    {
        get => _layer;
        set
        {
            if (value is >= 0 and < 32)
                _layer = value;
            else
                Log.Error($"\"{Name}\" cannot be put on the layer {value}");
        }
    }

    /// <summary>The object's tag, one of a closed list.</summary>
    public string Tag
    {
        get => _tag;
        set => _tag = IsTag(value) ? value : throw new ArgumentException($"There is no tag \"{value}\"");
    }

    /// <summary>Its own flag; see <see cref="ActiveInScene"/>.</summary>
    public bool ActiveSelf { get; internal set; } = true;

    /// <summary>Whether this object and everything above it is active, in a scene.</summary>
    public bool ActiveInScene { get; internal set; }

    public Scene? Scene => Transform.Root.Object.OwnScene;

    /// <summary>
    /// Raised once when the object goes, whatever the cause; it is still alive then. For those who are not on the object.
    /// </summary>
    public event Action<SceneObject>? Destroying;

    /// <summary>All components in the order in which they were added; the transform is the first.</summary>
    internal List<Component> ComponentList { get; } = [];

    internal bool IsLeaving { get; set; }

    /// <summary>The scene of a root object; none for one below another.</summary>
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
        if (active == ActiveSelf || active && IsLeaving)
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

    /// <summary>An object has one body: whoever adds a second gets the first.</summary>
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

    /// <summary>The first component of this type, base class or interface; disabled ones too.</summary>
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

    /// <summary>Returns the first such component of this object or below it, depth first in the order of children.</summary>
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

    /// <summary>The nearest on this object or above it.</summary>
    public T? GetComponentInParent<T>() where T : class
    {
        for (var at = Transform; at is not null; at = at.Parent)
            if (at.Object.GetComponent<T>() is { } found)
                return found;
        return null;
    }

    /// <summary>The first active object of this name in all loaded scenes.</summary>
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
