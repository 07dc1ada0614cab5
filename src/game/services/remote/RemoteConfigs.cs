// Values that whoever runs the game can change from afar: rules of advertising, difficulty, switches that scripts ask for.
// Every reader gets what is built in until a fetch has brought something else; that happens at most once in a run.
// Values that no code reads are for scripts, by GetRemoteIntValue and its like; those of the campaign ask for few of them.
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class RemoteConfigs
{
    public const string BANNER_IS_ENABLED = "BannerEnabled", DEADLY_BULLET_MODE = "DeadlyBulletMode",
        CAMERA_AUTO_MOVE_SPEED = "CameraAutoMoveSpeed", PENETRATING_WOUND_TYPE = "PenetratingWoundType",
        HOSTAGE_HP = "HostageHP", UNSCOPE_ENV_KILLS = "UnscopeEnvKills", UNSCOPE_EMPTY_SCREEN = "UnscopeEmptyScreen",
        UNSCOPE_SCREEN_CHECK_RADIUS = "UnscopeScreenCheckRadius", OPEN_BOSS_DESC_TYPE = "OpenBossDescType",
        GAME_DIFFICULTY = "GameDifficulty", MISSIONS_DIFFICULTY = "MissionsDifficulty", PUSH_NOTIFICATION_TIME = "PushTime",
        PUSH_REQUEST_LEVEL = "PushRequestLevel", PUSH_NOTIFICATION_BATTLEPASS_END_SOON = "PushNotificationBattlePassEndSoon",
        BATTLE_PASS_SEASON_VARIANT = "BattlePassSeasonVariant", TIME_UNTIL_FIRST_BATTLE_PASS = "TimeUntilFirstBattlePass",
        TIME_BETWEEN_BATTLE_PASSES = "TimeBetweenBattlePasses", BATTLE_PASS_DURATION = "BattlePassDuration",
        UNLOCK_MISSIONS_AFTER_LEVEL = "UnlockLevelMissions", REWARD_IN_WIN_WINDOW_MODE = "WinRVMode",
        ITEM_PROGRESS_FOR_LEVEL = "WeaponSkinProgress", ANDROID_QUALITY_SETTING_DEFAULT = "AndroidQualitySettingDefault",
        IOS_QUALITY_SETTING_DEFAULT = "IOSQualitySettingDefault",
        TIMEOUT_TO_CHECK_INTERNET_CONNECTION = "TimeoutToCheckConnection",
        NEED_CHECK_INTERNET_CONNECTION = "IsNeedToCheckInternet", WIN_WINDOW_CLOSE_TYPE = "WinWindowCloseType",
        PERSON_VIEW_TYPE_VERSION_2 = "PersonViewTypeVersion2", LEVELS_TYPE = "LevelsType",
        MISSION_REVIVE_TYPE = "MissionReviveType", CROSS_PROMO_CONFIG = "CrossPromoConfig",
        INTERSTITIAL_SETTING = "InterstitialSettings", INTERSTITIAL_PLACEMENTS = "InterstitialPlacements",
        TUTORIAL_AIM_FINGERS = "TutorialAimFingers", HIGHLIGHT_MODE = "HighlightMode",
        AUTOMATIC_FIRE_WITH_TARGET = "AutomaticFireWithTarget", BALANCE_TYPE = "balance_type",
        COVER_HEALTH_TYPE = "CoverHealthType", RELOAD_TYPE = "ReloadType", MELEE_IS_ENABLED = "MeleeEnabled";

    static readonly OrderedDictionary<string, object> Defaults = new()
    {
        [BANNER_IS_ENABLED] = true, [DEADLY_BULLET_MODE] = 2, [CAMERA_AUTO_MOVE_SPEED] = 6, [PENETRATING_WOUND_TYPE] = 1,
        [HOSTAGE_HP] = 1, [UNSCOPE_ENV_KILLS] = 1, [UNSCOPE_EMPTY_SCREEN] = 1, [UNSCOPE_SCREEN_CHECK_RADIUS] = 0.9,
        [OPEN_BOSS_DESC_TYPE] = 0, [GAME_DIFFICULTY] = 0, [MISSIONS_DIFFICULTY] = 0, [PUSH_NOTIFICATION_TIME] = "20:00",
        [PUSH_REQUEST_LEVEL] = 3, [PUSH_NOTIFICATION_BATTLEPASS_END_SOON] = 3, [BATTLE_PASS_SEASON_VARIANT] = 0,
        [TIME_UNTIL_FIRST_BATTLE_PASS] = "0:00:10:00", [TIME_BETWEEN_BATTLE_PASSES] = "2:00:00:00", [BATTLE_PASS_DURATION] = "7:00:00:00",
        [UNLOCK_MISSIONS_AFTER_LEVEL] = """{"pistol":40,"sniper":50,"assault_riffle":60}""", [REWARD_IN_WIN_WINDOW_MODE] = 0, [ITEM_PROGRESS_FOR_LEVEL] = 34,
        [ANDROID_QUALITY_SETTING_DEFAULT] = 1, [IOS_QUALITY_SETTING_DEFAULT] = 0, [TIMEOUT_TO_CHECK_INTERNET_CONNECTION] = 30,
        [NEED_CHECK_INTERNET_CONNECTION] = true, [WIN_WINDOW_CLOSE_TYPE] = 0, [PERSON_VIEW_TYPE_VERSION_2] = 0, [LEVELS_TYPE] = 0,
        [MISSION_REVIVE_TYPE] = 0, [CROSS_PROMO_CONFIG] = """{"enabled":0,"level_start":50,"interval":5}""",
        [INTERSTITIAL_SETTING] = """{"start_level":2,"interval":180,"max_level":50,"daily_cap":50}""",
        [INTERSTITIAL_PLACEMENTS] = """{"LevelEnd":true,"StartLevel":false,"WinExit":false,"LevelExit":false,"MenuButtons":false}""",
        [TUTORIAL_AIM_FINGERS] = """{"hold":false,"release":false,"move":false}""", [HIGHLIGHT_MODE] = 1,
        [AUTOMATIC_FIRE_WITH_TARGET] = 0, [BALANCE_TYPE] = 0, [COVER_HEALTH_TYPE] = 0, [RELOAD_TYPE] = 2, [MELEE_IS_ENABLED] = true,
    };

    readonly RemoteServiceClient _remoteClient;
    readonly RemoteDataListener _remoteDataListener;

    public RemoteConfigs(IRemoteService? service = null)
    {
        Service = service ?? new FileRemoteService();
        _remoteClient = new(Defaults, Service);
        // The provider listens first: readers see the new values before anybody hears that they have come.
        var provider = new RemoteDataProvider(_remoteClient);
        _remoteClient.OnFetchComplete += () =>
        {
            IsRemoteReady = true;
            OnFetchComplete?.Invoke();
        };
        _remoteDataListener = new(GetKeys());
        _remoteDataListener.SetProvider(provider);
        _remoteDataListener.Subscribe();
    }

    /// <summary>Raised when the values have been fetched, at most once in a run.</summary>
    public event Action? OnFetchComplete;

    /// <summary>The service that keeps the values outside.</summary>
    public IRemoteService Service { get; }

    /// <summary>Whether values from outside have come.</summary>
    public bool IsRemoteReady { get; private set; }

    /// <summary>Begins to fetch; nobody has to wait for it.</summary>
    public Task Init() => _remoteClient.LoadAsync();

    /// <summary>What counts while nothing came from outside.</summary>
    public static object GetDefault(string key) => Defaults[key];

    /// <summary>Returns the value of a key, or null for one that nobody knows.</summary>
    public IConfigValue? GetValue(string key) => _remoteDataListener.GetConfig(key);

    public IReadOnlyCollection<string> GetKeys() => Defaults.Keys;
}
