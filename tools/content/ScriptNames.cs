using System.Collections;
using System.Reflection;
using Korvel.Content.Quill;
using quill;

namespace Korvel.Content;

/// <summary>
/// The resources, sounds, terms and records that scripts name in plain text. What a text means is told by the argument it
/// is given for: natives call it "clip", "path", "term".
/// </summary>
static class ScriptNames
{
    static readonly Dictionary<string, string> Kinds = new() { ["clip"] = "sound", ["path"] = "template", ["term"] = "term", ["str"] = "record" };

    public static IEnumerable<OutsideName> In(string file, string text, Types types)
    {
        var module = Parser.Parse(file, text, []);
        return module.Functions.SelectMany(function => Below(function.Body)).OfType<CallExpression>().SelectMany(call => NamesIn(call, file, types));
    }

    static IEnumerable<OutsideName> NamesIn(CallExpression call, string file, Types types)
    {
        if (call.Function is not NameExpression name || types.ns.Resolve(name.Name) is not FuncSymbolNative native)
            yield break;
        for (int i = 0; i < call.Arguments.Count && i < native.members.Count; i++)
            if (call.Arguments[i] is TextLiteral text && Kinds.TryGetValue(native.members[i].name, out string? kind))
                yield return new(kind, text.Value, file, text.Place.Line);
    }

    /// <summary>A node and every node inside it; syntax is plain records, so their properties lead everywhere.</summary>
    static IEnumerable<object> Below(object node)
    {
        yield return node;
        foreach (var property in node.GetType().GetProperties(BindingFlags.Public | BindingFlags.Instance))
            if (property.GetIndexParameters().Length == 0)
                foreach (object inner in Nodes(property.GetValue(node)))
                    foreach (object found in Below(inner))
                        yield return found;
    }

    static IEnumerable<object> Nodes(object? value) => value switch
    {
        Expression or Statement or FunctionNode => [value],
        IList list => list.Cast<object>().SelectMany(Nodes),
        (Expression key, Expression item) => [key, item],
        _ => [],
    };
}
