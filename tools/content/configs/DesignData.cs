// Reads the design data in content/configs. Each file is one record or a list of records. For example, the file weapons/pistol.yaml
// is the record "@weapons/pistol":
//
//   class: ProtoWeapon
//   name: Weapons/Pistol
//   script: weapon.Player               a script function
//   equipment_slot: [WEAPON_1]
//   upgrade_resource: "@stocks/money"   another record by its name
//   tech_stats: {magazine: 8}
//
// If a file is a list, each record has a "strid". In configs/tasks.yaml, "strid: kills" makes the name "@tasks/kills". A strid that begins with
// "@" is the whole name.
//
// The id of a record is the CRC-32 of its name, unless the record sets "id:". Records that saved games refer to must set it.
//
// If a field accepts records of several classes, each of them sets "class:". "<<: *pike" copies the fields of the entry that begins with "- &pike".
// Growth.cs describes a short form for rows with growing numbers.
using System.Collections;
using System.Globalization;
using System.Text.RegularExpressions;
using Korvel.Autogen;
using Korvel.Config;
using Korvel.Engine;
using YamlDotNet.RepresentationModel;

namespace Korvel.Content;

public sealed partial class DesignData
{
    public sealed record Entry(uint Id, string Name, RecordType Type, ConfBase Record, string File, YamlMappingNode Node);

    static readonly HashSet<string> HeadKeys = ["class", "id", "strid"];

    readonly SchemaNotes _notes = SchemaNotes.Load();
    readonly Problems _problems;
    readonly Dictionary<string, Entry> _byName = [];
    readonly Dictionary<uint, Entry> _byId = [];

    /// <summary>Names of records and files that cannot be read. References to them are not reported as mistakes.</summary>
    readonly List<string> _broken = [];
    readonly HashSet<uint> _named = [];

    public List<Entry> Entries { get; } = [];

    public List<OutsideName> OutsideNames { get; } = [];

    public List<OutsideName> States { get; } = [];

    public Campaign Campaign { get; }

    /// <param name="files">The path of each file, relative to the content folder, and its text.</param>
    public DesignData(IEnumerable<(string Path, string Text)> files, Problems problems)
    {
        _problems = problems;
        foreach (var (path, text) in files.OrderBy(file => file.Path, StringComparer.Ordinal))
            ReadHeads(path, text);
        foreach (var entry in Entries)
            ReadFields(entry.Record, entry.Type, entry.Node, entry.File, isEntry: true);
        Campaign = new Campaign(this);
    }

    public bool Has(string name) => _byName.ContainsKey(name) || IsBroken(name);

    public bool IsBroken(string name) => _broken.Exists(broken => name == broken || name.StartsWith(broken + "/", StringComparison.Ordinal));

    /// <summary>Whether every file could be read.</summary>
    internal bool IsWhole => _broken.Count == 0;

    /// <summary>Whether a field, such as "@abilities/medkit.level_stats.heal", has a number other than 0.</summary>
    internal bool HasNumber(string name)
    {
        string[] parts = name.Split('.', 2);
        if (IsBroken(parts[0]))
            return true;
        return AutogenBundle.FindNumber(_byName.GetValueOrDefault(parts[0])?.Record, parts.ElementAtOrDefault(1) ?? "") is not (null or 0);
    }

    public Type? ClassOf(string name) => _byName.GetValueOrDefault(name)?.Type.Type;

    /// <summary>Whether any record refers to the record with this id.</summary>
    internal bool IsNamed(uint id) => _named.Contains(id);

    internal Entry? Find(uint id) => _byId.GetValueOrDefault(id);

    internal IEnumerable<T> All<T>() => Entries.Select(static entry => entry.Record).OfType<T>();

    /// <summary>Calls a function for every record of a class and its derived classes.</summary>
    internal void Each<T>(Action<Entry, T> check)
    {
        foreach (var entry in Entries)
            if (entry.Record is T record)
                check(entry, record);
    }

    /// <summary>Adds a record whose fields are written inside another record.</summary>
    internal void Add(string name, ConfBase record, string file, YamlMappingNode fields)
    {
        var type = AutogenBundle.Type(record.GetType().Name)!;
        Enter(new(name.ToCrc32(), name, type, record, file, fields));
        ReadFields(record, type, fields, file, isEntry: true);
    }

