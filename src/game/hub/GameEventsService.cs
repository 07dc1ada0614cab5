namespace Korvel.Vosk;

/// <summary>Tells whoever counts that something worth counting happened: an enemy fell, a star was earned.</summary>
public static class GameEventsService
{
    sealed class Listeners
    {
        public Action<EnumGoalsType, uint, uint>? All;
    }

    /// <summary>What happened, how often, and to which prototype.</summary>
    public static event Action<EnumGoalsType, uint, uint> OnEventSent
    {
        add => Host.Current.Store<Listeners>().All += value;
        remove => Host.Current.Store<Listeners>().All -= value;
    }

    public static void MakeTaskEvent(EnumGoalsType type, uint amount, uint proto) => Host.Current.Store<Listeners>().All?.Invoke(type, amount, proto);
}
