using System.Text.Json;
using System.Text.Json.Serialization;

namespace Korvel.Vosk;

/// <summary>Remote values that hold several fields, written as JSON. A field that is missing is 0 or false.</summary>
public static class RemoteRule
{
    static readonly JsonSerializerOptions
        Fields = new() { IncludeFields = true, Converters = { new SwitchConverter() } },
        NoOtherFields = new(Fields) { UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow };

    /// <summary>Whether a text has only fields of that type, each as it has to be.</summary>
    public static bool CanRead<T>(string text) where T : struct
    {
        try
        {
            return JsonSerializer.Deserialize<T?>(text, NoOtherFields) != null;
        }
        catch (JsonException)
        {
            return false;
        }
    }

    /// <summary>Reads the present value at each call. One that cannot be read is reported, and the given one counts.</summary>
    public static T Get<T>(string key, T otherwise, string name) where T : struct
    {
        try
        {
            string text = G.RemoteConfigs.GetValue(key)?.StringValue ?? throw new JsonException($"there is no value \"{key}\"");
            return JsonSerializer.Deserialize<T?>(text, Fields) ?? throw new JsonException("there is nothing in it");
        }
        catch (JsonException failure)
        {
            Log.Error($"{name} loading failed with error: {failure.Message}");
            return otherwise;
        }
    }

    /// <summary>Switches are written as true and false, and also as 1 and 0.</summary>
    sealed class SwitchConverter : JsonConverter<bool>
    {
        public override bool Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) =>
            reader.TokenType == JsonTokenType.Number ? reader.GetDouble() != 0 : reader.GetBoolean();

        public override void Write(Utf8JsonWriter writer, bool value, JsonSerializerOptions options) => writer.WriteBooleanValue(value);
    }
}
