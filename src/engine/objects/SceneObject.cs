// An object of a scene or of the interface: a name, a transform, components and children in a fixed order.
namespace Korvel.Engine;

public sealed partial class SceneObject : EngineObject
{
    readonly List<Component> _components = [];

    /// <summary>A new active object at the world's origin, without a parent, in the active scene.</summary>
    public SceneObject(string name = "Object") : this(name, new Transform()) { }

    /// <summary>With a transform of another kind: that of an interface element.</summary>
    public SceneObject(string name, Transform transform)
    {
        Name = name;
        Transform = transform;
        transform.Object = this;
        _components.Add(transform);
        EnterScene();
    }

    public override string Name { get; set; }

    public Transform Transform { get; }

    /// <summary>0 to 31; see <see cref="Layers"/> for their names.</summary>
    public int Layer { get; set; }

    /// <summary>In the order in which they were added; the transform is the first.</summary>
    public IReadOnlyList<Component> Components => _components;

    /// <summary>The first component of this type, base class or interface; disabled ones too.</summary>
    public T? GetComponent<T>() where T : class
    {
        foreach (var component in _components)
            if (component is T wanted && !component.Destroyed)
                return wanted;
        return null;
    }

    public Component? GetComponent(Type type)
    {
        foreach (var component in _components)
            if (type.IsInstanceOfType(component) && !component.Destroyed)
                return component;
        return null;
    }
}
