// Values that whoever runs the game could change from afar. Nobody does here: every reader gets what is built in.
using System.Globalization;
using System.Text.RegularExpressions;

namespace Korvel.Vosk
{
    using Korvel.Vosk.Remote;

    public sealed class RemoteConfigs
    {
        public const string GAME_DIFFICULTY = "GameDifficulty", MISSIONS_DIFFICULTY = "MissionsDifficulty", LEVELS_TYPE = "LevelsType",
            HOSTAGE_HP = "HostageHP", BANNER_IS_ENABLED = "BannerEnabled", PUSH_NOTIFICATION_TIME = "PushTime",
            ANDROID_QUALITY_SETTING_DEFAULT = "AndroidQualitySettingDefault", RELOAD_TYPE = "ReloadType";

        static readonly (string Key, object Default)[] Defaults =
        [
            (BANNER_IS_ENABLED, true), ("DeadlyBulletMode", 2), ("CameraAutoMoveSpeed", 6), ("PenetratingWoundType", 1),
            (HOSTAGE_HP, 1), ("UnscopeEnvKills", 1), ("UnscopeEmptyScreen", 1), ("UnscopeScreenCheckRadius", 0.9),
            ("OpenBossDescType", 0), (GAME_DIFFICULTY, 0), (MISSIONS_DIFFICULTY, 0), (PUSH_NOTIFICATION_TIME, "20:00"),
            ("PushRequestLevel", 3), ("PushNotificationBattlePassEndSoon", 3), ("BattlePassSeasonVariant", 0),
            ("TimeUntilFirstBattlePass", "0:00:10:00"), ("TimeBetweenBattlePasses", "2:00:00:00"), ("BattlePassDuration", "7:00:00:00"),
            ("UnlockLevelMissions", """{"pistol":40,"sniper":50,"assault_riffle":60}"""), ("WinRVMode", 0), ("WeaponSkinProgress", 34),
            (ANDROID_QUALITY_SETTING_DEFAULT, 1), ("IOSQualitySettingDefault", 0), ("TimeoutToCheckConnection", 30),
            ("IsNeedToCheckInternet", true), ("WinWindowCloseType", 0), ("PersonViewTypeVersion2", 0), (LEVELS_TYPE, 0),
            ("MissionReviveType", 0), ("CrossPromoConfig", """{"enabled":0,"level_start":50,"interval":5}"""),
            ("InterstitialSettings", """{"start_level":2,"interval":180,"max_level":50,"daily_cap":50}"""),
            ("InterstitialPlacements", """{"LevelEnd":true,"StartLevel":false,"WinExit":false,"LevelExit":false,"MenuButtons":false}"""),
            ("TutorialAimFingers", """{"hold":false,"release":false,"move":false}"""), ("HighlightMode", 1),
            ("AutomaticFireWithTarget", 0), ("balance_type", 0), ("CoverHealthType", 0), (RELOAD_TYPE, 2), ("MeleeEnabled", true),
        ];

        readonly Dictionary<string, IConfigValue> _values =
            Defaults.ToDictionary(row => row.Key, row => (IConfigValue)new RemoteConfigValue(row.Default));

        /// <summary>Whether values from outside have come; there is no service to send them.</summary>
        public bool IsRemoteReady => false;

        /// <summary>None for a key that nobody knows.</summary>
        public IConfigValue? GetValue(string key) => _values.GetValueOrDefault(key);

        public IEnumerable<string> GetKeys() => Defaults.Select(row => row.Key);
    }
}

namespace Korvel.Vosk.Remote
{
    public interface IConfigValue
    {
        string StringValue { get; }

        bool BooleanValue { get; }

        double DoubleValue { get; }

        long LongValue { get; }
    }

    /// <summary>One value, read as whatever the reader needs.</summary>
    public readonly partial struct RemoteConfigValue(object data) : IConfigValue
    {
        public string StringValue { get; } = Convert.ToString(data, CultureInfo.InvariantCulture)!;

        public bool BooleanValue => True().IsMatch(StringValue) || (False().IsMatch(StringValue) ? false
            : throw new FormatException($"[Korvel] RemoteDataValue \"{StringValue}\" is not a boolean value."));

        public double DoubleValue => double.Parse(StringValue, CultureInfo.InvariantCulture);

        public long LongValue => long.Parse(StringValue, CultureInfo.InvariantCulture);

        [GeneratedRegex("^(1|true|t|yes|y|on)$", RegexOptions.IgnoreCase)]
        private static partial Regex True();

        [GeneratedRegex("^(0|false|f|no|n|off|)$", RegexOptions.IgnoreCase)]
        private static partial Regex False();
    }
}
