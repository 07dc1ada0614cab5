using System.Collections.Concurrent;
using System.Reflection;

namespace Korvel.Engine;

/// <summary>Component and data-asset classes by the short name that content uses.</summary>
public static class ComponentTypes
{
    static readonly ConcurrentDictionary<Assembly, bool> Read = new();
    static readonly ConcurrentDictionary<string, Type> Types = new();

    static ComponentTypes() => Add(typeof(ComponentTypes).Assembly);

    /// <summary>Each project that has components of its own says so before content is loaded.</summary>
    public static void Add(Assembly assembly)
    {
        if (!Read.TryAdd(assembly, true))
            return;
        foreach (var type in assembly.GetTypes())
            if (!type.IsAbstract && !type.IsGenericTypeDefinition
                && (type.IsSubclassOf(typeof(Component)) || type.IsSubclassOf(typeof(DataAsset))))
                if (!Types.TryAdd(type.Name, type) && Types[type.Name] != type)
                    throw new InvalidOperationException($"Two components are called {type.Name}");
    }

    public static Type? Find(string name) => Types.GetValueOrDefault(name);
}
