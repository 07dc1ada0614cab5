using System.Text.Json;

namespace Korvel.Vosk;

/// <summary>The number of levels that the player has to win before he can play each type of operation.</summary>
[ScriptType]
public struct OperationRequireLevel
{
    const string Key = RemoteConfigs.UNLOCK_MISSIONS_AFTER_LEVEL;

    static readonly JsonSerializerOptions Fields = new() { IncludeFields = true };

    public int pistol, assault_riffle, sniper;

    /// <summary>Number of levels that the player has to win before he can play his first operation.</summary>
    public readonly int Menu => Math.Min(pistol, Math.Min(assault_riffle, sniper));

    public readonly List<int> GetSortedValues => [.. new[] { pistol, assault_riffle, sniper }.Order()];

    /// <summary>Reads the remote settings. Uses built-in values if they are not valid.</summary>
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
                Log.Error($"{Key} is not valid; the built-in value is used instead: {failure.Message}");
            reported.Text = text;
            return Read((string)RemoteConfigs.GetDefault(Key));
        }
    }

    static OperationRequireLevel Read(string text) =>
        JsonSerializer.Deserialize<OperationRequireLevel?>(text, Fields) ?? throw new JsonException("it is empty");

    sealed class Reported
    {
        public string? Text;
    }
}