    public byte[] Pack()
    {
        var writer = new PackedBundleWriter();
        foreach (var entry in Entries)
            writer.Add(entry.Id, entry.Name, entry.Record);
        return writer.Write();
    }

    /// <summary>Checks that records have a fixed "id" if saved games refer to them. Otherwise, renaming a record would change its id.</summary>
    public void CheckSavedNumbers()
    {
        Type[] saved = [.. _notes.SavedTargets().Select(name => AutogenBundle.Type(name)!.Type)];
        foreach (var entry in Entries)
            if (Text(entry.Node, "id") == null && saved.Any(type => type.IsAssignableFrom(entry.Type.Type)))
                Fault(entry.File, entry.Node, $"saved games refer to {entry.Name} by its id, which must not change with its name; add \"id: {entry.Id}\"");
    }

    public void CheckNeededFields()
    {
        foreach (var entry in Entries)
            CheckNeededFields(entry.Type, entry.Node, entry.File);
    }

    void CheckNeededFields(RecordType type, YamlMappingNode node, string file)
    {
        var missing = type.Fields.Select(field => field.Name)
            .Where(name => !node.Children.ContainsKey(name) && SchemaNotes.IsNeeded(_notes.Of(type.Name, name))).ToList();
        if (missing.Count > 0)
            Fault(file, node, $"a {type.Name} needs its {string.Join(", ", missing)}");
    }

    void ReadHeads(string file, string text)
    {
        YamlNode? root = null;
        string path = "@" + Path.ChangeExtension(file, null)["configs/".Length..];
        if (!_problems.Try(file, () => root = Yaml.Read(file, text)))
        {
            _broken.Add(path);
            _broken.AddRange(OwnName().Matches(text).Select(match => match.Groups[1].Value));
            return;
        }
        switch (root)
        {
            case YamlMappingNode record:
                ReadHead(record, file, path, null);
                break;
            case YamlSequenceNode list:
                foreach (var item in list)
                    if (item is YamlMappingNode record)
                        ReadHead(record, file, null, path);
                    else
                        Fault(file, item, "a record with its fields was expected");
                break;
            default:
                _problems.Add(file, 0, "a record, or a list of records, was expected");
                break;
        }
    }

    /// <summary>Copies the fields of the entry that a YAML merge key refers to. Keeps the node's own fields.</summary>
    static void TakeOver(YamlMappingNode node)
    {
        if (!node.Children.TryGetValue("<<", out var found) || found is not YamlMappingNode other)
            return;
        node.Children.Remove("<<");
        foreach (var (key, value) in other.Children)
            if (key.ToString() is not ("id" or "strid"))
                node.Children.TryAdd(key, value);
    }

    void ReadHead(YamlMappingNode node, string file, string? ownName, string? folder)
    {
        TakeOver(node);
        string? strid = Text(node, "strid");
        string? name = ownName;
        if (strid != null)
            name = strid.StartsWith('@') ? strid : $"{folder ?? ownName}/{strid}";
        if (name == null)
        {
            Fault(file, node, "a record in a list needs a name: \"strid: ...\"");
            return;
        }
        string? className = Text(node, "class");
        var type = className != null ? AutogenBundle.Type(className) : null;
        if (type?.Create() is not ConfBase record)
        {
            _broken.Add(name);
            Fault(file, node.Field("class") ?? node, className == null ? "a record needs its class: \"class: ...\""
                : $"there are no records of the class \"{className}\"" + Spelling.Near(className, AutogenBundle.Types.Select(known => known.Name)));
            return;
        }
        Enter(new(ReadId(node, file) ?? name.ToCrc32(), name, type, record, file, node));
    }

    uint? ReadId(YamlMappingNode node, string file)
    {
        if (Text(node, "id") is not { } text)
            return null;
        if (!uint.TryParse(text, CultureInfo.InvariantCulture, out uint id) || id == 0)
            Fault(file, node.Children["id"], $"\"{text}\" is no id; it has to be a whole number above 0");
        return id;
    }

