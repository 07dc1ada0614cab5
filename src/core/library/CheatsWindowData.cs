using System.Text.Json;

namespace Korvel.Vosk.Core;

/// <summary>What the menu of developers keeps.</summary>
public sealed class CheatsWindowData
{
    static readonly JsonSerializerOptions Indented = new() { WriteIndented = true, IncludeFields = true };

    public bool ProgressIsFrozen;

    public string ToJson() => JsonSerializer.Serialize(this, Indented);
}
