// What everybody reaches through G. Before start-up has come to a thing, asking for it fails or gives none.
using Korvel.Config;
using quill;

namespace Korvel.Vosk;

public sealed partial class G
{
    sealed class Members
    {
        public Configs? Configs;
        public VM? VM;
        public Task<Types>? ScriptTypes;
        public EcsUniverse? ECS;
        public Character? Character;
        public Component? Runner;
        public InternetChecker? InternetChecker;
        public Levels.ILevelLoader? LevelLoader;
        public DifficultyProgression? DifficultyProgression;
        public QualityPresetController? QualityPresetController;
        public GameData? GameData;
        public RemoteConfigs? RemoteConfigs;
        public MetricsStatistics Metrics = new();
        public global::Vosk.NotificationController? Notifications;
        public Routine? NotificationSetup;
        public bool IsPause, CanPauseGame = true, MainLoaderIsVisible;

        /// <summary>The error of the first save in a row that failed.</summary>
        public SaveResult SaveFailure;
        public bool KnowsSaveFailure;
    }

    static Members State => Host.Current.Store<Members>();

    /// <summary>The design data.</summary>
    public static Configs Configs
    {
        get => State.Configs ?? throw new InvalidOperationException("The design data are not loaded yet");
        set => (State.Configs, Localization.Current.NumberOf) = (value, UiText.OfRecord);
    }

    public static VM VM
    {
        get => State.VM ?? throw new InvalidOperationException("The scripts are not loaded yet");
        set => State.VM = value;
    }

    /// <summary>None before the game world is made.</summary>
    public static EcsUniverse? ECS
    {
        get => State.ECS;
        set => State.ECS = value;
    }

    public static Character Character
    {
        get => State.Character ?? throw new InvalidOperationException("There is no character yet");
        set => State.Character = value;
    }

    public static Levels.ILevelLoader? LevelLoader
    {
        get => State.LevelLoader;
        set => State.LevelLoader = value;
    }

    public static DifficultyProgression DifficultyProgression => State.DifficultyProgression ??= new();

    public static QualityPresetController? QualityPresetController => State.QualityPresetController;

    public static RemoteConfigs RemoteConfigs
    {
        get => State.RemoteConfigs ??= new();
        set => State.RemoteConfigs = value;
    }

    public static MetricsStatistics Metrics => State.Metrics;

    /// <summary>None before a script has begun with them.</summary>
    public static global::Vosk.NotificationController? Notifications => State.Notifications;

    /// <summary>What scripts and quests remember between runs.</summary>
    public static PersistentMemory LMemory => Host.Current.Store<PersistentMemory>();

    public static Season Season => Host.Current.Store<Season>();

    public static TimeRewards TimeRewards => Host.Current.Store<TimeRewards>();

    /// <summary>The star quests of the locations.</summary>
    public static Quests Quests => Host.Current.Store<Quests>();

    /// <summary>Counts for the stars of the level that is played.</summary>
    public static LevelTaskTracker TaskTracker => Host.Current.Store<LevelTaskTracker>();

    /// <summary>Without one the game counts as connected.</summary>
    public static InternetChecker? InternetChecker
    {
        get => State.InternetChecker.OrNull();
        set => State.InternetChecker = value;
    }

    /// <summary>Routines of the model run on this component; without one, time stands still for them.</summary>
    public static Component? Runner
    {
        get => State.Runner.OrNull();
        set => State.Runner = value;
    }

    /// <summary>Whether the game still starts: from the first window until the menu can be used.</summary>
    public static bool MainLoaderIsVisible => State.MainLoaderIsVisible;

    public static bool IsPause => State.IsPause;

    public static bool GetCanPauseGame() => State.CanPauseGame;

    public static void SetCanPauseGame(bool can) => State.CanPauseGame = can;

    public static void ChangeLevelLoader() => LevelLoader = new Levels.SceneLevelLoader();
}