    void Enter(Entry entry)
    {
        var (id, name, _, record, file, node) = entry;
        (record.id, record.strid) = (id, name);
        if (!_byName.TryAdd(name, entry))
            Fault(file, node, $"{_byName[name].File} has a record {name}, too");
        else if (!_byId.TryAdd(id, entry))
        {
            // Reports both records with this id, because either may be the wrong one.
            Share(_byId[id], entry);
            Share(entry, _byId[id]);
        }
        else
            Entries.Add(entry);

        void Share(Entry one, Entry other) =>
            Fault(one.File, one.Node, $"{one.Name} has the same id as {other.Name}; if this record is the newer one, give it \"id: {one.Name.ToCrc32()}\"");
    }

    void ReadFields(object record, RecordType type, YamlMappingNode node, string file, bool isEntry)
    {
        foreach (var (keyNode, value) in node.Children)
        {
            if (keyNode is not YamlScalarNode { Value: { } key })
            {
                Fault(file, keyNode, "the name of a field was expected");
                continue;
            }
            bool isReadElsewhere = isEntry ? HeadKeys.Contains(key) || Campaign.Reads(record, key) : key == "class";
            if (isReadElsewhere)
                continue;
            var field = type.Fields.FirstOrDefault(field => field.Name == key);
            if (field == null)
            {
                Fault(file, keyNode, $"{type.Name} has no field \"{key}\"" + Spelling.Near(key, type.Fields.Select(known => known.Name)));
                continue;
            }
            string note = NoteOf(type, field, node);
            if (!field.IsList)
            {
                // If the file leaves out fields of a nested record, they keep their defaults from records.schema.
                object? present = field.Kind == FieldKind.Record ? field.GetObject!(record) : null;
                if (ReadValue(field, note, value, file, present) is { } read)
                    Set(record, field, read);
            }
            else if (value is YamlSequenceNode items)
            {
                var list = (IList)Activator.CreateInstance(field.Type)!;
                foreach (var item in items)
                    if (ReadValue(field, note, item, file) is { } read)
                        list.Add(read);
                field.SetObject!(record, list);
                if (field.Kind == FieldKind.Record && list.Count == items.Children.Count)
                    CheckRows(AutogenBundle.Type(field.TypeName)!, list, items, file);
            }
            else if (field.Kind == FieldKind.Record && value is YamlMappingNode growth)
            {
                ReadGrowth(record, field, growth, file);
            }
            else
            {
                Fault(file, value, $"{key} takes a list: [...]");
            }
        }
        CheckNumbers(record, type, node, file);
    }

    /// <summary>Checks that numbers are within their limits. A limit can be another field, so this needs the complete record.</summary>
    void CheckNumbers(object record, RecordType type, YamlMappingNode node, string file)
    {
        foreach (var field in type.Fields)
        {
            if (field.IsList || field.GetNumber == null)
                continue;
            double number = field.GetNumber(record);
            if (SchemaNotes.Misfit(NoteOf(type, field, node), number, NumberOf) is not { } rule)
                continue;
            bool refersToWrittenField = Array.Exists(rule.Split(' '), word => node.Children.ContainsKey(word));
            if (node.Field(field.Name) is { } value)
                Fault(file, value, $"{field.Name} is {value}, but has to be {rule}");
            else if (refersToWrittenField)
                Fault(file, node, $"{field.Name} is left out, which means {number}, but has to be {rule}");
        }

        double? NumberOf(string name) => type.Fields.FirstOrDefault(field => field.Name == name)?.GetNumber?.Invoke(record);
    }

    /// <summary>Checks rules that compare rows, such as "rises from row to row".</summary>
    void CheckRows(RecordType type, IList rows, YamlSequenceNode nodes, string file)
    {
        foreach (var field in type.OwnFields.Where(static field => field is { IsList: false, GetNumber: not null }))
        {
            string note = _notes.Of(type.Name, field.Name);
            double[] numbers = [.. rows.Cast<object>().Select(field.GetNumber!)];
            for (int i = 0; i < numbers.Length; i++)
                if (SchemaNotes.MisfitInRow(note, i, numbers[i], numbers[Math.Max(i - 1, 0)]) is { } rule)
                {
                    Fault(file, nodes.Children[i], $"{field.Name} is {Text((YamlMappingNode)nodes.Children[i], field.Name) ?? "0"}, but has to be {rule}");
                    break;
                }
        }
    }

