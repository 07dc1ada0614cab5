namespace Korvel.Vosk;

/// <summary>Access to the sections of the saved game.</summary>
public static class Save
{
    const string QUALITY_INDEX_KEY = "QUALITY_INDEX_KEY";

    public static PlayerProgress Progress => Host.Current.Store<PlayerProgress>();

    public static GlobalTime GlobalTime => Host.Current.Store<GlobalTime>();

    public static Migration Migration => Host.Current.Store<Migration>();

    public static Tutorial Tutorial => Host.Current.Store<Tutorial>();

    public static BattlePassSave BattlePass => Host.Current.Store<BattlePassSave>();

    public static Upgrades Upgrades => Host.Current.Store<Upgrades>();

    public static ChestsSave Chests => Host.Current.Store<ChestsSave>();

    public static TechSave Tech => Host.Current.Store<TechSave>();

    /// <summary>The quality preset that the player has chosen; negative if he never chose one.</summary>
    public static int QualityKey
    {
        get => Storage.Current.Preferences.GetInt(QUALITY_INDEX_KEY, -1);
        set => Storage.Current.Preferences.SetInt(QUALITY_INDEX_KEY, value);
    }
}
