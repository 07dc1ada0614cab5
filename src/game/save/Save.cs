namespace Korvel.Vosk;

/// <summary>The sections of the saved game that everybody asks.</summary>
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

    /// <summary>The chosen preset; negative when the player never chose one.</summary>
    public static int QualityKey
    {
        get => Storage.Current.Preferences.GetInt(QUALITY_INDEX_KEY, -1);
        set => Storage.Current.Preferences.SetInt(QUALITY_INDEX_KEY, value);
    }
}
