// What the model of the player's game needs of the hub.
using Korvel.Config;

namespace Korvel.Vosk;

public sealed partial class G
{
    sealed class Model
    {
        public Configs? Configs;
        public Character? Character;
        public Component? Runner;
    }

    static Model Of => Host.Current.Store<Model>();

    /// <summary>The design data. There are none before the hub has loaded them.</summary>
    public static Configs Configs
    {
        get => Of.Configs ?? throw new InvalidOperationException("The design data are not loaded yet");
        set => Of.Configs = value;
    }

    public static Character Character
    {
        get => Of.Character ?? throw new InvalidOperationException("There is no character yet");
        set => Of.Character = value;
    }

    /// <summary>What scripts and quests remember between runs.</summary>
    public static PersistentMemory LMemory => Host.Current.Store<PersistentMemory>();

    /// <summary>The star quests of the locations.</summary>
    public static Quests Quests => Host.Current.Store<Quests>();

    /// <summary>Counts for the stars of the level that is played.</summary>
    public static LevelTaskTracker TaskTracker => Host.Current.Store<LevelTaskTracker>();

    /// <summary>Routines of the model run on this component; without one, time stands still for them.</summary>
    public static Component? Runner
    {
        get => Of.Runner.OrNull();
        set => Of.Runner = value;
    }
}
