// Remote values are settings that can change without an update of the game. Until they arrive, the built-in values are used.
using InterstitialRemotes;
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

    /// <summary>The format for settings that the game ignores: any whole number.</summary>
    static readonly ValueFormat Unused = ValueFormat.Whole;

    /// <summary>The built-in value and the permitted format for each key.</summary>
    static readonly OrderedDictionary<string, (object Value, ValueFormat Format)> Table = new()
    {
        [BANNER_IS_ENABLED] = (true, ValueFormat.Switch),
        [DEADLY_BULLET_MODE] = (2, Unused),
        [CAMERA_AUTO_MOVE_SPEED] = (6, Unused),
        [PENETRATING_WOUND_TYPE] = (1, Unused),
        [HOSTAGE_HP] = (1, ValueFormat.Positive),
        [UNSCOPE_ENV_KILLS] = (1, Unused),
        [UNSCOPE_EMPTY_SCREEN] = (1, Unused),
        [UNSCOPE_SCREEN_CHECK_RADIUS] = (0.9, ValueFormat.Number),
        [OPEN_BOSS_DESC_TYPE] = (0, Unused),
        [GAME_DIFFICULTY] = (0, ValueFormat.Whole),                             // 0 easy, 2 hard, all others normal
        [MISSIONS_DIFFICULTY] = (0, ValueFormat.Whole),
        [PUSH_NOTIFICATION_TIME] = ("20:00", ValueFormat.TimeOfDay),
        [PUSH_REQUEST_LEVEL] = (3, ValueFormat.Whole),                          // levels to win before the player is asked to allow notifications
        [PUSH_NOTIFICATION_BATTLEPASS_END_SOON] = (3, ValueFormat.Days),
        [BATTLE_PASS_SEASON_VARIANT] = (0, ValueFormat.Whole),                  // index in the list of variants that each season has
        [TIME_UNTIL_FIRST_BATTLE_PASS] = ("0:00:10:00", ValueFormat.Duration),
        [TIME_BETWEEN_BATTLE_PASSES] = ("2:00:00:00", ValueFormat.Duration),
        [BATTLE_PASS_DURATION] = ("7:00:00:00", ValueFormat.PositiveDuration),
        [UNLOCK_MISSIONS_AFTER_LEVEL] = Fields<OperationRequireLevel>("""{"pistol":40,"sniper":50,"assault_riffle":60}"""),
        [REWARD_IN_WIN_WINDOW_MODE] = (0, Unused),
        [ITEM_PROGRESS_FOR_LEVEL] = (34, Unused),
        [ANDROID_QUALITY_SETTING_DEFAULT] = (1, ValueFormat.Whole),             // 0 best quality, 3 fastest
        [IOS_QUALITY_SETTING_DEFAULT] = (0, Unused),
        [TIMEOUT_TO_CHECK_INTERNET_CONNECTION] = (30, ValueFormat.Whole),       // seconds without internet until NoInternetWindow covers the game
        [NEED_CHECK_INTERNET_CONNECTION] = (true, ValueFormat.Switch),
        [WIN_WINDOW_CLOSE_TYPE] = (0, Unused),
        [PERSON_VIEW_TYPE_VERSION_2] = (0, Unused),
        [LEVELS_TYPE] = (0, ValueFormat.Whole),                                 // number of the campaign: 0 for "@levels/game_levels_0"
        [MISSION_REVIVE_TYPE] = (0, Unused),
        [CROSS_PROMO_CONFIG] = Fields<CrossPromoHalyardConfig>("""{"enabled":0,"level_start":50,"interval":5}"""),
        [INTERSTITIAL_SETTING] = Fields<InterstitialSettings>("""{"start_level":2,"interval":180,"max_level":50,"daily_cap":50}"""),
        [INTERSTITIAL_PLACEMENTS] = Fields<InterstitialPlacements>("""{"LevelEnd":true,"StartLevel":false,"WinExit":false,"LevelExit":false,"MenuButtons":false}"""),
        [TUTORIAL_AIM_FINGERS] = Fields<TutorialFingerEnabler.FingerRemoteSettings>("""{"hold":false,"release":false,"move":false}"""),
        [HIGHLIGHT_MODE] = (1, ValueFormat.Whole),                              // a HighlightMode: which part of a unit's outline is visible
        [AUTOMATIC_FIRE_WITH_TARGET] = (0, Unused),
        [BALANCE_TYPE] = (0, Unused),
        [COVER_HEALTH_TYPE] = (0, Unused),
        [RELOAD_TYPE] = (2, ValueFormat.Whole),                                 // 2 shows the reload button
        [MELEE_IS_ENABLED] = (true, ValueFormat.Switch),                        // whether the enemy "Cutter" attacks with his blade
    };

    static readonly OrderedDictionary<string, object> Defaults = new(Table.Select(static key => KeyValuePair.Create(key.Key, key.Value.Value)));

    readonly RemoteServiceClient _remoteClient;
    readonly RemoteDataListener _remoteDataListener;

    public RemoteConfigs(IRemoteService? service = null)
    {
        Service = service ?? new FileRemoteService();
        _remoteClient = new(Defaults, Service);
        // The constructor adds a handler to OnFetchComplete that updates the values. It has to run before the handler below.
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

    /// <summary>Raised when remote values have arrived, at most once in each session.</summary>
    public event Action? OnFetchComplete;

    public IRemoteService Service { get; }

    public bool IsRemoteReady { get; private set; }

    /// <summary>Starts to fetch remote values. Callers do not have to wait for the task.</summary>
    public Task Init() => _remoteClient.LoadAsync();

    public static object GetDefault(string key) => Defaults[key];

    public static ValueFormat? GetFormat(string key) => Table.TryGetValue(key, out var known) ? known.Format : null;

    public IConfigValue? GetValue(string key) => _remoteDataListener.GetConfig(key);

    public IReadOnlyCollection<string> GetKeys() => Defaults.Keys;

    static (object, ValueFormat) Fields<T>(string builtIn) where T : struct => (builtIn, ValueFormat.Fields<T>(builtIn));
}
