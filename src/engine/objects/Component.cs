// The base of everything that can be put on a scene object. The host calls the operations below in the order of one
// frame; each override is found once per class, so what a component does not override costs nothing.
using System.Collections;

namespace Korvel.Engine;

/// <summary>Marks a field that templates and scenes can set, and that a copy takes over.</summary>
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

    /// <summary>The scene object that carries this component.</summary>
    public SceneObject Object
    {
        get => _object ?? throw new NullReferenceException($"{GetType().Name} stands on no scene object");
        internal set => _object = value;
    }

    public Transform Transform => Object.Transform;

    public override string Name
    {
        get => _object is null ? "" : _object.Name;
        set => Object.Name = value;
    }

    /// <summary>A disabled component gets no first run and no updates.</summary>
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

    /// <summary>Runs up to the first wait before it returns.</summary>
    public Routine StartRoutine(IEnumerator routine) => Host.Current.Routines.Start(this, routine);

    /// <summary>A finished or missing routine is ignored.</summary>
    public void StopRoutine(Routine? routine) => routine?.Stop();

    public void StopAllRoutines() => Host.Current.Routines.StopAll(this);

    /// <summary>Called once, when the object first becomes active: inside the call that made it, for an active copy.</summary>
    protected internal virtual void OnCreated() { }

    /// <summary>Called at each activation, after <see cref="OnCreated"/>.</summary>
    protected internal virtual void OnEnabled() { }

    /// <summary>Called once, before the first update; never inside the call that made the object.</summary>
    protected internal virtual void OnFirstRun() { }

    protected internal virtual void OnUpdate() { }

    protected internal virtual void OnPhysicsStep() { }

    protected internal virtual void OnLateUpdate() { }

    /// <summary>Called at each deactivation, and before destruction.</summary>
    protected internal virtual void OnDisabled() { }

    protected internal virtual void OnDestroyed() { }

    /// <summary>A body bumped into this object's collider, or this body into another one.</summary>
    protected internal virtual void OnCollisionEntered(Collider other, Vector3 point) { }

    /// <summary>Called on the object of an area when a collider came in.</summary>
    protected internal virtual void OnTriggerEntered(Collider other) { }

    protected internal virtual void OnTriggerLeft(Collider other) { }

    protected internal virtual void OnApplicationPaused(bool paused) { }

    protected internal virtual void OnApplicationFocus(bool focused) { }

    protected internal virtual void OnApplicationQuit() { }
}
