namespace Korvel.Vosk.Core;

/// <summary>A text of a component, or a list of texts, that names records of one class. The content check looks them up.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class SheafConfigAttribute(Type? filter = null, bool includeSubClasses = false) : Attribute
{
    public Type? Filter { get; } = filter;

    public bool IncludeSubClasses { get; } = includeSubClasses;

    public bool Takes(Type record) => Filter == null || (IncludeSubClasses ? Filter.IsAssignableFrom(record) : Filter == record);
}
