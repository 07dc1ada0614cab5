using System.Text.Json;

namespace Orvano.Internal.Analytics;

/// <summary>A value that one preference holds, as JSON with the one member "value".</summary>
public sealed class Saveable<T>(string inName, T defaultValue)
{
    /// <summary>A class, since code for each kind of struct is compiled when it is first needed, and that is in a fight.</summary>
    sealed class Wrapper<TValue>
    {
        public TValue value = default!;
    }

    static readonly JsonSerializerOptions Fields = new() { IncludeFields = true };

    T _value = defaultValue;

    public string name { get; } = inName;

    public bool IsSetted => Preferences.Has(name);

    /// <summary>Each read looks into the preferences, so readers in every frame keep what they have got.</summary>
    public T value
    {
        get => IsSetted ? _value = Read() : _value;
        set
        {
            if (!EqualityComparer<T>.Default.Equals(value, _value))
                Save(value);
        }
    }

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    public static implicit operator T(Saveable<T> saveable) => saveable.value;

    public void Save(T value)
    {
        _value = value;
        Preferences.SetString(name, JsonSerializer.Serialize(new Wrapper<T> { value = value }, Fields));
    }

    /// <summary>What cannot be read starts anew.</summary>
    T Read()
    {
        try
        {
            return JsonSerializer.Deserialize<Wrapper<T>>(Preferences.GetString(name), Fields) is { } wrapper ? wrapper.value : _value;
        }
        catch (JsonException damage)
        {
            Log.Error($"The preference {name} starts anew: {damage.Message}");
            Save(_value);
            return _value;
        }
    }
}
