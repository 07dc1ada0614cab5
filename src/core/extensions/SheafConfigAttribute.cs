namespace Korvel.Vosk.Core;

/// <summary>Marks a field that contains names of records in the design data. The build checks that these records exist.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class SheafConfigAttribute(Type? filter = null, bool includeSubClasses = false) : Attribute
{
    public Type? Filter { get; } = filter;

    public bool IncludeSubClasses { get; } = includeSubClasses;

    public bool Takes(Type record) => Filter == null || (IncludeSubClasses ? Filter.IsAssignableFrom(record) : Filter == record);
}
