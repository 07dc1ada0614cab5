using System.Text.Json;
using System.Text.Json.Serialization;

namespace Korvel.Vosk;

/// <summary>Reads remote values that have several fields, written as JSON. A missing field is 0 or false.</summary>
public static class RemoteRule
{
    static readonly JsonSerializerOptions
        Fields = new() { IncludeFields = true, Converters = { new SwitchConverter() } },
        NoOtherFields = new(Fields) { UnmappedMemberHandling = JsonUnmappedMemberHandling.Disallow };

    /// <summary>Whether the text is JSON that fits the type. Unknown fields are not allowed.</summary>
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

    /// <summary>Reads a remote value. If it is not valid, logs an error and returns <paramref name="otherwise"/>.</summary>
    /// <param name="name">Describes the value in the error message.</param>
    public static T Get<T>(string key, T otherwise, string name) where T : struct
    {
        try
        {
            string text = G.RemoteConfigs.GetValue(key)?.StringValue ?? throw new JsonException($"there is no value \"{key}\"");
            return JsonSerializer.Deserialize<T?>(text, Fields) ?? throw new JsonException("it is empty");
        }
        catch (JsonException failure)
        {
            Log.Error($"{name} loading failed with error: {failure.Message}");
            return otherwise;
        }
    }

    /// <summary>Reads the numbers 0 and 1 as false and true.</summary>
    sealed class SwitchConverter : JsonConverter<bool>
    {
        public override bool Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) =>
            reader.TokenType == JsonTokenType.Number ? reader.GetDouble() != 0 : reader.GetBoolean();

        public override void Write(Utf8JsonWriter writer, bool value, JsonSerializerOptions options) => writer.WriteBooleanValue(value);
    }
}
