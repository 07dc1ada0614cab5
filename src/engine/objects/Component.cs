// The base of all components. A component reacts to events by overriding the On... methods below.
using System.Collections;

namespace Korvel.Engine;

/// <summary>Marks a field that scenes and templates can set. When an object is copied, the value is copied, too.</summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class AuthoredAttribute : Attribute;

public abstract partial class Component : EngineObject
{
    SceneObject? _object;
    bool _enabled = true;

    internal readonly int[] ListIndices = [-1, -1, -1, -1];
    internal readonly Callbacks WantedCallbacks;
    internal bool WasCreated, Listens, HadFirstRun, CallbacksRemoved;

    protected Component() => WantedCallbacks = CallbackTable.Of(GetType());

    public SceneObject Object
    {
        get => _object ?? throw new NullReferenceException($"{GetType().Name} does not belong to a scene object");
        internal set => _object = value;
    }

    public Transform Transform => Object.Transform;

    public override string Name
    {
        get => _object is null ? "" : _object.Name;
        set => Object.Name = value;
    }

    /// <summary>A disabled component still gets <see cref="OnCreated"/>, but no updates.</summary>
    [Authored]
    public bool Enabled
    {
        get => _enabled;
        set
        {
            if (value == _enabled)
                return;
            _enabled = value;
            if (_object is { ActiveInScene: true } && Host.Exists)
                Host.Current.Lifecycle.Refresh(this);
        }
    }

    public bool IsActiveAndEnabled => _enabled && _object is { ActiveInScene: true } && !Destroyed;

    public T? GetComponent<T>() where T : class => Object.GetComponent<T>();

    public T? GetComponentInChildren<T>(bool inactive = false) where T : class => Object.GetComponentInChildren<T>(inactive);

    public List<T> GetComponentsInChildren<T>(bool inactive = false) where T : class => Object.GetComponentsInChildren<T>(inactive);

    public T? GetComponentInParent<T>() where T : class => Object.GetComponentInParent<T>();

    /// <summary>Starts a routine and runs it up to its first wait before returning.</summary>
    public Routine StartRoutine(IEnumerator routine) => Host.Current.Routines.Start(this, routine);

    /// <summary>Stops a routine. Does nothing if it has ended or is null.</summary>
    public void StopRoutine(Routine? routine) => routine?.Stop();

    public void StopAllRoutines() => Host.Current.Routines.StopAll(this);

    /// <summary>Called once, when the object first becomes active.</summary>
    protected internal virtual void OnCreated() { }

    /// <summary>Called each time the component becomes active, after <see cref="OnCreated"/>.</summary>
    protected internal virtual void OnEnabled() { }

    /// <summary>Called once, before the first update. By then, all objects of the scene exist.</summary>
    protected internal virtual void OnFirstRun() { }

    protected internal virtual void OnUpdate() { }

    protected internal virtual void OnPhysicsStep() { }

    protected internal virtual void OnLateUpdate() { }

    /// <summary>Called each time the component becomes inactive, and before it is destroyed.</summary>
    protected internal virtual void OnDisabled() { }

    protected internal virtual void OnDestroyed() { }

    /// <summary>Called when this object and another one touch. At least one of them needs a rigid body.</summary>
    protected internal virtual void OnCollisionEntered(Collider other, Vector3 point) { }

    protected internal virtual void OnTriggerEntered(Collider other) { }

    protected internal virtual void OnTriggerLeft(Collider other) { }

    protected internal virtual void OnApplicationPaused(bool paused) { }

    protected internal virtual void OnApplicationFocus(bool focused) { }

    protected internal virtual void OnApplicationQuit() { }
}
