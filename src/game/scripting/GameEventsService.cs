using quill;

namespace Korvel.Vosk;

/// <summary>Sends events to scripts, and reports progress to the tasks of levels and quests.</summary>
public static class GameEventsService
{
    sealed class Listeners
    {
        public Action<EnumGoalsType, uint, uint>? All;
    }

    /// <summary>Raised for each event that counts for a task, such as a collected star. Passes its type, an amount, and the location's id or 0.</summary>
    public static event Action<EnumGoalsType, uint, uint> OnEventSent
    {
        add => Host.Current.Store<Listeners>().All += value;
        remove => Host.Current.Store<Listeners>().All -= value;
    }

    public static void MakeTaskEvent(EnumGoalsType type, uint amount, uint proto) => Host.Current.Store<Listeners>().All?.Invoke(type, amount, proto);

    /// <summary>Sends an event to scripts. The caller must not release the values.</summary>
    public static void MakeEvent(string name, params ReadOnlySpan<Val> args)
    {
        var list = ValList.New(G.VM);
        foreach (var value in args)
            list.Give(value);
        MakeEvent(name, list);
    }

    public static void MakeEvent(string name, int number) => MakeEvent(name, Val.NewInt(G.VM, number));

    public static void MakeEvent(string name, ValList args) =>
        G.ECS!.Get(EnumWorld.GAME).World.NewEntity().Set(new ecs.GameEvent { name = name, args = args, time = Clock.Time });
}
