// Finds out which callbacks a component class overrides, so that no frame wastes time on empty ones.
using System.Collections.Concurrent;
using System.Reflection;

namespace Korvel.Engine;

[Flags]
enum Callbacks
{
    None = 0,
    FirstRun = 1,
    Update = 2,
    PhysicsStep = 4,
    LateUpdate = 8,
    Application = 16,
}

static class CallbackTable
{
    static readonly ConcurrentDictionary<Type, Callbacks> Known = new();

    public static Callbacks Of(Type type) => Known.GetOrAdd(type, static type =>
        Overrides(type, Callbacks.FirstRun, "OnFirstRun")
        | Overrides(type, Callbacks.Update, "OnUpdate")
        | Overrides(type, Callbacks.PhysicsStep, "OnPhysicsStep")
        | Overrides(type, Callbacks.LateUpdate, "OnLateUpdate")
        | Overrides(type, Callbacks.Application, "OnApplicationPaused")
        | Overrides(type, Callbacks.Application, "OnApplicationFocus")
        | Overrides(type, Callbacks.Application, "OnApplicationQuit"));

    static Callbacks Overrides(Type type, Callbacks callback, string method) =>
        type.GetMethod(method, BindingFlags.Instance | BindingFlags.NonPublic)!.DeclaringType == typeof(Component)
            ? Callbacks.None : callback;
}

/// <summary>The components that receive one kind of callback. They can be added and removed while the callbacks are running.</summary>
sealed class CallList(int kind)
{
    readonly List<Component?> _components = [];
    int _gaps, _walks;

    public void Add(Component component)
    {
        if (component.ListIndices[kind] >= 0)
            return;
        component.ListIndices[kind] = _components.Count;
        _components.Add(component);
    }

    public void Remove(Component component)
    {
        int index = component.ListIndices[kind];
        if (index < 0)
            return;
        _components[index] = null;
        component.ListIndices[kind] = -1;
        _gaps++;
    }

    /// <summary>Calls all components, except those that are added during the call.</summary>
    public void Call(Host host, Action<Component> call, string name)
    {
        int count = _components.Count;
        _walks++;
        for (int i = 0; i < count; i++)
        {
            if (_components[i] is not { } component)
                continue;
            try
            {
                call(component);
            }
            catch (Exception failure)
            {
                host.Report(failure, $"{component.GetType().Name}.{name} of \"{component.Name}\"");
            }
        }
        _walks--;
        if (_walks == 0 && _gaps > 0)
            Close();
    }

    void Close()
    {
        int next = 0;
        for (int i = 0; i < _components.Count; i++)
        {
            if (_components[i] is not { } component)
                continue;
            component.ListIndices[kind] = next;
            _components[next++] = component;
        }
        _components.RemoveRange(next, _components.Count - next);
        _gaps = 0;
    }
}
