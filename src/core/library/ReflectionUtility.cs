using System.Reflection;

namespace Korvel.Vosk.Core;

public static class ReflectionUtility
{
    const BindingFlags All = BindingFlags.Instance | BindingFlags.Static | BindingFlags.Public | BindingFlags.NonPublic;

    public static IEnumerable<FieldInfo> GetAllFields(this object target, Func<FieldInfo, bool> predicate) =>
        Walk(target, type => type.GetFields(All | BindingFlags.DeclaredOnly)).Where(predicate);

    public static IEnumerable<PropertyInfo> GetAllProperties(this object target, Func<PropertyInfo, bool> predicate) =>
        Walk(target, type => type.GetProperties(All | BindingFlags.DeclaredOnly)).Where(predicate);

    public static IEnumerable<MethodInfo> GetAllMethods(this object target, Func<MethodInfo, bool> predicate) =>
        target.GetType().GetMethods(All).Where(predicate);

    public static FieldInfo? GetField(this object target, string fieldName) => target.GetAllFields(field => field.Name == fieldName).FirstOrDefault();

    public static PropertyInfo? GetProperty(this object target, string propertyName) =>
        target.GetAllProperties(property => property.Name == propertyName).FirstOrDefault();

    public static MethodInfo? GetMethod(this object target, string methodName) => target.GetAllMethods(method => method.Name == methodName).FirstOrDefault();

    static IEnumerable<T> Walk<T>(object target, Func<Type, T[]> members)
    {
        var types = new Stack<Type>();
        for (var type = target.GetType(); type != null; type = type.BaseType)
            types.Push(type);
        foreach (var type in types)
            foreach (var member in members(type))
                yield return member;
    }
}
