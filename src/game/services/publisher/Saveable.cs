using System.Text.Json;

namespace Orvano.Internal.Analytics;

/// <summary>A value that is stored in the preferences, as JSON.</summary>
public sealed class Saveable<T>(string inName, T defaultValue)
{
    /// <summary>Must be a class: reading JSON into a struct takes too long the first time.</summary>
    sealed class Wrapper<TValue>
    {
        public TValue value = default!;
    }

    static readonly JsonSerializerOptions Fields = new() { IncludeFields = true };

    T _value = defaultValue;

    public string name { get; } = inName;

    public bool IsSetted => Preferences.Has(name);

    /// <summary>Reads the preferences each time, so do not use it in every frame.</summary>
    public T value
    {
        get
        {
            if (IsSetted)
                _value = Read();
            return _value;
        }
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

    /// <summary>Reads the stored value, and replaces it if it is damaged.</summary>
    T Read()
    {
        try
        {
            return JsonSerializer.Deserialize<Wrapper<T>>(Preferences.GetString(name), Fields) is { } wrapper ? wrapper.value : _value;
        }
        catch (JsonException damage)
        {
            Log.Error($"The preference {name} is damaged and was reset: {damage.Message}");
            Save(_value);
            return _value;
        }
    }
}
