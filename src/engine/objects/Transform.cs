// Position, rotation and scale of an object, relative to its parent and in
// the world. Coordinates are left-handed: x is right, y is up, z is forward.
using System.Collections;

namespace Korvel.Engine;

public class Transform : Component, IEnumerable<Transform>
{
    readonly List<Transform> _children = [];
    Vector3 _localPosition;
    Quaternion _localRotation = Quaternion.Identity;
    Vector3 _localScale = Vector3.One;

    Vector3 _position, _scale = Vector3.One;
    Quaternion _rotation = Quaternion.Identity;
    bool _outdated = true;

    public Transform? Parent { get; private set; }

    /// <summary>Whether the other transform is this one, its parent, or a parent further up.</summary>
    public bool IsBelow(Transform other) => ReferenceEquals(this, other) || Parent?.IsBelow(other) == true;

    public Transform Root => Parent is null ? this : Parent.Root;

    /// <summary>Number of direct children, including inactive ones.</summary>
    public int ChildCount => _children.Count;

    public virtual Vector3 LocalPosition
    {
        get => _localPosition;
        set { _localPosition = value; Outdate(); }
    }

    public Quaternion LocalRotation
    {
        get => _localRotation;
        set { _localRotation = value; Outdate(); }
    }

    public Vector3 LocalScale
    {
        get => _localScale;
        set { _localScale = value; Outdate(); }
    }

    public Vector3 LocalEuler
    {
        get => Maths.ToEuler(_localRotation);
        set => LocalRotation = Maths.FromEuler(value);
    }

    public Vector3 Position
    {
        get { Refresh(); return _position; }
        set => LocalPosition = Parent is null ? value : Parent.ToLocalPoint(value);
    }

    public Quaternion Rotation
    {
        get { Refresh(); return _rotation; }
        set => LocalRotation = Parent is null ? value : Quaternion.Inverse(Parent.Rotation) * value;
    }

    /// <summary>The scale in the world. It is not exact for a rotated object whose parent is stretched.</summary>
    public Vector3 WorldScale
    {
        get { Refresh(); return _scale; }
    }

    /// <summary>The direction of the object's z axis. Setting it turns the object, but keeps it upright.</summary>
    public Vector3 Forward
    {
        get => Vector3.UnitZ.Turned(Rotation);
        set => Rotation = Maths.LookRotation(value);
    }

    public Vector3 Right
    {
        get => Vector3.UnitX.Turned(Rotation);
        set => Rotation = Maths.FromTo(Vector3.UnitX, value);
    }

    public Vector3 Up
    {
        get => Vector3.UnitY.Turned(Rotation);
        set => Rotation = Maths.FromTo(Vector3.UnitY, value);
    }

    public int SiblingIndex
    {
        get => Parent is null ? 0 : Parent._children.IndexOf(this);
        set
        {
            if (Parent is null)
                return;
            var siblings = Parent._children;
            siblings.Remove(this);
            siblings.Insert(Math.Clamp(value, 0, siblings.Count), this);
            Parent.ChildrenChanged();
        }
    }

    public Transform GetChild(int index) => _children[index];

    /// <summary>Returns a child by its name or by a path such as "a/b/c", or null. Inactive children count, too.</summary>
    public Transform? Find(string path)
    {
        int slash = path.IndexOf('/');
        string name = slash < 0 ? path : path[..slash];
        foreach (var child in _children)
            if (child.Name == name)
                return slash < 0 ? child : child.Find(path[(slash + 1)..]);
        return null;
    }

    public void LookAt(Vector3 point) => Rotation = Maths.LookRotation(point - Position);

    public Vector3 ToWorldPoint(Vector3 local)
    {
        Refresh();
        return _position + (local * _scale).Turned(_rotation);
    }

    public Vector3 ToLocalPoint(Vector3 world)
    {
        Refresh();
        return Unscale((world - _position).Turned(Quaternion.Conjugate(_rotation)), _scale);
    }

    /// <summary>Converts the offset between two points into world coordinates.</summary>
    public Vector3 ToWorldVector(Vector3 local) => (local * WorldScale).Turned(_rotation);

