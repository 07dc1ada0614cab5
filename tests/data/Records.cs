using System.Collections;
using System.Reflection;
using sheaf;

namespace Korvel.Data.Tests;

/// <summary>Fills records of any type with random values, and compares them field by field.</summary>
static class Records
{
    const int Deepest = 5;

    public static T Filled<T>(int seed) where T : new() => (T)Value(typeof(T), new Random(seed), 0)!;

    public static object? Value(Type type, Random random, int depth)
    {
        if (type == typeof(string))
            return new string((char)random.Next('a', 'ſ'), random.Next(0, 50));
        if (type == typeof(bool))
            return random.Next(2) == 1;
        if (type.IsEnum)
            return Enum.ToObject(type, random.Next(-200, 200));
        if (type == typeof(int))
            return random.Next(int.MinValue, int.MaxValue) >> random.Next(32);
        if (type == typeof(uint))
            return (uint)random.NextInt64() >> random.Next(32);
        if (type == typeof(long))
            return random.NextInt64(long.MinValue, long.MaxValue) >> random.Next(64);
        if (type == typeof(ulong))
            return (ulong)random.NextInt64(long.MinValue, long.MaxValue) >> random.Next(64);
        if (type == typeof(float))
            return random.NextSingle() - 0.5f;
        if (type == typeof(double))
            return random.NextDouble() - 0.5;
        object made = Activator.CreateInstance(type)!;
        if (made is IList list)
        {
            for (int count = depth < Deepest ? random.Next(1, 20 >> depth) : 0; count > 0; count--)
                list.Add(Value(type.GetGenericArguments()[0], random, depth + 1));
            return list;
        }
        foreach (var field in Fields(type))
            field.SetValue(made, Value(field.FieldType, random, depth + 1));
        return made;
    }

    public static string? Difference(object? a, object? b, string path = "") => Differences(a, b, path).FirstOrDefault();

    public static IEnumerable<string> Differences(object? a, object? b, string path = "")
    {
        if (a is IList first && b is IList second)
            return first.Count != second.Count ? [$"{path}: {first.Count} and {second.Count} elements"]
                : Enumerable.Range(0, first.Count).SelectMany(i => Differences(first[i], second[i], $"{path}[{i}]"));
        if (a is IMetaStruct && a.GetType() == b?.GetType())
            return Fields(a.GetType()).SelectMany(field => Differences(field.GetValue(a), field.GetValue(b), $"{path}.{field.Name}"));
        return Equals(a, b) ? [] : [$"{path}: {a} and {b}"];
    }

    static IEnumerable<FieldInfo> Fields(Type type) =>
        type.GetFields(BindingFlags.Public | BindingFlags.Instance).Where(field => field.FieldType != typeof(FieldsMask));
}
