// One host is one running program: its scenes, clocks, resources and everything that the game keeps in statics.
// The window and the tests drive the same host, frame by frame. A thread has one host at a time, and a new one starts
// empty, so that tests never meet each other's state.
using System.Runtime.CompilerServices;

namespace Korvel.Engine;

public sealed partial class Host : IDisposable
{
    [ThreadStatic] static Host? _current;

    readonly Dictionary<Type, object> _stores = [];

    /// <summary>The host of this thread.</summary>
    public static Host Current => _current ?? throw new InvalidOperationException("No host runs on this thread");

    public static bool Exists => _current != null;

    /// <summary>
    /// The one T of this host, made on first use. What other programs keep in static fields lives in such a store.
    /// </summary>
    public T Store<T>() where T : class, new()
    {
        if (_stores.TryGetValue(typeof(T), out object? store))
            return Unsafe.As<T>(store);
        var made = new T();
        _stores.Add(typeof(T), made);
        return made;
    }
}
