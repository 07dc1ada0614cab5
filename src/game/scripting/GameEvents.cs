// Game events tell scripts what happens in windows and in fights. An event has a name and any number of values.
using quill;

namespace ecs;

public struct GameEvent : IRemovable
{
    public string name;
    public ValList args;
    public double time;

    public void OnRemoved() => args?.Release();
}

/// <summary>The request of a script that waits for a certain event.</summary>
public struct GameEventRequest : IRemovable
{
    public string name;

    /// <summary>The values of each event that has arrived, the oldest event first.</summary>
    public List<ValList>? args;

    public void OnRemoved()
    {
        args?.ForEach(list => list.Release());
        args = null;
    }
}

/// <summary>Values that one script stores on an entity for another script.</summary>
public struct GameEventData : IRemovable
{
    [NotForScripts] public ValList? Values;

    public void OnRemoved()
    {
        Values?.Release();
        Values = null;
    }
}

/// <summary>Starts the main script, game_main.quill. If it ends, the game cannot continue.</summary>
public sealed class GameInitSystem : EntitySystem
{
    Entity _main;

    public override void Init()
    {
        _main = World.NewEntity();
        _main.Get<RunScript>().script = G.Configs.Get<ConfGameLogic>("@game_logic/game_main").script.Start();
    }

    public override void Run()
    {
        if (_main.IsAlive || _main.World == null)
            return;
        _main = default;
        StartFailure.Report(new InvalidOperationException("The main script has ended"));
    }
}

public sealed class GameEventsSystem : EntitySystem
{
    readonly List<Entity> _sorted = [];
    Filter _events = null!, _requests = null!;

    public override void Init()
    {
        _events = new FilterQuery().With<GameEvent>().In(World);
        _requests = new FilterQuery().With<GameEventRequest>().Without<DoneTag>().In(World);
    }

    public override void Run()
    {
        if (_events.Count == 0)
            return;
        _sorted.Clear();
        foreach (var entity in _events)
            Insert(entity);
        foreach (var waiting in _requests)
        {
            ref var request = ref waiting.Get<GameEventRequest>();
            foreach (var entity in _sorted)
            {
                ref var posted = ref entity.Get<GameEvent>();
                if (posted.name != request.name)
                    continue;
                var copy = ValList.New(G.VM);
                copy.CopyFrom(posted.args);
                (request.args ??= []).Add(copy);
            }
            if (request.args != null)
                waiting.Add<DoneTag>();
        }
    }

    /// <summary>Inserts an event into the list, which is sorted by time.</summary>
    void Insert(Entity entity)
    {
        double time = entity.Get<GameEvent>().time;
        int index = _sorted.Count;
        while (index > 0 && _sorted[index - 1].Get<GameEvent>().time > time)
            index--;
        _sorted.Insert(index, entity);
    }
}
