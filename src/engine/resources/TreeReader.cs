// Reads scenes, templates and windows. All of them are YAML files like this:
//
//   name: Crate                    # default: the name of the file
//   use: Props/Box                 # starts with a copy of another template; everything below changes it or adds to it
//   active: false
//   layer: Wall
//   tag: Player
//   position: [0, 1, 2]
//   rotation: [0, 90, 0]
//   scale: 2                       # or [1, 2, 1]
//   rect: {anchor: [0, 0, 1, 1], pivot: [0.5, 0.5], position: [0, 0], size: [0, 0]}      # for elements of the interface
//   components:
//   - Button
//   - Image: {Sprite: "@coin", Color: FFD27A}
//   children:
//   - name: Caption                # if the template has a child of this name, it is changed
//
// "$Panel/Caption" as the value of a field refers to the object Caption below Panel in the same
// file, or to one of its components. "$" is the root object, and "@path" is a resource.
using System.Collections;
using System.Collections.Concurrent;
using System.Globalization;
using YamlDotNet.RepresentationModel;

namespace Korvel.Engine;

sealed class TreeReader(ResourceIndex resources)
{
    readonly ConcurrentDictionary<string, YamlMappingNode> _files = [];
    readonly List<string> _open = [];

    /// <summary>A field that refers to another object of the same file. The field gets its value when all objects exist.</summary>
    readonly record struct Reference(string Path, Type Type, Action<object?> Set, string Where);

    public SceneObject Read(string file)
    {
        if (_open.Contains(file))
            throw new ContentException($"Templates use each other in a circle: {string.Join(" -> ", _open)} -> {file}");
        _open.Add(file);
        try
        {
            var references = new List<Reference>();
            var root = Build(Parse(file), file, null, references, Path.GetFileNameWithoutExtension(file));
            foreach (var reference in references)
                reference.Set(Resolve(root, reference));
            return root;
        }
        finally
        {
            _open.Remove(file);
        }
    }

    public DataAsset ReadAsset(string file, string path)
    {
        var node = Parse(file);
        string name = Text(node, "class", file) ?? throw Fault(node, file, "an asset needs a \"class\"");
        var type = ComponentTypes.Find(name);
        if (type == null || !type.IsSubclassOf(typeof(DataAsset)))
            throw Fault(node.Children["class"], file, $"there is no asset class \"{name}\"");
        var asset = (DataAsset)Activator.CreateInstance(type)!;
        asset.Name = path;
        var references = new List<Reference>();
        foreach (var (key, value) in node.Children)
            if (Scalar(key, file) != "class")
                SetField(asset, key, value, file, references);
        if (references.Count > 0)
            throw new ContentException($"{references[0].Where}: an asset cannot refer to objects with $");
        return asset;
    }