    void ReadGrowth(object record, RecordField field, YamlMappingNode node, string file)
    {
        if (Growth.In(node) is not { } growth)
        {
            Fault(file, node, $"{field.Name} takes a list: [...], or rows that grow evenly: {Growth.Example}");
            return;
        }
        var list = (IList)Activator.CreateInstance(field.Type)!;
        for (int level = 0; level < growth.Levels && ReadRecord(field, "", growth.First, file, null) is { } row; level++)
        {
            growth.Apply(row, level);
            list.Add(row);
        }
        field.SetObject!(record, list);
    }

    static void Set(object record, RecordField field, object value)
    {
        if (field.SetNumber != null)
            field.SetNumber(record, Convert.ToDouble(value, CultureInfo.InvariantCulture));
        else
            field.SetObject!(record, value);
    }

    /// <summary>Reads the value of a field, or one item if the field is a list. Returns null if the value cannot be read.</summary>
    object? ReadValue(RecordField field, string note, YamlNode node, string file, object? present = null)
    {
        if (field.Kind == FieldKind.Record)
            return ReadRecord(field, note, node, file, present);
        if (node is not YamlScalarNode { Value: { } text })
        {
            Fault(file, node, $"{field.Name} takes a single value");
            return null;
        }
        switch (field.Kind)
        {
            case FieldKind.String:
                if (SchemaNotes.IsTime(note) && !TimeOnly.TryParseExact(text, "H:m", out _))
                    Fault(file, node, $"{field.Name} takes a time of day, such as \"20:00\", not \"{text}\"");
                NoteOutsideName(field, note, text, file, node);
                return text;
            case FieldKind.UInt32 when text.StartsWith('@') || SchemaNotes.Targets(note).Length > 0:
                return ReadReference(text, note, node, file);
            case FieldKind.Enum:
                var members = AutogenBundle.Enum(field.TypeName)!;
                if (Enum.TryParse(members, text, out object? member) && Enum.IsDefined(members, member!) && !char.IsAsciiDigit(text[0]))
                    return field.IsList ? member : Convert.ToInt32(member, CultureInfo.InvariantCulture);
                Fault(file, node, $"{field.TypeName} has no \"{text}\"" + Spelling.OneOf(text, Enum.GetNames(members)));
                return null;
        }
        if (ReadPlain(field.Kind, text) is { } value)
            return value;
        Fault(file, node, $"{field.Name} takes {Wanted(field.Kind)}, not \"{text}\"");
        return null;
    }

    static object? ReadPlain(FieldKind kind, string text)
    {
        var culture = CultureInfo.InvariantCulture;
        return kind switch
        {
            FieldKind.Bool => bool.TryParse(text, out bool flag) ? flag : null,
            FieldKind.Int32 => int.TryParse(text, culture, out int number) ? number : null,
            FieldKind.UInt32 => uint.TryParse(text, culture, out uint number) ? number : null,
            FieldKind.Int64 => long.TryParse(text, culture, out long number) ? number : null,
            FieldKind.UInt64 => ulong.TryParse(text, culture, out ulong number) ? number : null,
            _ => Numbers.TryRead(text, out float number) ? number : null,
        };
    }

    object? ReadRecord(RecordField field, string note, YamlNode node, string file, object? present)
    {
        var type = AutogenBundle.Type(field.TypeName)!;
        if (type.Type == typeof(ConfQuill) && node is YamlScalarNode { Value: { } function })
        {
            if (function.Length == 0)
                return new ConfQuill();
            OutsideNames.Add(new("script", function, file, (int)node.Start.Line) { FunctionTypes = SchemaNotes.FunctionTypes(note) });
            return new ConfQuill { module = function.Split('.')[0], fn = function };
        }
        if (type.Type == typeof(ConfVec3) && node is YamlSequenceNode { Children.Count: 3 } parts)
        {
            var vector = new ConfVec3();
            foreach (var (part, axis) in parts.Zip(type.Fields))
                if (ReadValue(axis, "", part, file) is { } number)
                    Set(vector, axis, number);
            return vector;
        }
        if (node is not YamlMappingNode fields)
        {
            Fault(file, node, $"{field.Name} takes the fields of a {type.Name}: {{...}}");
            return null;
        }
        if (Text(fields, "class") is { } derived)
        {
            type = AutogenBundle.Type(derived);
            if (type == null || !AutogenBundle.Type(field.TypeName)!.Type.IsAssignableFrom(type.Type))
            {
                Fault(file, node, $"\"{derived}\" is no {field.TypeName}");
                return null;
            }
        }
        object record = present?.GetType() == type.Type ? present : type.Create();
        ReadFields(record, type, fields, file, isEntry: false);
        CheckNeededFields(type, fields, file);
        if (record is ConfState state)
            States.Add(new("state", state.name, file, (int)node.Start.Line));
        return record;
    }