    public Vector3 ToLocalVector(Vector3 world) => Unscale(world.Turned(Quaternion.Conjugate(Rotation)), _scale);

    /// <summary>Converts a direction into world coordinates. The object's scale has no effect.</summary>
    public Vector3 ToWorldDirection(Vector3 local) => local.Turned(Rotation);

    public Vector3 ToLocalDirection(Vector3 world) => world.Turned(Quaternion.Conjugate(Rotation));

    /// <summary>Makes this object a child of another one, or a root object of its scene if the parent is null.</summary>
    /// <param name="keepWorldPose">True to keep position, rotation and scale in the world; false to keep the local values.</param>
    public void SetParent(Transform? parent, bool keepWorldPose = true)
    {
        if (ReferenceEquals(parent, Parent))
            return;
        for (var above = parent; above is not null; above = above.Parent)
            if (ReferenceEquals(above, this))
                throw new ArgumentException($"\"{Name}\" cannot be moved below itself");

        var position = Position;
        var rotation = Rotation;
        var scale = WorldScale;
        var scene = Object.Scene;
        var former = Parent;
        former?._children.Remove(this);
        if (former is null)
            Object.OwnScene?.Forget(Object);
        Parent = parent;
        parent?._children.Add(this);
        Outdate();
        if (keepWorldPose)
        {
            Position = position;
            Rotation = rotation;
            LocalScale = parent is null ? scale : Unscale(scale, parent.WorldScale);
        }
        if (parent is null)
            scene?.Take(Object);
        else
            Object.OwnScene = null;
        former?.ChildrenChanged();
        parent?.ChildrenChanged();
    }

    public IEnumerator<Transform> GetEnumerator() => _children.GetEnumerator();

    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    /// <summary>Adds a child without activating it or calling any callbacks.</summary>
    internal void Adopt(Transform child)
    {
        child.Parent = this;
        _children.Add(child);
    }

    /// <summary>Removes a child without calling any callbacks. The child belongs to no scene afterwards.</summary>
    internal void Release(Transform child)
    {
        _children.Remove(child);
        child.Parent = null;
    }

    internal void Detach()
    {
        if (Parent is { } parent)
        {
            parent._children.Remove(this);
            parent.ChildrenChanged();
        }
        else
        {
            Object.OwnScene?.Forget(Object);
        }
    }

    /// <summary>Called when a child was added, removed, reordered, switched on or switched off.</summary>
    protected internal virtual void ChildrenChanged() { }

    /// <summary>Marks the world values of this object and all its children as outdated.</summary>
    protected internal void Outdate()
    {
        if (_outdated)
        {
            Check();
            return;
        }
        _outdated = true;
        foreach (var child in _children)
            child.Outdate();
    }

    /// <summary>Returns the local position. A <see cref="RectTransform"/> calculates it from the size of its parent.</summary>
    protected virtual Vector3 FindLocalPosition() => _localPosition;

    protected void Refresh()
    {
        if (!_outdated)
            return;
        Check();
        if (Parent is null)
        {
            _position = FindLocalPosition();
            _rotation = _localRotation;
            _scale = _localScale;
        }
        else
        {
            Parent.Refresh();
            _position = Parent._position + (FindLocalPosition() * Parent._scale).Turned(Parent._rotation);
            _rotation = Parent._rotation * _localRotation;
            _scale = Parent._scale * _localScale;
        }
        _outdated = false;
    }

    static Vector3 Unscale(Vector3 length, Vector3 scale) => new(
        scale.X == 0 ? 0 : length.X / scale.X, scale.Y == 0 ? 0 : length.Y / scale.Y, scale.Z == 0 ? 0 : length.Z / scale.Z);

    void Check()
    {
        if (Destroyed)
            throw new NullReferenceException($"\"{Name}\" is destroyed, but its transform is still used");
    }

    internal virtual void CopyFrom(Transform template)
    {
        _localPosition = template._localPosition;
        _localRotation = template._localRotation;
        _localScale = template._localScale;
    }
}