    SceneObject Build(YamlMappingNode node, string file, SceneObject? existing, List<Reference> references, string fallbackName)
    {
        var subject = existing;
        string name = Text(node, "name", file) ?? existing?.Name ?? fallbackName;
        if (Text(node, "use", file) is { } used)
        {
            string template = resources.TemplateFile(used)
                ?? throw Fault(node, file, $"there is no template \"{used}\"");
            if (subject != null)
                throw Fault(node, file, "only a new object can \"use\" a template, and this one exists already");
            subject = Read(template);
        }
        subject ??= new SceneObject(name, node.Children.ContainsKey("rect") ? new RectTransform() : new Transform());
        subject.Name = name;

        foreach (var (key, value) in node.Children)
        {
            switch (Scalar(key, file))
            {
                case "name" or "use" or "components" or "children":
                    break;
                case "active":
                    subject.ActiveSelf = (bool)Plain(value, typeof(bool), file)!;
                    break;
                case "layer":
                    int layer = Layers.IndexOf(Scalar(value, file));
                    subject.SetLayer(layer >= 0 ? layer : throw Fault(value, file, $"there is no layer {value}"));
                    break;
                case "tag":
                    subject.Tag = SceneObject.IsTag(Scalar(value, file)) ? Scalar(value, file) : throw Fault(value, file, $"there is no tag {value}");
                    break;
                case "position":
                    subject.Transform.LocalPosition = (Vector3)Plain(value, typeof(Vector3), file)!;
                    break;
                case "rotation":
                    subject.Transform.LocalEuler = (Vector3)Plain(value, typeof(Vector3), file)!;
                    break;
                case "scale":
                    subject.Transform.LocalScale = (Vector3)Plain(value, typeof(Vector3), file)!;
                    break;
                case "rect":
                    ReadRect(subject.Transform as RectTransform ?? throw Fault(value, file, "only elements of the interface have a \"rect\""),
                        Mapping(value, file), file);
                    break;
                case var unknown:
                    throw Fault(key, file, $"an object has no \"{unknown}\"");
            }
        }

        if (node.Children.TryGetValue("components", out var components))
        {
            var names = new HashSet<string>();
            foreach (var component in Sequence(components, file))
                if (!names.Add(ReadComponent(subject, component, file, references)))
                    throw Fault(component, file, "an object has only one component of each kind: put the second one on a child");
        }
        if (node.Children.TryGetValue("children", out var children))
            foreach (var child in Sequence(children, file))
            {
                var childNode = Mapping(child, file);
                var present = Text(childNode, "name", file) is { } childName ? subject.Transform.Find(childName) : null;
                var built = Build(childNode, file, present?.Object, references, "Object");
                if (present is null)
                    subject.Transform.Adopt(built.Transform);
            }
        return subject;
    }

    /// <summary>Adds a component, or changes the one that the object already has from its template. Returns the name of the component.</summary>
    string ReadComponent(SceneObject subject, YamlNode node, string file, List<Reference> references)
    {
        if (node is YamlMappingNode { Children.Count: not 1 })
            throw Fault(node, file, "a component was expected: its name, with its fields below it");
        var fields = (node as YamlMappingNode)?.Children[0];
        string name = Scalar(fields?.Key ?? node, file);
        var type = ComponentTypes.Find(name);
        if (type == null || !type.IsSubclassOf(typeof(Component)))
            throw Fault(node, file, $"there is no component \"{name}\"");
        var component = subject.GetComponent(type) ?? subject.Add((Component)Activator.CreateInstance(type)!);
        if (fields?.Value is { } below and not YamlScalarNode { Value: null or "" })
            foreach (var (key, value) in Mapping(below, file).Children)
                SetField(component, key, value, file, references);
        return name;
    }

    void SetField(object owner, YamlNode key, YamlNode value, string file, List<Reference> references)
    {
        string name = Scalar(key, file);
        var member = Array.Find(AuthoredMember.Of(owner.GetType()), member => member.Name == name)
            ?? throw Fault(key, file, $"{owner.GetType().Name} has no field \"{name}\"");
        ReadValue(value, member.Type, file, references, read => member.Set(owner, read));
    }

    void ReadValue(YamlNode node, Type type, string file, List<Reference> references, Action<object?> set)
    {
        if (Nullable.GetUnderlyingType(type) is { } inner)
            type = inner;
        bool isReference = type.IsInterface ? !type.IsGenericType : typeof(EngineObject).IsAssignableFrom(type);
        if (isReference && node is YamlScalarNode { Value: { } text })
        {
            if (text.StartsWith('$'))
                references.Add(new(text[1..], type, set, Where(node, file)));
            else if (text.StartsWith('@'))
                set(resources.Load(text[1..], type) ?? throw Fault(node, file, $"there is no {type.Name} \"{text[1..]}\""));
            else if (text is "" or "null" or "~")
                set(null);
            else
                throw Fault(node, file, $"a {type.Name} begins with $ (an object of this file) or @ (a resource), not \"{text}\"");
        }
        else if (type.IsArray || IsGeneric(type, typeof(List<>)))
        {
            var element = type.IsArray ? type.GetElementType()! : type.GetGenericArguments()[0];
            var nodes = Sequence(node, file);
            IList list = type.IsArray ? Array.CreateInstance(element, nodes.Count) : (IList)Activator.CreateInstance(type)!;
            for (int i = 0; i < nodes.Count; i++)
            {
                int index = i;
                if (!type.IsArray)
                    list.Add(element.IsValueType ? Activator.CreateInstance(element) : null);
                ReadValue(nodes[i], element, file, references, read => list[index] = read);
            }
            set(list);
        }
        else if (IsGeneric(type, typeof(Dictionary<,>)))
        {
            var arguments = type.GetGenericArguments();
            var pairs = (IDictionary)Activator.CreateInstance(type)!;
            foreach (var (key, value) in Mapping(node, file).Children)
            {
                object name = Plain(key, arguments[0], file)!;
                ReadValue(value, arguments[1], file, references, read => pairs[name] = read);
            }
            set(pairs);
        }
        else if (type.IsDefined(typeof(AuthoredRecordAttribute), true))
        {
            object record = Activator.CreateInstance(type)!;
            var referencesInside = new List<Reference>();
            foreach (var (key, value) in Mapping(node, file).Children)
                SetField(record, key, value, file, referencesInside);
            set(record);
            // A struct is stored as a copy. It has to be stored again when a reference in it gets its value.
            foreach (var reference in referencesInside)
                references.Add(!type.IsValueType ? reference : reference with { Set = found => { reference.Set(found); set(record); } });
        }
        else
        {
            set(Plain(node, type, file));
        }
    }

