// Calls the callbacks of components:
//   OnCreated    once, when the object first becomes active
//   OnEnabled    at each activation; OnDisabled at each deactivation and before destruction
//   OnFirstRun   once, before the first update, after Instantiate has returned
//   OnDestroyed  once, if OnCreated was called
namespace Korvel.Engine;

/// <summary>
/// Turns activation, frame steps and destruction into component callbacks. The Refresh methods
/// compare the wanted state with the flags stored on the object or component and act only on a
/// difference, while Join and Leave keep the call lists in step with Listens. RunFirsts has to run
/// before Update, PhysicsStep and LateUpdate reach a new component, because these skip it until
/// HadFirstRun is set. Callbacks can re-enter this class, so flags are written before the calls
/// they guard.
/// </summary>
sealed class Lifecycle(Host host)
{
    readonly CallList _updates = new(0), _physics = new(1), _lates = new(2), _application = new(3);
    readonly List<Component> _firstRuns = [];
    readonly List<EngineObject> _toDestroy = [];
    readonly List<(double Time, EngineObject Subject)> _toDestroyLater = [];

    /// <summary>Updates whether an object and all its children are active. Calls OnCreated, OnEnabled and OnDisabled where this has changed.</summary>
    public void Refresh(SceneObject subject)
    {
        // A root without a scene counts as inactive, which is why templates get no callbacks.
        bool isAboveActive = subject.Transform.Parent is { } parent ? parent.Object.ActiveInScene : subject.OwnScene != null;
        bool active = isAboveActive && subject.ActiveSelf && !subject.Destroyed;
        if (active == subject.ActiveInScene)
            return;
        // Set before the callbacks: if one of them switches the object back, the nested Refresh
        // does the full walk and both loops here stop.
        subject.ActiveInScene = active;
        var components = subject.ComponentList;
        for (int i = 0; i < components.Count && subject.ActiveInScene == active; i++)
        {
            var component = components[i];
            Refresh(component);
            // Example: if component 2 removes itself, the former 3 moves to index 2, and i goes to
            // 1 and back to 2.
            if (i >= components.Count || !ReferenceEquals(components[i], component))
                i--;                            // the component has removed itself, so the next one has its index now
        }
        if (!active)
            host.Routines.StopAll(subject);
        var transform = subject.Transform;
        for (int i = 0; i < transform.ChildCount && subject.ActiveInScene == active; i++)
        {
            var child = transform.GetChild(i);
            Refresh(child.Object);
            if (i >= transform.ChildCount || !ReferenceEquals(transform.GetChild(i), child))
                i--;
        }
        if (transform.Parent is { } above)
            above.ChildrenChanged();
    }

    public void Refresh(Component component)
    {
        bool active = component.Object.ActiveInScene;
        if (active && !component.WasCreated && !component.Destroyed)
        {
            // Set first, so that a nested Refresh from OnCreated cannot call OnCreated again.
            component.WasCreated = true;
            Guard(component, static part => part.OnCreated(), "OnCreated");
        }
        // Reads the state anew, because OnCreated may have disabled or destroyed the component or
        // switched off its object.
        bool listens = component.Object.ActiveInScene && component.Enabled && !component.Destroyed;
        if (listens == component.Listens)
            return;
        component.Listens = listens;
        if (listens)
        {
            // Joins before OnEnabled: if that callback disables the component, the nested Leave
            // must find it in the lists.
            Join(component);
            Guard(component, static part => part.OnEnabled(), "OnEnabled");
        }
        else
        {
            Leave(component);
            Guard(component, static part => part.OnDisabled(), "OnDisabled");
        }
    }

    public void RunFirsts()
    {
        // The count is read in each round, so components that join during a first run get theirs
        // in the same pass. One that was disabled and enabled again is listed twice, but
        // HadFirstRun lets it run once. One that is disabled now is dropped, and Join lists it
        // again later.
        for (int i = 0; i < _firstRuns.Count; i++)
            if (_firstRuns[i] is { Listens: true, HadFirstRun: false } component)
                RunFirst(component);
        _firstRuns.Clear();
    }

    public void RunFirst(Component component)
    {
        // Set before the call, so a first run that throws is reported but not repeated.
        component.HadFirstRun = true;
        Guard(component, static part => part.OnFirstRun(), "OnFirstRun");
    }

    public void Update() => _updates.Call(host, static part => { if (part.HadFirstRun) part.OnUpdate(); }, "OnUpdate");

    public void PhysicsStep() => _physics.Call(host, static part => { if (part.HadFirstRun) part.OnPhysicsStep(); }, "OnPhysicsStep");

    public void LateUpdate() => _lates.Call(host, static part => { if (part.HadFirstRun) part.OnLateUpdate(); }, "OnLateUpdate");

    /// <summary>
    /// Unlike the update calls, this also reaches components that still wait for their first run.
    /// </summary>
    public void CallAll(Action<Component, bool> call, bool state) => _application.Call(host, part => call(part, state), "OnApplication");

