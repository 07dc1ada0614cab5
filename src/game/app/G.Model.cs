// Objects that the whole game shares, such as the design data.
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

        /// <summary>The first error since the game was last saved successfully.</summary>
        public SaveResult SaveFailure;
        public bool IsSaveFailureReported;
    }

    static Members State => Host.Current.Store<Members>();

    /// <summary>All records of the design data, such as levels and weapons.</summary>
    public static Configs Configs
    {
        get => State.Configs ?? throw new InvalidOperationException("The design data is not loaded yet");
        set
        {
            State.Configs = value;
            Localization.Current.NumberOf = UiText.OfRecord;
        }
    }

    public static VM VM
    {
        get => State.VM ?? throw new InvalidOperationException("The scripts are not loaded yet");
        set => State.VM = value;
    }

    /// <summary>Null until start-up has created the game world.</summary>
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

    /// <summary>Null until InitNotifications has finished.</summary>
    public static global::Vosk.NotificationController? Notifications => State.Notifications;

    /// <summary>Named values that scripts and windows keep in the saved game.</summary>
    public static PersistentMemory LMemory => Host.Current.Store<PersistentMemory>();

    public static Season Season => Host.Current.Store<Season>();

    public static TimeRewards TimeRewards => Host.Current.Store<TimeRewards>();

    /// <summary>The quests for collecting stars, one for each location.</summary>
    public static Quests Quests => Host.Current.Store<Quests>();

    /// <summary>Counts the progress of the tasks that give stars in the current level.</summary>
    public static LevelTaskTracker TaskTracker => Host.Current.Store<LevelTaskTracker>();

    /// <summary>If null, the game counts as online.</summary>
    public static InternetChecker? InternetChecker
    {
        get => State.InternetChecker.OrNull();
        set => State.InternetChecker = value;
    }

    /// <summary>Runs routines for classes that are not components. If null, their routines do not start.</summary>
    public static Component? Runner
    {
        get => State.Runner.OrNull();
        set => State.Runner = value;
    }

    /// <summary>Whether the game is still starting.</summary>
    public static bool MainLoaderIsVisible => State.MainLoaderIsVisible;

    public static bool IsPause => State.IsPause;

    public static bool GetCanPauseGame() => State.CanPauseGame;

    public static void SetCanPauseGame(bool can) => State.CanPauseGame = can;

    public static void ChangeLevelLoader() => LevelLoader = new Levels.SceneLevelLoader();
}
