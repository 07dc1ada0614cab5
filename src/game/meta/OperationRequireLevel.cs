using System.Text.Json;

namespace Korvel.Vosk;

/// <summary>How many levels must be won before each kind of special operation opens.</summary>
[ScriptType]
public struct OperationRequireLevel
{
    const string Key = RemoteConfigs.UNLOCK_MISSIONS_AFTER_LEVEL;

    static readonly JsonSerializerOptions Fields = new() { IncludeFields = true };

    public int pistol, assault_riffle, sniper;

    /// <summary>The level at which the first operation opens.</summary>
    public readonly int Menu => Math.Min(pistol, Math.Min(assault_riffle, sniper));

    public readonly List<int> GetSortedValues => [.. new[] { pistol, assault_riffle, sniper }.Order()];

    /// <summary>A value from outside that cannot be read leaves the built-in one, and is reported once.</summary>
    [NotForScripts]
    public static OperationRequireLevel Get()
    {
        string text = G.RemoteConfigs.GetValue(Key)!.StringValue;
        try
        {
            return Read(text);
        }
        catch (JsonException failure)
        {
            var reported = Host.Current.Store<Reported>();
            if (reported.Text != text)
                Log.Error($"{Key} is not what it should be, the built-in value counts: {failure.Message}");
            reported.Text = text;
            return Read((string)RemoteConfigs.GetDefault(Key));
        }
    }

    static OperationRequireLevel Read(string text) =>
        JsonSerializer.Deserialize<OperationRequireLevel?>(text, Fields) ?? throw new JsonException("there is nothing in it");

    sealed class Reported
    {
        public string? Text;
    }
}
