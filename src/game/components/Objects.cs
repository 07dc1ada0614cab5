// What ties an entity to the scene: its transform, its rigid body, its animator.
using Korvel.Engine.Figures;
using Korvel.Vosk.Bindings;

namespace ecs;

/// <summary>Without a transform, everything but binding one fails.</summary>
[AuthoredRecord]
public partial struct TRS(Transform? tfm)
{
    /// <summary>
    /// The initializer runs only with the constructor that takes a transform. A default TRS skips
    /// it and holds null until one of the Attach methods or Empty binds a transform.
    /// </summary>
    [Authored] public Transform? tfm = tfm;

    /// <summary>
    /// The setter can be readonly because it writes to the transform and not to the struct. A copy
    /// of this component therefore moves the same object.
    /// </summary>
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

    /// <summary>Against the parent.</summary>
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

    /// <summary>On the ground plane: x and z.</summary>
    public readonly Vector2 pos2d => new(pos.X, pos.Z);

    /// <summary>
    /// Only the reference is replaced: an object that was bound before is not destroyed here.
    /// Copies of the component made earlier go on pointing at the old transform.
    /// </summary>
    public void Attach(string path) => tfm = Assets.Create<SceneObject>(path).Transform;

    public void AttachWithParent(string path, Transform parent) => tfm = Assets.Create<SceneObject>(path, parent).Transform;

    public void AttachTransform(Transform trs) => tfm = trs;

    public void Empty(string name, Vector3 position = default, Quaternion? rotation = null)
    {
        tfm = new SceneObject(name).Transform;
        tfm.Position = position;
        // The parameter is nullable because a default Quaternion is all zeros, which is no
        // rotation at all; leaving it out has to mean Identity.
        tfm.Rotation = rotation ?? Quaternion.Identity;
    }

    /// <summary>
    /// Gives null for a missing child, so the caller can tell; GetChild hides that difference.
    /// </summary>
    public readonly Transform? FindChild(string name) => tfm!.FindRecursive(name);

    /// <summary>The transform itself where there is no such child.</summary>
    public readonly Transform GetChild(string name) => tfm!.FindRecursive(name) ?? tfm!;

    /// <summary>
    /// Goes through GetChild, so an unknown name gives the position of the transform itself and
    /// does not fail.
    /// </summary>
    public readonly Vector3 GetChildPos(string name) => GetChild(name).Position;

    public readonly Vector3 InverseTransformDirection(Vector3 direction) => tfm!.ToLocalDirection(direction);

    public readonly void SetParent(Transform? parent, bool worldPositionStays = false) => tfm!.SetParent(parent, worldPositionStays);

    /// <summary>
    /// Works on the world position, not on the one against the parent: (3, 2, 5) becomes (3, 0, 5).
    /// </summary>
    public readonly void NormalizeY() => tfm!.Position = pos.WithY(0);
}

public partial struct RB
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

    /// <summary>Writing steers a projectile; everything else is moved by forces.</summary>
    public readonly Vector3 vel
    {
        get => rb!.Velocity;
        // The value goes to the ProjectileMover and not to the body. Where there is no mover the
        // assignment does nothing, so reading the velocity back need not give what was written.
        set => rb!.GetComponent<ProjectileMover>()?.SetForce(value);
    }

    public readonly bool isKinematic
    {
        get => rb!.IsKinematic;
        set => rb!.IsKinematic = value;
    }

    /// <summary>
    /// Looks for the body with GetComponent on the given transform. If none is found rb is null,
    /// and every other member here needs it.
    /// </summary>
    public void TakeFrom(Transform tfm) => rb = tfm.GetComponent<RigidBody>();

    public readonly void AddForce(Vector3 force) => rb!.AddForce(force);

    public readonly void AddTorque(Vector3 force) => rb!.AddTorque(force);
}

[AuthoredRecord]
public partial struct Animated
{
    [Authored, NotForScripts] public Animator? animator;

    /// <summary>
    /// Must find an animator before the other methods are called, as they use it without a check.
    /// </summary>
    public void InitFrom(Transform transfrom) => animator = transfrom.GetComponent<Animator>();

    /// <summary>Not while the animator changes from one state to another.</summary>
    public readonly bool TryCancel()
    {
        animator!.SetTrigger("Cancel");
        return true;
    }

    public readonly void SetParam(string name, float value) => animator!.SetFloat(name, value);

    public readonly void SetTrigger(string name) => animator!.SetTrigger(name);

    /// <summary>
    /// Switches the animator component alone; the object it sits on is left as it is.
    /// </summary>
    public readonly void Active(bool state) => animator!.Enabled = state;
}

public partial struct RigidbodyParts
{
    public readonly void SetKinematic(bool value)
    {
        // No list counts as an empty one. Bodies can be destroyed while they are still listed, so
        // each is asked whether it is alive before it is written to.
        foreach (var body in Rigidbodies ?? [])
            if (body.IsAlive())
                body.IsKinematic = value;
    }
}