    public void DestroyLater(EngineObject subject, float delay)
    {
        // With a delay of 2.5 at time 10, the subject is due at 12.5. Zero or less puts it in the
        // list for the next RemoveDestroyed.
        if (delay > 0)
            _toDestroyLater.Add((host.Clock.Time + delay, subject));
        else
            _toDestroy.Add(subject);
    }

    public void RemoveDestroyed()
    {
        for (int i = 0; i < _toDestroyLater.Count; i++)
            if (_toDestroyLater[i].Time <= host.Clock.Time)
            {
                _toDestroy.Add(_toDestroyLater[i].Subject);
                _toDestroyLater.RemoveAt(i--);
            }
        // Also handles objects that callbacks add during the loop. An object listed twice is
        // skipped the second time.
        for (int i = 0; i < _toDestroy.Count; i++)
            if (!_toDestroy[i].Destroyed)
                Remove(_toDestroy[i]);
        _toDestroy.Clear();
    }

    public void Remove(EngineObject subject)
    {
        if (subject is Component component and not Transform)
        {
            // Runs while the component is still in the list and not marked, so its last callbacks
            // can still find it with GetComponent.
            RemoveCallbacks(component);
            component.Object.ComponentList.Remove(component);
            component.Destroyed = true;
        }
        else if (subject is SceneObject || subject is Transform)
        {
            var root = subject as SceneObject ?? ((Transform)subject).Object;
            if (root.IsBeingDestroyed)
                return;                         // OnDisabled or OnDestroyed tries to destroy the object again
            // Also makes SetActive(true) do nothing, so a callback cannot switch the object on
            // again.
            root.IsBeingDestroyed = true;
            root.SetActive(false);
            NotifyDestroyed(root);
            // Must come before MarkDestroyed, because Outdate itself throws on a destroyed
            // transform that is already outdated.
            root.Transform.Outdate();           // makes later uses of the transform throw an exception
            MarkDestroyed(root);
            // Takes a root out of its scene's list; the loop in SceneList.DestroyUnloaded ends
            // only because of this.
            root.Transform.Detach();
        }
        else
        {
            subject.Destroyed = true;
        }
    }

    /// <summary>Calls OnDestroyed and raises Destroying, for children first. All objects can still be used during these calls.</summary>
    void NotifyDestroyed(SceneObject subject)
    {
        if (subject.Destroyed)
            return;
        subject.IsBeingDestroyed = true;
        for (int i = 0; i < subject.Transform.ChildCount; i++)
            NotifyDestroyed(subject.Transform.GetChild(i).Object);
        // Loops over a copy, since callbacks may add or remove components.
        foreach (var component in subject.ComponentList.ToArray())
            RemoveCallbacks(component);
        try
        {
            subject.RaiseDestroying();
        }
        catch (Exception failure)
        {
            host.Report(failure, $"SceneObject.Destroying of \"{subject.Name}\"");
        }
    }

    /// <summary>
    /// Runs no callbacks, so it can loop over the lists directly. From here on, the objects are
    /// equal to null.
    /// </summary>
    static void MarkDestroyed(SceneObject subject)
    {
        foreach (var child in subject.Transform)
            MarkDestroyed(child.Object);
        foreach (var component in subject.ComponentList)
            component.Destroyed = true;
        subject.Destroyed = true;
    }

    void RemoveCallbacks(Component component)
    {
        if (component.Destroyed || component.CallbacksRemoved)
            return;
        component.CallbacksRemoved = true;
        // True mainly for a component destroyed alone; for a whole object, SetActive(false) has
        // normally sent OnDisabled already.
        if (component.Listens)
        {
            component.Listens = false;
            Leave(component);
            Guard(component, static part => part.OnDisabled(), "OnDisabled");
        }
        host.Routines.StopAll(component);
        if (component.WasCreated)
            Guard(component, static part => part.OnDestroyed(), "OnDestroyed");
    }

    void Join(Component component)
    {
        var wanted = component.WantedCallbacks;
        // A component that does not want OnFirstRun counts as having had it, or its updates would
        // be skipped forever.
        if (!component.HadFirstRun)
        {
            if ((wanted & Callbacks.FirstRun) != 0)
                _firstRuns.Add(component);
            else
                component.HadFirstRun = true;
        }
        if ((wanted & Callbacks.Update) != 0) _updates.Add(component);
        if ((wanted & Callbacks.PhysicsStep) != 0) _physics.Add(component);
        if ((wanted & Callbacks.LateUpdate) != 0) _lates.Add(component);
        if ((wanted & Callbacks.Application) != 0) _application.Add(component);
    }

    /// <summary>
    /// Leaves _firstRuns alone, as RunFirsts checks Listens itself.
    /// </summary>
    void Leave(Component component)
    {
        _updates.Remove(component);
        _physics.Remove(component);
        _lates.Remove(component);
        _application.Remove(component);
    }

    /// <summary>
    /// Reports an exception instead of passing it on, so one failing component does not interrupt
    /// the others or a half-finished destruction.
    /// </summary>
    void Guard(Component component, Action<Component> call, string name)
    {
        try
        {
            call(component);
        }
        catch (Exception failure)
        {
            host.Report(failure, $"{component.GetType().Name}.{name} of \"{component.Name}\"");
        }
    }
}
