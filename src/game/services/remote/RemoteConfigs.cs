// Values that whoever runs the game can change from afar: rules of advertising, difficulty, switches that scripts ask for.
// Every reader gets what is built in until a fetch has brought something else; that happens at most once in a run.
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class RemoteConfigs
{
    public const string GAME_DIFFICULTY = "GameDifficulty", MISSIONS_DIFFICULTY = "MissionsDifficulty", LEVELS_TYPE = "LevelsType",
        HOSTAGE_HP = "HostageHP", BANNER_IS_ENABLED = "BannerEnabled", PUSH_NOTIFICATION_TIME = "PushTime",
        ANDROID_QUALITY_SETTING_DEFAULT = "AndroidQualitySettingDefault", RELOAD_TYPE = "ReloadType";

    static readonly OrderedDictionary<string, object> Defaults = new()
    {
        [BANNER_IS_ENABLED] = true, ["DeadlyBulletMode"] = 2, ["CameraAutoMoveSpeed"] = 6, ["PenetratingWoundType"] = 1,
        [HOSTAGE_HP] = 1, ["UnscopeEnvKills"] = 1, ["UnscopeEmptyScreen"] = 1, ["UnscopeScreenCheckRadius"] = 0.9,
        ["OpenBossDescType"] = 0, [GAME_DIFFICULTY] = 0, [MISSIONS_DIFFICULTY] = 0, [PUSH_NOTIFICATION_TIME] = "20:00",
        ["PushRequestLevel"] = 3, ["PushNotificationBattlePassEndSoon"] = 3, ["BattlePassSeasonVariant"] = 0,
        ["TimeUntilFirstBattlePass"] = "0:00:10:00", ["TimeBetweenBattlePasses"] = "2:00:00:00", ["BattlePassDuration"] = "7:00:00:00",
        ["UnlockLevelMissions"] = """{"pistol":40,"sniper":50,"assault_riffle":60}""", ["WinRVMode"] = 0, ["WeaponSkinProgress"] = 34,
        [ANDROID_QUALITY_SETTING_DEFAULT] = 1, ["IOSQualitySettingDefault"] = 0, ["TimeoutToCheckConnection"] = 30,
        ["IsNeedToCheckInternet"] = true, ["WinWindowCloseType"] = 0, ["PersonViewTypeVersion2"] = 0, [LEVELS_TYPE] = 0,
        ["MissionReviveType"] = 0, ["CrossPromoConfig"] = """{"enabled":0,"level_start":50,"interval":5}""",
        ["InterstitialSettings"] = """{"start_level":2,"interval":180,"max_level":50,"daily_cap":50}""",
        ["InterstitialPlacements"] = """{"LevelEnd":true,"StartLevel":false,"WinExit":false,"LevelExit":false,"MenuButtons":false}""",
        ["TutorialAimFingers"] = """{"hold":false,"release":false,"move":false}""", ["HighlightMode"] = 1,
        ["AutomaticFireWithTarget"] = 0, ["balance_type"] = 0, ["CoverHealthType"] = 0, [RELOAD_TYPE] = 2, ["MeleeEnabled"] = true,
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

    /// <summary>Whoever keeps the values outside.</summary>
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
