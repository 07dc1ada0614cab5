namespace Korvel.Util;

/// <summary>A text in the preferences. It is read once, and written when it changes.</summary>
public sealed class PrefString(string key, string defaultValue)
{
    string _lastKnownValue = "";
    bool _lastKnownValueIsSet;

    public string Key { get; } = key;

    public string DefaultValue { get; } = defaultValue;

    public void InitLastKnownValue()
    {
        if (_lastKnownValueIsSet)
            return;
        _lastKnownValue = Storage.Current.Preferences.GetString(Key, DefaultValue);
        _lastKnownValueIsSet = true;
    }

    public string Get()
    {
        InitLastKnownValue();
        return _lastKnownValue;
    }

    public void Update(string newVal)
    {
        InitLastKnownValue();
        if (newVal == _lastKnownValue)
            return;
        Storage.Current.Preferences.SetString(Key, newVal);
        _lastKnownValue = newVal;
    }

    public override string ToString() => $"'{Get()}' (stored in pref '{Key}')";
}
