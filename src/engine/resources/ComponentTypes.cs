using System.Collections.Concurrent;
using System.Reflection;

namespace Korvel.Engine;

/// <summary>Gives a component a second full name that content can use for it.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class AlsoNamedAttribute(string fullName) : Attribute
{
    public string FullName => fullName;
}

/// <summary>Finds the classes of components and assets by their names in content.</summary>
public static class ComponentTypes
{
    static readonly HashSet<Assembly> Read = [];
    static readonly ConcurrentDictionary<string, Type> Types = new();
    static readonly ConcurrentDictionary<string, bool> Shared = new();

    static ComponentTypes() => Add(typeof(ComponentTypes).Assembly);

    /// <summary>Lets content use the components of a project. Has to be called before content is loaded.</summary>
    public static void Add(Assembly assembly)
    {
        lock (Read)         // tests call this on several threads at once
            if (Read.Add(assembly))
                foreach (var type in assembly.GetTypes())
                    if (!type.IsAbstract && !type.IsGenericTypeDefinition && CanBeInContent(type))
                        Add(type);
    }

    static bool CanBeInContent(Type type) => type.IsSubclassOf(typeof(Component)) || type.IsSubclassOf(typeof(DataAsset));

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

    public static Type? Find(string name)
    {
        if (Shared.ContainsKey(name))
            throw new FormatException($"Several components are called {name}: write the name with its namespace");
        return Types.GetValueOrDefault(name);
    }
}