    /// <summary>Reads a value that cannot contain references: a number, text, enumeration, vector, color or curve.</summary>
    static object? Plain(YamlNode node, Type type, string file)
    {
        if (type == typeof(Curve))
            return new Curve([.. Sequence(node, file).Select(point => Numbers(point, file, 2)).Select(pair => (pair[0], pair[1]))]);
        if (type == typeof(Color))
        {
            if (node is YamlScalarNode { Value: { } hex })
                return Color.TryParse(hex, out var color) ? color : throw Fault(node, file, $"\"{hex}\" is no color (RRGGBB or RRGGBBAA)");
            float[] parts = Numbers(node, file, 4, 1);
            return new Color(parts[0], parts[1], parts[2], parts[3]);
        }
        if (type == typeof(Vector2))
        {
            float[] two = Numbers(node, file, 2);
            return new Vector2(two[0], two[1]);
        }
        if (type == typeof(Vector3))
        {
            float[] three = Numbers(node, file, 3);
            return new Vector3(three[0], three[1], three[2]);
        }
        if (type == typeof(Quaternion))
            return Maths.FromEuler((Vector3)Plain(node, typeof(Vector3), file)!);

        string text = Scalar(node, file);
        if (type == typeof(string))
            return text;
        try
        {
            if (type.IsEnum)
                return Enum.Parse(type, text, ignoreCase: true);
            if (type == typeof(float))
                return Korvel.Numbers.TryRead(text, out float number) ? number : throw Fault(node, file, $"\"{text}\" is no number");
            return Convert.ChangeType(text, type, CultureInfo.InvariantCulture);
        }
        catch (Exception failure) when (failure is FormatException or ArgumentException or OverflowException or InvalidCastException)
        {
            throw Fault(node, file, type.IsEnum ? $"{type.Name} has no \"{text}\"; it has {string.Join(", ", Enum.GetNames(type))}" : $"\"{text}\" is no {type.Name}");
        }
    }

    /// <summary>Reads the position and size of an element. The key "wide" contains the values for screens that are wider than high.</summary>
    static void ReadRect(RectTransform rect, YamlMappingNode node, string file)
    {
        if (node.Children.ContainsKey("scale"))
            throw Fault(node, file, "only the \"wide\" of a rectangle has a \"scale\"");
        rect.Upright = ReadLayout(rect.Upright, node, file);
        if (node.Children.TryGetValue("wide", out var wide))
            rect.Wide = ReadLayout(rect.Upright, Mapping(wide, file), file);
    }

