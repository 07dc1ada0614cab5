using System.Text.Json;

namespace Korvel.Vosk.Core;

public sealed class CheatsWindowData
{
    static readonly JsonSerializerOptions Indented = new() { WriteIndented = true, IncludeFields = true };

    public bool ProgressIsFrozen;

    public string ToJson() => JsonSerializer.Serialize(this, Indented);
}
