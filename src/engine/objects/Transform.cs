// Where an object is: local numbers below a parent, world numbers derived from them when somebody asks.
// The world is left-handed: x right, y up, z ahead. A change marks everything below as outdated, nothing more.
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

    /// <summary>True for itself, too.</summary>
    public bool IsBelow(Transform other) => ReferenceEquals(this, other) || Parent?.IsBelow(other) == true;

    public Transform Root => Parent is null ? this : Parent.Root;

    /// <summary>Number of objects right below this one, inactive ones too.</summary>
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

    /// <summary>The scale against the world; exact unless a turned object stands below an unevenly scaled one.</summary>
    public Vector3 WorldScale
    {
        get { Refresh(); return _scale; }
    }

    /// <summary>Writing it looks that way with the head up; the roll before does not count.</summary>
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

    /// <summary>A direct child by name, inactive ones too; "a/b/c" goes down one level a name.</summary>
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

    /// <summary>Returns a point of this object's own frame as the world sees it: scaled, turned and moved.</summary>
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

    /// <summary>Returns a vector of this object's own frame as the world sees it: scaled and turned.</summary>
    public Vector3 ToWorldVector(Vector3 local) => (local * WorldScale).Turned(_rotation);

    public Vector3 ToLocalVector(Vector3 world) => Unscale(world.Turned(Quaternion.Conjugate(Rotation)), _scale);

    /// <summary>Returns a direction of this object's own frame as the world sees it: only turned.</summary>
    public Vector3 ToWorldDirection(Vector3 local) => local.Turned(Rotation);

    public Vector3 ToLocalDirection(Vector3 world) => world.Turned(Quaternion.Conjugate(Rotation));

    /// <summary>The new parent, or none for the root of the scene. Keeps the world pose, or else the local numbers.</summary>
    public void SetParent(Transform? parent, bool keepWorldPose = true)
    {
        if (ReferenceEquals(parent, Parent))
            return;
        for (var above = parent; above is not null; above = above.Parent)
            if (ReferenceEquals(above, this))
                throw new ArgumentException($"\"{Name}\" cannot stand below itself");

        var (position, rotation, scale) = (Position, Rotation, WorldScale);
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

    /// <summary>Puts a new object below this one without any notice; it is not active yet.</summary>
    internal void Adopt(Transform child)
    {
        child.Parent = this;
        _children.Add(child);
    }

    /// <summary>The opposite: the child stands alone, in no scene.</summary>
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

    /// <summary>A child came, went, moved in the order or changed its active flag.</summary>
    protected internal virtual void ChildrenChanged() { }

    /// <summary>Marks the world numbers of this object and of all below it as outdated.</summary>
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

    /// <summary>The local position that counts; interface elements work it out from their parent's size.</summary>
    protected virtual Vector3 FindLocalPosition() => _localPosition;

    protected void Refresh()
    {
        if (!_outdated)
            return;
        Check();
        if (Parent is null)
        {
            (_position, _rotation, _scale) = (FindLocalPosition(), _localRotation, _localScale);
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

    /// <summary>What stands below a scale of zero, as a window that is about to grow, has no size there: zero, never NaN.</summary>
    static Vector3 Unscale(Vector3 length, Vector3 scale) => new(
        scale.X == 0 ? 0 : length.X / scale.X, scale.Y == 0 ? 0 : length.Y / scale.Y, scale.Z == 0 ? 0 : length.Z / scale.Z);

    /// <summary>A destroyed transform stays outdated, so that asking a living one costs nothing more.</summary>
    void Check()
    {
        if (Destroyed)
            throw new NullReferenceException($"\"{Name}\" has been destroyed, but somebody still uses its transform");
    }

    /// <summary>Takes over how a template stands.</summary>
    internal virtual void CopyFrom(Transform template)
    {
        (_localPosition, _localRotation, _localScale) = (template._localPosition, template._localRotation, template._localScale);
    }
}
