using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

/// <summary>Reads fields of a YAML tree by name. A field that is missing, or of another form, counts as empty.</summary>
static class Nodes
{
    public static YamlNode? Field(this YamlMappingNode node, string name) => node.Children.TryGetValue(name, out var value) ? value : null;

    public static string Text(this YamlMappingNode node, string name) => (node.Field(name) as YamlScalarNode)?.Value ?? "";

    /// <summary>The entries of a list that have fields themselves.</summary>
    public static IEnumerable<YamlMappingNode> List(this YamlMappingNode node, string name) =>
        (node.Field(name) as YamlSequenceNode)?.OfType<YamlMappingNode>() ?? [];

    /// <summary>The fields of a component of a scene object: null when the object does not have it.</summary>
    public static YamlNode? Component(this YamlMappingNode sceneObject, string name) =>
        sceneObject.List("components").Select(component => component.Field(name)).FirstOrDefault(static fields => fields != null);
}
