// What outlives a run, what comes from outside, and the device.
namespace Korvel.Vosk.Bindings;

/// <summary>Facts that outlive a run.</summary>
[Natives]
public static class Memory
{
    public static PersistentMemory LMemory() => G.LMemory;

    public static VarName VarName_New(string str) => new(str);

    public static VarName PVar_SecurityDroneTutorialIsCompleted() => PVar.SECURITY_DRONE_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_DoorPanelTutorialIsCompleted() => PVar.DOOR_PANEL_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_CameraTutorialIsCompleted() => PVar.CAMERA_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_CraneTutorialIsCompleted() => PVar.CRANE_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_BalconyTutorialIsCompleted() => PVar.BALCONY_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_CarGasTankTutorialIsCompleted() => PVar.CAR_GAS_TANK_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_RedBarrelTutorialIsCompleted() => PVar.RED_BARREL_TUTORIAL_IS_COMPLETED;

    public static VarName PVar_FirstColorWeaponTutorialIsCompleted() => PVar.FIRST_COLOR_WEAPON_TUTORIAL;

    public static VarName PVar_SecondColorWeaponTutorialIsCompleted() => PVar.SECOND_COLOR_WEAPON_TUTORIAL;

    public static int Prefs_GetInt(string name, int defaultValue = 0) => Storage.Current.Preferences.GetInt(name, defaultValue);
}

/// <summary>What the game is told from outside, what it tells, and the device it runs on.</summary>
[Natives]
public static class Services
{
    public static bool GetRemoteBoolValue(string parameter) => Remote(parameter).BooleanValue;

    public static long GetRemoteIntValue(string parameter) => Remote(parameter).LongValue;

    public static double GetRemoteFloatValue(string parameter) => Remote(parameter).DoubleValue;

    public static string GetRemoteStringValue(string parameter) => Remote(parameter).StringValue;

    public static bool RemoteConfigs_IsRemoteReady() => G.RemoteConfigs.IsRemoteReady;

    public static void TrackAttributionLevelStart() => G.Metrics.AddEvent("LevelStart");

    public static void ProgressionEvent(string @event) => Core.SDK.ProductStatistics.AddEvent(@event);

    public static void MetricsEvent(string group, string name, string value) => G.Metrics.AddEvent(group, name, value);

    public static OperationRequireLevel GetOperationRequireLevel() => OperationRequireLevel.Get();

    public static bool HasAds() => true;

    public static bool Gdpr_IsShowed() => UI.IsShowed<GDPRWindow>();

    public static bool IsCheatsEnabled() => Settings.BuildSettings.CHEATS_ENABLE;

    /// <summary>Levels that the player has won.</summary>
    public static int GetLevelIndex() => Save.Progress.GetCompletedLevels();

    public static ConfLevelDifficulty GetLevelDifficultyConf() => G.DifficultyProgression.GetMapLevelStats(-1);

    public static ConfLevelDifficulty GetMissionWaveConf(int index, EnumWeaponType type) => G.DifficultyProgression.GetMissionWaveStats(index, type);

    public static void TrySetQualityPresetFromRemote() => G.QualityPresetController?.TrySetPresetFromRemote();

    /// <summary>A letter or a digit that was pressed in this frame.</summary>
    public static bool GetKeyDown(string key) => key.Length == 1 && Keyboard.Current.WentDown(char.ToUpperInvariant(key[0]));

    public static void InitNotifications() => G.InitNotifications().Forget();

    public static void Vibration_Heavy() => Vibration.VibrateHeavy();

    public static void Vibration_Medium() => Vibration.VibrateMedium();

    public static void Vibration_Light() => Vibration.VibrateLight();

    static Remote.IConfigValue Remote(string parameter) =>
        G.RemoteConfigs.GetValue(parameter) ?? throw new KeyNotFoundException($"There is no value \"{parameter}\"");
}
