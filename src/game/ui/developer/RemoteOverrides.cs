// The remote settings in the developer menu. Each value is shown in four ways: as a bool, a string, a double and a long.
// Edited values are saved, but the game does not use them.
using System.Globalization;
using System.Text.Json;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class RemoteOverrideCheatsMenu : Component
{
    [Authored] Dropdown _allRemoteConfigs = null!;
    [Authored] Transform _container = null!;
    [Authored] RemoteConfigsButton _buttonTemplate = null!;
    [Authored] Button _close = null!, _addConfig = null!;
    [Authored] RemoteConfigInfoView _configInfoInfo = null!;

    readonly List<RemoteConfigsButton> _overrideConfigsCollection = [];

    public void Init()
    {
        _configInfoInfo.Object.SetActive(false);
        _buttonTemplate.Object.SetActive(false);
        _close.Clicked.Add(() => Object.SetActive(false));
        _addConfig.Clicked.Add(() => AddConfig(_allRemoteConfigs.Caption!.Text));
        _allRemoteConfigs.SetOptions(G.RemoteConfigs.GetKeys(), 0);
        RestoreOverrideTable();
    }

    public void AddConfig(string key)
    {
        if (!_overrideConfigsCollection.Exists(row => row.ConfigName == key))
            _overrideConfigsCollection.Add(CreateConfigButton(key));
    }

    public RemoteConfigsButton CreateConfigButton(string key)
    {
        var row = Assets.Create(_buttonTemplate, _container);
        row.Object.SetActive(true);
        row.Init(key, () => ShowConfigInfo(key));
        row.OnRemoveClick += RemoveOverrideConfig;
        return row;
    }

    public void ShowConfigInfo(string key) => _configInfoInfo.Show(key);

    public void RemoveOverrideConfig(RemoteConfigsButton row)
    {
        row.OnRemoveClick -= RemoveOverrideConfig;
        _overrideConfigsCollection.Remove(row);
        Storage.Current.Preferences.Delete(row.ConfigName);
        Destroy(row.Object);
    }

    public void RestoreOverrideTable()
    {
        foreach (string key in G.RemoteConfigs.GetKeys())
            if (Storage.Current.Preferences.Has(key))
                AddConfig(key);
    }
}

public sealed class RemoteConfigsButton : Component
{
    [Authored] Label _configName = null!;
    [Authored] Button _button = null!, _removeButton = null!;

    public event Action<RemoteConfigsButton>? OnRemoveClick;

    public string ConfigName => _configName.Text;

    public void Init(string key, Action onClick)
    {
        _configName.Text = key;
        _button.Clicked.Add(onClick);
        _removeButton.Clicked.Add(() => OnRemoveClick?.Invoke(this));
    }
}

/// <summary>The editor for one remote setting in the developer menu.</summary>
public sealed class RemoteConfigInfoView : Component
{
    [Authored] Label _configName = null!;
    [Authored] Toggle _booleanValue = null!;
    [Authored] TextField _stringValue = null!, _doubleValue = null!, _longValue = null!;
    [Authored] Button _apply = null!;

    public void Show(string key)
    {
        Object.SetActive(true);
        SetView(key);
    }

    public void SetView(string key)
    {
        var value = G.RemoteConfigs.GetValue(key)!;
        _configName.Text = key;
        _booleanValue.SetSilently(Read(() => value.BooleanValue));
        _stringValue.Text = value.StringValue;
        _doubleValue.Text = Read(() => value.DoubleValue).ToString(CultureInfo.InvariantCulture);
        _longValue.Text = Read(() => value.LongValue).ToString(CultureInfo.InvariantCulture);
        ChangeConfig();
    }

    public void ChangeConfig()
    {
        var value = new DummyConfigValue(_booleanValue.IsOn, _stringValue.Text,
            double.Parse(_doubleValue.Text, CultureInfo.InvariantCulture), long.Parse(_longValue.Text, CultureInfo.InvariantCulture));
        Storage.Current.Preferences.SetString(_configName.Text, JsonSerializer.Serialize(value));
        Storage.Current.Preferences.Flush();
    }

    protected override void OnCreated() => _apply.Clicked.Add(() =>
    {
        ChangeConfig();
        Object.SetActive(false);
    });

    /// <summary>Reads a setting as a number or a bool. Returns 0 or false if the text cannot be converted.</summary>
    static T Read<T>(Func<T> reading) where T : struct
    {
        try
        {
            return reading();
        }
        catch (Exception failure) when (failure is FormatException or OverflowException)
        {
            return default;
        }
    }
}

public sealed record DummyConfigValue(bool BooleanValue, string StringValue, double DoubleValue, long LongValue) : IConfigValue
{
    public byte[]? ByteArrayValue => null;
}
