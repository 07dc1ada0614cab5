// Describes the generated records and their fields, so that scripts and the build can use them by name.
using System.Collections;
using sheaf;

namespace Korvel.Autogen;

public enum FieldKind { Bool, Int32, UInt32, Int64, UInt64, Float, Double, Enum, String, Record }

/// <param name="Kind">The kind of the value, or of each element if the field is a list.</param>
/// <param name="TypeName">The type as it is written in records.schema.</param>
/// <param name="GetNumber">Reads a number, a boolean or an enumeration. Null for texts, records and lists: GetObject reads these.</param>
public sealed record RecordField(string Name, FieldKind Kind, bool IsList, string TypeName, Type Type,
    Func<object, double>? GetNumber, Action<object, double>? SetNumber, Func<object, object?>? GetObject, Action<object, object?>? SetObject);

public sealed record RecordType(string Name, string BaseName, Type Type, uint ClassId, Func<IMetaStruct> Create, RecordField[] OwnFields)
{
    /// <summary>All fields in the order in which they are stored: first the fields of the base class.</summary>
    public IEnumerable<RecordField> Fields =>
        BaseName.Length > 0 ? AutogenBundle.Type(BaseName)!.Fields.Concat(OwnFields) : OwnFields;
}

public partial class DataGame
{
    /// <summary>Makes a deep copy, which does not share any list with the original.</summary>
    public void CloneTo(ref DataGame dst) => MetaIO.Clone(this, ref dst, AutogenBundle.createById);
}

/// <summary>Finds the generated record types by class id or name, and the enumerations by name.</summary>
public static partial class AutogenBundle
{
    static readonly Lazy<Dictionary<string, RecordType>> ByName = new(() => MakeTypes().ToDictionary(type => type.Name));
    static readonly Lazy<Dictionary<string, Type>> EnumsByName = new(() => MakeEnums().ToDictionary(type => type.Name));

    public static IEnumerable<RecordType> Types => ByName.Value.Values;

    public static RecordType? Type(string name) => ByName.Value.GetValueOrDefault(name);

    public static Type? Enum(string name) => EnumsByName.Value.GetValueOrDefault(name);

    /// <summary>Returns the number at a path like "level_stats.duration", or null. If the path leads to a list, returns its length.</summary>
    public static double? FindNumber(object? record, string path)
    {
        foreach (string name in path.Split('.'))
        {
            object? owner = record;
            if (record is IList rows)
                owner = rows.Count > 0 ? rows[0] : null;
            if (owner == null || Type(owner.GetType().Name)?.Fields.FirstOrDefault(field => field.Name == name) is not { } field)
                return null;
            record = field.GetNumber != null ? field.GetNumber(owner) : field.GetObject!(owner);
        }
        return record is IList all ? all.Count : record as double?;
    }
}
