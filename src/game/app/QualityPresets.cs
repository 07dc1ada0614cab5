using Korvel.Vosk.Remote;

namespace Korvel;

/// <summary>A graphics quality that the player can choose in the settings.</summary>
public sealed class QualityPreset : DataAsset
{
    [Authored] public string Title = "Default";

    /// <summary>The higher this number, the faster and less detailed the drawing. It is an index in Quality.Levels.</summary>
    [Authored] public int Saving;
}

public sealed class QualityPresetGroup : DataAsset
{
    [Authored] public QualityPreset[] Presets = [];
    [Authored] public int Default;
}

public sealed class QualityPresetGroupCollection : DataAsset
{
    [Authored] public QualityPresetGroup? Android, IOS, Fallback;

    /// <summary>Returns the presets for a platform. If there are none, returns Fallback.</summary>
    public QualityPresetGroup? GetPresetGroupFor(EnumPlatform platform) => platform switch
    {
        EnumPlatform.IOS => IOS,
        EnumPlatform.GPLAY => Android,
        _ => null,
    } ?? Fallback;
}

public sealed class QualityPresetController
{
    const EnumPlatform Platform = EnumPlatform.GPLAY;           // computers use the presets for Android

    int _currentPresetIdx;

    public QualityPresetController()
    {
        PresetGroups = Assets.Load<QualityPresetGroupCollection>("QualityPresetGroups");
        ActivePresetGroup = PresetGroups.GetPresetGroupFor(Platform)
            ?? throw new InvalidOperationException($"Quality preset group not found for platform {Platform}");
    }

    public QualityPresetGroupCollection PresetGroups { get; }

    public QualityPresetGroup ActivePresetGroup { get; }

    public IReadOnlyList<QualityPreset> Presets => ActivePresetGroup.Presets;

    public QualityPreset CurrentPreset => Presets[_currentPresetIdx];

    public int CurrentPresetIdx
    {
        get => _currentPresetIdx;
        set
        {
            if (value >= 0 && value < Presets.Count)
                _currentPresetIdx = value;
            else
                Log.Info($"Preset index {value} not available");
        }
    }

    public void SetDefaultPreset() => CurrentPresetIdx = ActivePresetGroup.Default;

    public bool TrySetPresetFromRemote()
    {
        Log.Info("[QUALITY] Trying setting default preset from remote config");
        if (!G.RemoteConfigs.IsRemoteReady)
            return false;
        if (G.RemoteConfigs.Service is FileRemoteService file && !file.Has(RemoteConfigs.ANDROID_QUALITY_SETTING_DEFAULT))
            return false;
        int wanted = (int)G.RemoteConfigs.GetValue(RemoteConfigs.ANDROID_QUALITY_SETTING_DEFAULT)!.LongValue;
        CurrentPresetIdx = wanted;
        if (CurrentPresetIdx != wanted)
            return false;
        Save.QualityKey = wanted;
        Log.Info("[QUALITY] Setting default preset from remote successfully done!");
        return true;
    }
}
