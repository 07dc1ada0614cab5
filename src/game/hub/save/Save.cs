namespace Korvel.Vosk;

/// <summary>The sections of the saved game that everybody asks.</summary>
public static partial class Save
{
    public static PlayerProgress Progress => Host.Current.Store<PlayerProgress>();

    public static ChestsSave Chests => Host.Current.Store<ChestsSave>();
}
