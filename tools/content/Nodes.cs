using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>Reads fields of a YAML tree by name. Text and List return an empty result for a missing field.</summary>
static class Nodes
{
    public static YamlNode? Field(this YamlMappingNode node, string name) => node.Children.TryGetValue(name, out var value) ? value : null;

    public static string Text(this YamlMappingNode node, string name) => (node.Field(name) as YamlScalarNode)?.Value ?? "";

    public static IEnumerable<YamlMappingNode> List(this YamlMappingNode node, string name) =>
        (node.Field(name) as YamlSequenceNode)?.OfType<YamlMappingNode>() ?? [];

    public static YamlNode? Component(this YamlMappingNode sceneObject, string name) =>
        sceneObject.List("components").Select(component => component.Field(name)).FirstOrDefault(static fields => fields != null);
}
