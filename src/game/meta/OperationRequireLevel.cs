using System.Text.Json;

namespace Korvel.Vosk;

/// <summary>How many levels must be won before each kind of special operation opens.</summary>
[ScriptType]
public sealed class OperationRequireLevel
{
    static readonly JsonSerializerOptions Fields = new() { IncludeFields = true };

    public int pistol, assault_riffle, sniper;

    /// <summary>When the first of them opens.</summary>
    public int Menu => Math.Min(pistol, Math.Min(assault_riffle, sniper));

    public List<int> GetSortedValues => [.. new[] { pistol, assault_riffle, sniper }.Order()];

    [NotForScripts]
    public static OperationRequireLevel Get() =>
        JsonSerializer.Deserialize<OperationRequireLevel>(G.RemoteConfigs.GetValue("UnlockLevelMissions")!.StringValue, Fields)!;
}
