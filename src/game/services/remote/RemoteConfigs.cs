// Values that whoever runs the game can change from afar: rules of advertising, difficulty, switches that scripts ask for.
// Every reader gets what is built in until a fetch has brought something else; that happens at most once in a run.
// Scripts ask for them by GetRemoteIntValue and its like.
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

    /// <summary>The game and its scripts ask for none of these. Other scripts may.</summary>
    static readonly Wanted Unused = Wanted.Whole;

    /// <summary>What counts while nothing came from outside, and what may come.</summary>
    static readonly OrderedDictionary<string, (object Value, Wanted Wanted)> Table = new()
    {
        [BANNER_IS_ENABLED] = (true, Wanted.Switch),
        [DEADLY_BULLET_MODE] = (2, Unused),
        [CAMERA_AUTO_MOVE_SPEED] = (6, Unused),
        [PENETRATING_WOUND_TYPE] = (1, Unused),
        [HOSTAGE_HP] = (1, Wanted.Positive),
        [UNSCOPE_ENV_KILLS] = (1, Unused),
        [UNSCOPE_EMPTY_SCREEN] = (1, Unused),
        [UNSCOPE_SCREEN_CHECK_RADIUS] = (0.9, Wanted.Number),
        [OPEN_BOSS_DESC_TYPE] = (0, Unused),
        [GAME_DIFFICULTY] = (0, Wanted.Whole),                                  // 0 easy, 2 hard, others normal
        [MISSIONS_DIFFICULTY] = (0, Wanted.Whole),
        [PUSH_NOTIFICATION_TIME] = ("20:00", Wanted.TimeOfDay),
        [PUSH_REQUEST_LEVEL] = (3, Wanted.Whole),                               // so many levels are won before the player is asked
        [PUSH_NOTIFICATION_BATTLEPASS_END_SOON] = (3, Wanted.Days),
        [BATTLE_PASS_SEASON_VARIANT] = (0, Wanted.Whole),                       // of those that a season has; a higher one is the last
        [TIME_UNTIL_FIRST_BATTLE_PASS] = ("0:00:10:00", Wanted.Length),
        [TIME_BETWEEN_BATTLE_PASSES] = ("2:00:00:00", Wanted.Length),
        [BATTLE_PASS_DURATION] = ("7:00:00:00", Wanted.LengthOfSome),
        [UNLOCK_MISSIONS_AFTER_LEVEL] = Fields<OperationRequireLevel>("""{"pistol":40,"sniper":50,"assault_riffle":60}"""),
        [REWARD_IN_WIN_WINDOW_MODE] = (0, Unused),
        [ITEM_PROGRESS_FOR_LEVEL] = (34, Unused),
        [ANDROID_QUALITY_SETTING_DEFAULT] = (1, Wanted.Whole),                  // from the full picture to the fastest
        [IOS_QUALITY_SETTING_DEFAULT] = (0, Unused),
        [TIMEOUT_TO_CHECK_INTERNET_CONNECTION] = (30, Wanted.Whole),            // seconds
        [NEED_CHECK_INTERNET_CONNECTION] = (true, Wanted.Switch),
        [WIN_WINDOW_CLOSE_TYPE] = (0, Unused),
        [PERSON_VIEW_TYPE_VERSION_2] = (0, Unused),
        [LEVELS_TYPE] = (0, Wanted.Whole),                                      // the number of a campaign
        [MISSION_REVIVE_TYPE] = (0, Unused),
        [CROSS_PROMO_CONFIG] = Fields<CrossPromoHalyardConfig>("""{"enabled":0,"level_start":50,"interval":5}"""),
        [INTERSTITIAL_SETTING] = Fields<InterstitialSettings>("""{"start_level":2,"interval":180,"max_level":50,"daily_cap":50}"""),
        [INTERSTITIAL_PLACEMENTS] = Fields<InterstitialPlacements>("""{"LevelEnd":true,"StartLevel":false,"WinExit":false,"LevelExit":false,"MenuButtons":false}"""),
        [TUTORIAL_AIM_FINGERS] = Fields<TutorialFingerEnabler.FingerRemoteSettings>("""{"hold":false,"release":false,"move":false}"""),
        [HIGHLIGHT_MODE] = (1, Wanted.Whole),                                   // a HighlightMode: how much is seen of the edge around a friend, or an enemy in a storm
        [AUTOMATIC_FIRE_WITH_TARGET] = (0, Unused),
        [BALANCE_TYPE] = (0, Unused),
        [COVER_HEALTH_TYPE] = (0, Unused),
        [RELOAD_TYPE] = (2, Wanted.Whole),                                      // 2 shows the button that reloads
        [MELEE_IS_ENABLED] = (true, Wanted.Switch),                             // whether men with a blade strike; Havrik always does
    };

    static readonly OrderedDictionary<string, object> Defaults = new(Table.Select(static key => KeyValuePair.Create(key.Key, key.Value.Value)));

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

    /// <summary>Returns what may come for a key, or null when there is no such key.</summary>
    public static Wanted? GetWanted(string key) => Table.TryGetValue(key, out var known) ? known.Wanted : null;

    /// <summary>Returns the value of a key, or null for one that nobody knows.</summary>
    public IConfigValue? GetValue(string key) => _remoteDataListener.GetConfig(key);

    public IReadOnlyCollection<string> GetKeys() => Defaults.Keys;

    static (object, Wanted) Fields<T>(string builtIn) where T : struct => (builtIn, Wanted.Fields<T>(builtIn));
}
