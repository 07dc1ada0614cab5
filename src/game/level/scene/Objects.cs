// Components that connect an entity with its object in the scene.
// Scripts use the public members by name, so do not rename them.
using Korvel.Engine.Animation;

namespace ecs;

/// <summary>The transform of an entity's scene object. Most members throw until a transform is assigned.</summary>
[AuthoredRecord]
public struct TRS(Transform? tfm)
{
    [Authored] public Transform? tfm = tfm;

    public readonly Vector3 pos
    {
        get => tfm!.Position;
        set => tfm!.Position = value;
    }

    public readonly Quaternion rot
    {
        get => tfm!.Rotation;
        set => tfm!.Rotation = value;
    }

    public readonly Vector3 scale
    {
        get => tfm!.LocalScale;
        set => tfm!.LocalScale = value;
    }

    public readonly Vector3 forward
    {
        get => tfm!.Forward;
        set => tfm!.Forward = value;
    }

    public readonly Vector3 up => tfm!.Up;

    public readonly Vector3 right => tfm!.Right;

    public readonly Vector2 pos2d => new(pos.X, pos.Z);

    public void Attach(string path) => tfm = Assets.Create<SceneObject>(path).Transform;

    public void AttachWithParent(string path, Transform parent) => tfm = Assets.Create<SceneObject>(path, parent).Transform;

    public void AttachTransform(Transform trs) => tfm = trs;

    public void Empty(string name, Vector3 position = default, Quaternion? rotation = null)
    {
        tfm = new SceneObject(name).Transform;
        tfm.Position = position;
        tfm.Rotation = rotation ?? Quaternion.Identity;
    }

    public readonly Transform? FindChild(string name) => tfm!.FindRecursive(name);

    public readonly Transform GetChild(string name) => tfm!.FindRecursive(name) ?? tfm!;

    public readonly Vector3 GetChildPos(string name) => GetChild(name).Position;

    public readonly Vector3 InverseTransformDirection(Vector3 direction) => tfm!.ToLocalDirection(direction);

    public readonly void SetParent(Transform? parent, bool worldPositionStays = false) => tfm!.SetParent(parent, worldPositionStays);

    public readonly void NormalizeY() => tfm!.Position = pos.WithY(0);
}

public struct RB
{
    public RigidBody? rb;

    public readonly Vector3 pos
    {
        get => rb!.Position;
        set => rb!.Position = value;
    }

    public readonly Quaternion rot
    {
        get => rb!.Rotation;
        set => rb!.Rotation = value;
    }

    /// <summary>Velocity. Can be set only for projectiles.</summary>
    public readonly Vector3 vel
    {
        get => rb!.Velocity;
        set => rb!.GetComponent<ProjectileMover>()?.SetForce(value);
    }

    public readonly bool isKinematic
    {
        get => rb!.IsKinematic;
        set => rb!.IsKinematic = value;
    }

    /// <summary>Highest speed at which physics pushes overlapping bodies apart.</summary>
    public readonly float maxDepenetrationVelocity
    {
        get => rb!.MaxDepenetrationVelocity;
        set => rb!.MaxDepenetrationVelocity = value;
    }

    public void TakeFrom(Transform tfm) => rb = tfm.GetComponent<RigidBody>();

    public readonly void AddForce(Vector3 force) => rb!.AddForce(force);

    public readonly void AddTorque(Vector3 force) => rb!.AddTorque(force);
}

public struct RigidbodyParts
{
    public Korvel.HList<RigidBody> Rigidbodies;

    public readonly void SetKinematic(bool value)
    {
        for (int i = 0; i < Rigidbodies.Count; i++)
            if (Rigidbodies[i].IsAlive())
                Rigidbodies[i].IsKinematic = value;
    }
}

[AuthoredRecord]
public struct Animated
{
    [Authored, NotForScripts] public Animator? animator;

    public void InitFrom(Transform transfrom) => animator = transfrom.GetComponent<Animator>();

    /// <summary>Sets the animator's trigger "Cancel". During a change to another animation, does nothing and returns false.</summary>
    public readonly bool TryCancel() => animator!.TryCancel();

    public readonly void SetParam(string name, float value) => animator!.SetFloat(name, value);

    public readonly void SetTrigger(string name) => animator!.SetTrigger(name);

    public readonly void Active(bool state) => animator!.Enabled = state;
}

[AuthoredRecord]
public struct Highlight
{
    [Authored, NotForScripts] public Outline? Outline;

    public readonly void SetActive(bool state) => Outline!.Enabled = state;

    public readonly void OverrideHighlightData(Color color, float width) => (Outline!.Color, Outline.Width) = (color, width);
}

public struct ObjectMaterials
{
    [NotForScripts] public List<Renderer>? Renderers;

    public void TakeFrom(Transform trs)
    {
        Renderers ??= [];
        if (trs.GetComponentInChildren<Renderer>(inactive: true) is { } renderer)
            Renderers.Add(renderer);
    }

    public readonly void ChangeMaterial(string texturePath = "")
    {
        if (texturePath.Length == 0 || Renderers is not { Count: > 0 })
            return;
        var material = Assets.Load<Material>(texturePath).Copy();
        foreach (var renderer in Renderers)
            renderer.Materials = [.. renderer.Materials.Select(_ => material)];
    }
}

/// <summary>Materials whose texture moves, such as water.</summary>
public struct MaterialsComponent
{
    [NotForScripts] public Korvel.HList<Material> Materials;

    public readonly void AddMainOffset(Vector2 offset)
    {
        for (int i = 0; i < Materials.Count; i++)
            Materials[i].MainOffset += offset;
    }
}

public struct ColorMarksTag
{
    public Korvel.HList<EnumColorMarkType> Colors;

    public void Add(EnumColorMarkType type)
    {
        if (!Contains(type))
            Colors.Add(type);
    }

    public void Remove(EnumColorMarkType type) => Colors.Remove(type);

    public readonly bool Contains(EnumColorMarkType type) => Colors.Contains(type);
}

public struct Destructible
{
    [NotForScripts] public List<SceneObject>? Details, IgnoredDetails;
    [NotForScripts] public SceneObject? Core;

    /// <summary>Breaks the object into pieces and throws them.</summary>
    public readonly void Destruct(Vector3? force = null, Vector3 torque = default)
    {
        foreach (var piece in Details ?? [])
        {
            if (!piece.IsAlive())
                continue;
            piece.Transform.SetParent(null);
            piece.SetLayer(Layers.IndexOf("DestructibleWall"));         // bullets pass through loose pieces
            (piece.GetComponent<Collider>() ?? Physical.AddBox(piece)).Enabled = true;
            Physical.Push(piece, force ?? Vector3.UnitY, torque);
        }
    }
}

/// <summary>An object that can be shot but is not a unit.</summary>
public struct Shootable
{
    public ConfShootable? Config;
}