    static RectLayout ReadLayout(RectLayout rect, YamlMappingNode node, string file)
    {
        foreach (var (key, value) in node.Children)
            switch (Scalar(key, file))
            {
                case "anchor":
                    float[] anchor = value is YamlSequenceNode { Children.Count: 2 }
                        ? [.. Numbers(value, file, 2), .. Numbers(value, file, 2)] : Numbers(value, file, 4);
                    if (anchor[0] > anchor[2] || anchor[1] > anchor[3])
                        throw Fault(value, file, "an anchor goes from left and bottom to right and top");
                    (rect.AnchorMin, rect.AnchorMax) = (new(anchor[0], anchor[1]), new(anchor[2], anchor[3]));
                    break;
                case "pivot": rect.Pivot = (Vector2)Plain(value, typeof(Vector2), file)!; break;
                case "position": rect.Position = (Vector2)Plain(value, typeof(Vector2), file)!; break;
                case "size": rect.SizeDelta = (Vector2)Plain(value, typeof(Vector2), file)!; break;
                case "margin":
                    float[] margin = Numbers(value, file, 4);
                    rect.SetOffsets(new(margin[0], margin[1]), new(-margin[2], -margin[3]));
                    break;
                case "scale": rect.Scale = (float)Plain(value, typeof(float), file)!; break;
                case "wide": break;
                case var unknown: throw Fault(key, file, $"a rectangle has no \"{unknown}\"");
            }
        return rect;
    }

    EngineObject Resolve(SceneObject root, Reference reference)
    {
        var at = reference.Path.Length == 0 ? root.Transform : root.Transform.Find(reference.Path);
        if (at is null)
            throw new ContentException($"{reference.Where}: \"{root.Name}\" has no object \"{reference.Path}\"");
        return reference.Type == typeof(SceneObject) ? at.Object
            : at.Object.GetComponent(reference.Type)
            ?? throw new ContentException($"{reference.Where}: \"{reference.Path}\" has no {reference.Type.Name}");
    }

    /// <summary>Parses files that will be needed soon. Can run on any thread.</summary>
    public void ParseAhead(IEnumerable<string> files)
    {
        try
        {
            foreach (string file in files)
                Parse(file);
        }
        catch (Exception failure) when (failure is ContentException || Files.IsFailure(failure))
        {
            // The mistake is reported later, by the code that needs the file.
        }
    }

    YamlMappingNode Parse(string file)
    {
        if (_files.TryGetValue(file, out var known))
            return known;
        var root = Yaml.Read(file, resources.Content.ReadText(file)) ?? throw new ContentException($"{file}:1: the file is empty");
        return _files[file] = Mapping(root, file);
    }

    static bool IsGeneric(Type type, Type definition) => type.IsGenericType && type.GetGenericTypeDefinition() == definition;

    static string? Text(YamlMappingNode node, string key, string file) =>
        node.Children.TryGetValue(key, out var value) ? Scalar(value, file) : null;

    static string Scalar(YamlNode node, string file) =>
        (node as YamlScalarNode)?.Value ?? throw Fault(node, file, "a single value was expected");

    static YamlMappingNode Mapping(YamlNode node, string file) =>
        node as YamlMappingNode ?? throw Fault(node, file, "names with values were expected");

    static IList<YamlNode> Sequence(YamlNode node, string file) =>
        (node as YamlSequenceNode)?.Children ?? throw Fault(node, file, "a list was expected");

    /// <summary>Reads several numbers. A single one, as in "scale: 2", is used for all of them.</summary>
    static float[] Numbers(YamlNode node, string file, int count, float? last = null)
    {
        if (node is YamlScalarNode)
            return [.. Enumerable.Repeat((float)Plain(node, typeof(float), file)!, count)];
        var nodes = Sequence(node, file);
        float[] numbers = [.. nodes.Select(part => (float)Plain(part, typeof(float), file)!)];
        if (last != null && numbers.Length == count - 1)
            return [.. numbers, last.Value];
        return numbers.Length == count ? numbers : throw Fault(node, file, $"{count} numbers were expected");
    }

    static ContentException Fault(YamlNode node, string file, string what) => new($"{Where(node, file)}: {what}");

    /// <summary>Returns the file and line of a node. Uses the first key of a mapping, because the parser gives some mappings no line.</summary>
    static string Where(YamlNode node, string file) => $"{file}:{(node is YamlMappingNode { Children: { Count: > 0 } pairs } ? pairs[0].Key : node).Start.Line}";
}
