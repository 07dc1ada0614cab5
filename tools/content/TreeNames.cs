using System.Reflection;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Vosk.Core;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>Finds references to texts, shapes and other content in scenes, templates and assets.</summary>
sealed class TreeNames(string file, Action<OutsideName, SheafConfigAttribute?> found)
{
    static readonly Dictionary<(Type, string), string> Kinds = new()
    {
        [(typeof(Localize), nameof(Localize.Term))] = "text",
        [(typeof(Place), nameof(Place.File))] = "place",
        [(typeof(Place), nameof(Place.Light))] = "light",
        [(typeof(Daylight), nameof(Daylight.Light))] = "light",
        [(typeof(Renderer), nameof(Renderer.Shape))] = "shape",
        [(typeof(FigureBody), nameof(FigureBody.Look))] = "figure",
        [(typeof(Vosk.UnitModelController), "_hidingPose")] = "pose",
        [(typeof(Vosk.UnitModelController), "_pilotPose")] = "pose",
        [(typeof(Vosk.UnitModelController), "_stunnedPose")] = "pose",
        [(typeof(ParticleSystem), nameof(ParticleSystem.Effect))] = "effect",
        [(typeof(Panel), nameof(Panel.Shade))] = "color",
        [(typeof(Panel), nameof(Panel.Line))] = "color",
        [(typeof(Label), nameof(Label.Shade))] = "color",
        [(typeof(Label), nameof(Label.Line))] = "color",
    };

    /// <summary>Finds the names of texts, shapes and other content in an object's components and children.</summary>
    public void Read(YamlNode node)
    {
        if (node is not YamlMappingNode tree)
            return;
        if (tree.Children.TryGetValue("components", out var components) && components is YamlSequenceNode list)
            foreach (var component in list.OfType<YamlMappingNode>())
                foreach (var (name, fields) in component.Children)
                    if (name is YamlScalarNode { Value: { } known } && ComponentTypes.Find(known) is { } type)
                        ReadFields(fields, type);
        if (tree.Children.TryGetValue("children", out var children) && children is YamlSequenceNode below)
            foreach (var child in below)
                Read(child);
    }

    void ReadFields(YamlNode node, Type type)
    {
        if (node is YamlMappingNode fields)
            foreach (var (key, value) in fields.Children)
                if (key is YamlScalarNode { Value: { } name } && Find(type, name) is { } member)
                    ReadValue(value, member);
    }

    void ReadValue(YamlNode node, MemberInfo member)
    {
        var record = member.GetCustomAttribute<SheafConfigAttribute>();
        string kind = record != null ? record.Filter?.Name ?? "record" : Kinds.GetValueOrDefault((member.DeclaringType!, member.Name), "");
        if (member.DeclaringType == typeof(Renderer) && member.Name == nameof(Renderer.Colors) && node is YamlMappingNode colors)
            foreach (var (key, value) in colors.Children)
            {
                found(new("name of a color", $"{key}", file, (int)key.Start.Line), null);
                found(new("color", $"{value}", file, (int)value.Start.Line), null);
            }
        // In a field of type string, "@" begins the name of a record. In other fields, it begins the name of a resource.
        if (kind.Length == 0 && node is YamlScalarNode { Value: ['@', ..] } && TypeOf(member) == typeof(string))
            kind = "record";
        if (kind.Length > 0)
        {
            IEnumerable<YamlNode> values = node is YamlSequenceNode several ? several : [node];
            foreach (var text in values.OfType<YamlScalarNode>())
                if (text.Value is { Length: > 0 } name)
                    found(new(kind, name, file, (int)text.Start.Line), record);
            return;
        }
        var type = TypeOf(member);
        var inner = type.IsGenericType ? type.GetGenericArguments()[^1] : type.GetElementType() ?? type;
        if (!inner.IsDefined(typeof(AuthoredRecordAttribute), true))
            return;
        if (node is YamlSequenceNode list)
            foreach (var item in list)
                ReadFields(item, inner);
        else if (type.IsGenericType && node is YamlMappingNode map)
            foreach (var item in map.Children.Values)
                ReadFields(item, inner);
        else
            ReadFields(node, inner);
    }

    static Type TypeOf(MemberInfo member) => member is FieldInfo field ? field.FieldType : ((PropertyInfo)member).PropertyType;

    static MemberInfo? Find(Type type, string name)
    {
        for (var at = type; at != null; at = at.BaseType)
            if (at.GetMember(name, BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly)
                    .FirstOrDefault(member => member.IsDefined(typeof(AuthoredAttribute), false)) is { } found)
                return found;
        return null;
    }
}
