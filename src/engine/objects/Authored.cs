// Finds the fields marked [Authored]. Scenes and templates set them by name, and a copy of an object gets the same values.
using System.Collections;
using System.Collections.Concurrent;
using System.Reflection;

namespace Korvel.Engine;

sealed class AuthoredMember(MemberInfo member)
{
    static readonly ConcurrentDictionary<Type, AuthoredMember[]> Known = new();

    readonly FieldInfo? _field = member as FieldInfo;
    readonly PropertyInfo? _property = member as PropertyInfo;

    public string Name => member.Name;

    public Type Type => _field?.FieldType ?? _property!.PropertyType;

    public bool MayBeNull
    {
        get
        {
            var context = new NullabilityInfoContext();
            var info = _field != null ? context.Create(_field) : context.Create(_property!);
            return info.WriteState != NullabilityState.NotNull;
        }
    }

    public object? Get(object owner) => _field != null ? _field.GetValue(owner) : _property!.GetValue(owner);

    public void Set(object owner, object? value)
    {
        if (_field != null)
            _field.SetValue(owner, value);
        else
            _property!.SetValue(owner, value);
    }

    /// <summary>Returns all [Authored] members of a class, those of its base classes first.</summary>
    public static AuthoredMember[] Of(Type type) => Known.GetOrAdd(type, static type =>
    {
        const BindingFlags own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;
        var members = new List<AuthoredMember>();
        for (var at = type; at != null && at != typeof(object); at = at.BaseType)
            members.InsertRange(0, at.GetMembers(own)
                .Where(member => member.IsDefined(typeof(AuthoredAttribute), false))
                .Select(member => new AuthoredMember(member)));
        return [.. members];
    });
}

/// <summary>Finds mistakes in objects that were read from content files.</summary>
public static class Authored
{
    /// <summary>Returns the members that are null although their type does not allow it.</summary>
    public static IEnumerable<string> GapsIn(object owner) =>
        AuthoredMember.Of(owner.GetType()).Where(member => member.Get(owner) == null && !member.MayBeNull).Select(member => member.Name);

    /// <summary>Returns members that refer to the same button, usually by mistake.</summary>
    public static IEnumerable<(string Members, string Button)> TwinsIn(object owner) =>
        from member in AuthoredMember.Of(owner.GetType())
        where member.Get(owner) is Button
        group member.Name by (Button)member.Get(owner)! into twins
        where twins.Count() > 1
        select (string.Join(" and ", twins), twins.Key.Object.Name);
}

/// <summary>Marks a plain class that can be the type of an [Authored] field.</summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class AuthoredRecordAttribute : Attribute;

/// <summary>Copies an object and all its children. References between the copied objects point into the copy.</summary>
static class Cloning
{
    public static EngineObject Copy(EngineObject template, Transform? parent)
    {
        if (template is Asset asset)
            return asset.Copy();
        var original = template as SceneObject ?? ((Component)template).Object;
        var map = new Dictionary<EngineObject, EngineObject>(ReferenceEqualityComparer.Instance);
        var copy = CopyObject(original, map);
        copy.Name = original.Name + "(Clone)";
        foreach (var (from, to) in map)
            if (from is Component and not Transform)
                CopyFields(from, to, map);

        if (parent is null)
        {
            copy.Transform.Outdate();
            Host.Current.Scenes.Active.Take(copy);
        }
        else
        {
            parent.Adopt(copy.Transform);
            copy.Transform.Outdate();
            Host.Current.Lifecycle.Refresh(copy);
            parent.ChildrenChanged();
        }
        return map[template];
    }

    static SceneObject CopyObject(SceneObject original, Dictionary<EngineObject, EngineObject> map)
    {
        var transform = (Transform)Activator.CreateInstance(original.Transform.GetType())!;
        transform.CopyFrom(original.Transform);
        var copy = new SceneObject(original.Name, transform)
        {
            Layer = original.Layer, Tag = original.Tag, ActiveSelf = original.ActiveSelf,
        };
        map.Add(original, copy);
        map.Add(original.Transform, transform);
        foreach (var component in original.ComponentList)
            if (component is not Engine.Transform)
                map.Add(component, copy.Add((Component)Activator.CreateInstance(component.GetType())!));
        foreach (var child in original.Transform)
            transform.Adopt(CopyObject(child.Object, map).Transform);
        return copy;
    }

    static void CopyFields(object from, object to, Dictionary<EngineObject, EngineObject> map)
    {
        foreach (var member in AuthoredMember.Of(from.GetType()))
            member.Set(to, CopyValue(member.Get(from), map));
    }

    static object? CopyValue(object? value, Dictionary<EngineObject, EngineObject> map)
    {
        switch (value)
        {
            case null or string:
                return value;
            case EngineObject reference:
                return map.GetValueOrDefault(reference, reference);
            case Array array:
                var copy = Array.CreateInstance(array.GetType().GetElementType()!, array.Length);
                for (int i = 0; i < array.Length; i++)
                    copy.SetValue(CopyValue(array.GetValue(i), map), i);
                return copy;
            case IList list when value.GetType().IsGenericType:
                var items = (IList)Activator.CreateInstance(value.GetType())!;
                foreach (object? item in list)
                    items.Add(CopyValue(item, map));
                return items;
            case IDictionary pairs:
                var entries = (IDictionary)Activator.CreateInstance(value.GetType())!;
                foreach (DictionaryEntry pair in pairs)
                    entries.Add(CopyValue(pair.Key, map)!, CopyValue(pair.Value, map));
                return entries;
            default:
                if (!value.GetType().IsDefined(typeof(AuthoredRecordAttribute), true))
                    return value;
                object record = Activator.CreateInstance(value.GetType())!;
                CopyFields(value, record, map);
                return record;
        }
    }
}
