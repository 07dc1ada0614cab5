// What happens in windows and in the world reaches waiting scripts as events with a name and some values.
using quill;

namespace ecs;

public struct GameEvent : IRemovable
{
    public string name;
    public ValList args;
    public double time;

    public void OnRemoved() => args?.Release();
}

/// <summary>A script waits for events of this name.</summary>
public struct GameEventRequest : IRemovable
{
    public string name;

    /// <summary>The values of each event that came, in their order.</summary>
    public List<ValList>? args;

    public void OnRemoved()
    {
        args?.ForEach(list => list.Release());
        args = null;
    }
}

/// <summary>The values of an event, as a script left them here for another.</summary>
public struct GameEventData : IRemovable
{
    [NotForScripts] public ValList? Values;

    public void OnRemoved()
    {
        Values?.Release();
        Values = null;
    }
}

/// <summary>Starts the script that leads through the game. It never ends by itself, and without it nothing goes on.</summary>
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
        StartFailure.Report(new InvalidOperationException("The script that leads through the game has ended"));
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

    /// <summary>Puts an event in its place by time; events of one time stay in the order in which they were posted.</summary>
    void Insert(Entity entity)
    {
        double time = entity.Get<GameEvent>().time;
        int index = _sorted.Count;
        while (index > 0 && _sorted[index - 1].Get<GameEvent>().time > time)
            index--;
        _sorted.Insert(index, entity);
    }
}
