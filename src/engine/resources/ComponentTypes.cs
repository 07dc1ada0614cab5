using System.Collections.Concurrent;
using System.Reflection;

namespace Korvel.Engine;

/// <summary>Another name, with its namespace, by which content knows a component.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class AlsoNamedAttribute(string fullName) : Attribute
{
    public string FullName => fullName;
}

/// <summary>Component and data-asset classes by the short name that content uses. Two that share one are written in full.</summary>
public static class ComponentTypes
{
    static readonly HashSet<Assembly> Read = [];
    static readonly ConcurrentDictionary<string, Type> Types = new();
    static readonly ConcurrentDictionary<string, bool> Shared = new();

    static ComponentTypes() => Add(typeof(ComponentTypes).Assembly);

    /// <summary>Each project that has components of its own says so before content is loaded.</summary>
    public static void Add(Assembly assembly)
    {
        lock (Read)         // who comes second waits until all are there: tests begin side by side
            if (Read.Add(assembly))
                foreach (var type in assembly.GetTypes())
                    if (!type.IsAbstract && !type.IsGenericTypeDefinition && (type.IsSubclassOf(typeof(Component)) || type.IsSubclassOf(typeof(DataAsset))))
                        Add(type);
    }

    static void Add(Type type)
    {
        Types[type.FullName!] = type;
        if (type.GetCustomAttribute<AlsoNamedAttribute>() is { FullName: var other })
        {
            Types[other] = type;
            Types.TryAdd(other[(other.LastIndexOf('.') + 1)..], type);
        }
        if (!Types.TryAdd(type.Name, type) && Types[type.Name] != type)
            Shared[type.Name] = true;
    }

    public static Type? Find(string name) => Shared.ContainsKey(name)
        ? throw new FormatException($"Several components are called {name}: write the name with its namespace") : Types.GetValueOrDefault(name);
}
