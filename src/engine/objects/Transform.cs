// Where an object is: local numbers below a parent, world numbers derived from them when somebody asks.
// The world is left-handed: x right, y up, z ahead. A change marks everything below as outdated, nothing more.
using System.Numerics;

namespace Korvel.Engine;

public partial class Transform : Component
{
    readonly List<Transform> _children = [];
    Vector3 _localPosition;
    Quaternion _localRotation = Quaternion.Identity;
    Vector3 _localScale = Vector3.One;

    Vector3 _position, _scale = Vector3.One;
    Quaternion _rotation = Quaternion.Identity;
    bool _outdated = true;

    public Transform? Parent { get; private set; }

    public int ChildCount => _children.Count;

    public Transform GetChild(int index) => _children[index];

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

    /// <summary>Scale, rotation and position.</summary>
    public Vector3 ToWorldPoint(Vector3 local)
    {
        Refresh();
        return _position + Vector3.Transform(local * _scale, _rotation);
    }

    public Vector3 ToLocalPoint(Vector3 world)
    {
        Refresh();
        return Vector3.Transform(world - _position, Quaternion.Inverse(_rotation)) / _scale;
    }

    /// <summary>The new parent, or none for the root of the scene. Keeps the world pose, or else the local numbers.</summary>
    public void SetParent(Transform? parent, bool keepWorldPose = true)
    {
        if (ReferenceEquals(parent, Parent))
            return;
        for (var above = parent; above is not null; above = above.Parent)
            if (ReferenceEquals(above, this))
                throw new ArgumentException($"\"{Name}\" cannot stand below itself");

        var (position, rotation, scale) = (Position, Rotation, WorldScale);
        Parent?._children.Remove(this);
        Parent = parent;
        parent?._children.Add(this);
        Outdate();
        if (keepWorldPose)
        {
            Position = position;
            Rotation = rotation;
            LocalScale = parent is null ? scale : scale / parent.WorldScale;
        }
        ParentChanged();
    }

    /// <summary>Marks the world numbers of this object and of all below it as outdated.</summary>
    protected internal void Outdate()
    {
        if (_outdated)
            return;
        _outdated = true;
        foreach (var child in _children)
            child.Outdate();
    }

    void Refresh()
    {
        if (!_outdated)
            return;
        if (Parent is null)
        {
            (_position, _rotation, _scale) = (LocalPosition, _localRotation, _localScale);
        }
        else
        {
            _position = Parent.ToWorldPoint(LocalPosition);
            _rotation = Parent._rotation * _localRotation;
            _scale = Parent._scale * _localScale;
        }
        _outdated = false;
    }

    partial void ParentChanged();
}
