using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>Reads fields of a YAML tree by name. Text and List return an empty result if the field is missing or has another type.</summary>
static class Nodes
{
    public static YamlNode? Field(this YamlMappingNode node, string name) => node.Children.TryGetValue(name, out var value) ? value : null;

    public static string Text(this YamlMappingNode node, string name) => (node.Field(name) as YamlScalarNode)?.Value ?? "";

    /// <summary>Returns the mappings in a list, without its other entries.</summary>
    public static IEnumerable<YamlMappingNode> List(this YamlMappingNode node, string name) =>
        (node.Field(name) as YamlSequenceNode)?.OfType<YamlMappingNode>() ?? [];

    public static YamlNode? Component(this YamlMappingNode sceneObject, string name) =>
        sceneObject.List("components").Select(component => component.Field(name)).FirstOrDefault(static fields => fields != null);
}