    internal object? ReadReference(string text, string note, YamlNode node, string file)
    {
        if (text == "0")
            return 0u;
        var found = uint.TryParse(text, CultureInfo.InvariantCulture, out uint id) ? _byId.GetValueOrDefault(id) : _byName.GetValueOrDefault(text);
        if (found == null && IsBroken(text))
            return null;
        if (found == null)
        {
            Fault(file, node, $"there is no record \"{text}\"" + Spelling.Near(text, _byName.Keys));
            return null;
        }
        string[] wanted = SchemaNotes.Targets(note);
        if (wanted.Length > 0 && !wanted.Any(name => AutogenBundle.Type(name)?.Type.IsAssignableFrom(found.Type.Type) == true))
            Fault(file, node, $"{found.Name} is a {found.Type.Name}, not a {string.Join(" or ", wanted)}");
        _named.Add(found.Id);
        return found.Id;
    }

    /// <summary>Returns the rules for a field: its comment in records.schema.</summary>
    string NoteOf(RecordType type, RecordField field, YamlMappingNode node)
    {
        string note = "";
        for (var owner = type; owner != null && note.Length == 0; owner = AutogenBundle.Type(owner.BaseName))
            note = _notes.Of(owner.Name, field.Name);
        // Some rules depend on another field. For example, the "type" of a row in a loot table decides what its "item" may be.
        if (SchemaNotes.EnumWithRules(note) is not { } chooser)
            return note;
        var choice = type.Fields.FirstOrDefault(other => other.TypeName == chooser);
        string? chosen = choice == null ? null : Text(node, choice.Name);
        string member = chosen ?? Enum.GetName(AutogenBundle.Enum(chooser)!, 0) ?? "";
        return _notes.Of(chooser, member);
    }

    void NoteOutsideName(RecordField field, string note, string text, string file, YamlNode node)
    {
        string word = note.Split([' ', ',', ';'])[0];
        string kind = word switch
        {
            _ when note.StartsWith("name of a text", StringComparison.Ordinal) => "text",
            "sprite" or "template" or "scene" or "sound" or "object" => word,
            _ => field.Name switch
            {
                "icon" or "tmp_icon" or "button_icon" or "icon_button" => "sprite",
                "prefab" => "template",
                _ => "",
            },
        };
        if (kind.Length > 0 && text.Length > 0)
            OutsideNames.Add(new(kind, SchemaNotes.Before(note) + text, file, (int)node.Start.Line));
    }

    internal void Fault(OutsideName at, string text) => _problems.Add(at.File, at.Line, text);

    internal void Fault(Entry entry, string key, string text) => Fault(entry.File, entry.Node.Field(key) ?? entry.Node, text);

    /// <summary>Adds a warning about something that may be intended.</summary>
    internal void Ask(Entry entry, string key, string text) =>
        _problems.Add(new(entry.File, (int)(entry.Node.Field(key) ?? entry.Node).Start.Line, text, IsMistake: false));

    internal void Fault(string file, YamlNode node, string text) => _problems.Add(file, node.Start.Line, text);

    /// <summary>Finds the names of records in invalid YAML files, so that these records do not count as missing.</summary>
    [GeneratedRegex(@"\bstrid: *""?(@[^""\s,]+)")]
    private static partial Regex OwnName();

    internal static string? Text(YamlMappingNode node, string key) => (node.Field(key) as YamlScalarNode)?.Value;

    static string Wanted(FieldKind kind) => kind switch
    {
        FieldKind.Bool => "true or false",
        FieldKind.Float or FieldKind.Double => "a number",
        FieldKind.UInt32 or FieldKind.UInt64 => "a whole number, not below 0",
        _ => "a whole number",
    };
}
