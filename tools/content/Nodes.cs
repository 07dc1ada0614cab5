using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>Reads fields of a YAML tree by name. Fields that are missing or have another form count as empty.</summary>
static class Nodes
{
    public static YamlNode? Field(this YamlMappingNode node, string name) => node.Children.TryGetValue(name, out var value) ? value : null;

    public static string Text(this YamlMappingNode node, string name) => (node.Field(name) as YamlScalarNode)?.Value ?? "";

    /// <summary>Returns the mappings in a list, without its other entries.</summary>
    public static IEnumerable<YamlMappingNode> List(this YamlMappingNode node, string name) =>
        (node.Field(name) as YamlSequenceNode)?.OfType<YamlMappingNode>() ?? [];

    /// <summary>Returns the fields of a component of a scene object, or null if the object does not have the component.</summary>
    public static YamlNode? Component(this YamlMappingNode sceneObject, string name) =>
        sceneObject.List("components").Select(component => component.Field(name)).FirstOrDefault(static fields => fields != null);
}
