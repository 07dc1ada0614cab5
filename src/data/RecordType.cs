// What a program can ask about records while it runs: scripts and the reader of design data reach fields by name.
using System.Collections;
using sheaf;

namespace Korvel.Autogen;

public enum FieldKind { Bool, Int32, UInt32, Int64, UInt64, Float, Double, Enum, String, Record }

/// <param name="Kind">Of the value, or of each element of a list.</param>
/// <param name="TypeName">As the schema writes it.</param>
/// <param name="GetNumber">For numbers, booleans and enumerations that are no list; the others have GetObject.</param>
public sealed record RecordField(string Name, FieldKind Kind, bool IsList, string TypeName, Type Type,
    Func<object, double>? GetNumber, Action<object, double>? SetNumber, Func<object, object?>? GetObject, Action<object, object?>? SetObject);

public sealed record RecordType(string Name, string BaseName, Type Type, uint ClassId, Func<IMetaStruct> Create, RecordField[] OwnFields)
{
    /// <summary>Those of the base first, in the order in which they are stored.</summary>
    public IEnumerable<RecordField> Fields =>
        BaseName.Length > 0 ? AutogenBundle.Type(BaseName)!.Fields.Concat(OwnFields) : OwnFields;
}

public partial class DataGame
{
    /// <summary>A deep copy: the two share no list.</summary>
    public void CloneTo(ref DataGame dst) => MetaIO.Clone(this, ref dst, AutogenBundle.createById);
}

/// <summary>Every generated record type, by its class id or its name.</summary>
public static partial class AutogenBundle
{
    static readonly Lazy<Dictionary<string, RecordType>> ByName = new(() => MakeTypes().ToDictionary(type => type.Name));
    static readonly Lazy<Dictionary<string, Type>> EnumsByName = new(() => MakeEnums().ToDictionary(type => type.Name));

    public static IEnumerable<RecordType> Types => ByName.Value.Values;

    public static RecordType? Type(string name) => ByName.Value.GetValueOrDefault(name);

    public static Type? Enum(string name) => EnumsByName.Value.GetValueOrDefault(name);

    /// <summary>"level_stats.duration" of a record: of a list, its first row has it. Of a list alone, how many rows there are. Null when there is no such number.</summary>
    public static double? FindNumber(object? record, string path)
    {
        foreach (string name in path.Split('.'))
        {
            object? owner = record is IList rows ? rows.Count > 0 ? rows[0] : null : record;
            var field = owner == null ? null : Type(owner.GetType().Name)?.Fields.FirstOrDefault(field => field.Name == name);
            record = field?.GetNumber != null ? field.GetNumber(owner!) : field?.GetObject?.Invoke(owner!);
        }
        return record is IList all ? all.Count : record as double?;
    }
}
