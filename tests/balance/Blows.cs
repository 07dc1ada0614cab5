using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>Finds the half second in which the player loses the most health, and the units that hurt him.</summary>
sealed class Blows
{
    const float Moment = 0.5f;

    readonly Queue<(float Time, float Part, string By)> _recent = [];
    float _time, _health;
    Entity _wait;

    /// <summary>The most health that the player lost within half a second. 1 is full health.</summary>
    public float Worst { get; private set; }

    /// <summary>Who hurt the player in his worst half second, and by how many percent of his full health: "gunner 12, sniper 30".</summary>
    public string By { get; private set; } = "";

    /// <summary>Measures the damage of the last frame. Must be called after each frame.</summary>
    public void Look()
    {
        _time += GameDriver.Frame;
        if (!GameDriver.Unit.IsAlive)
            return;
        var health = GameDriver.Unit.Get<ecs.Health>();
        if (health.Current < _health)
            _recent.Enqueue((_time, (_health - health.Current) / health.Max, NameOfLast()));
        _health = health.Current;
        while (_recent.TryPeek(out var first) && first.Time < _time - Moment)
            _recent.Dequeue();
        if (_recent.Sum(static hit => hit.Part) is var lost && lost > Worst)
            (Worst, By) = (lost, string.Join(", ", _recent.Select(static hit => $"{hit.By} {hit.Part * 100:0}")));
        if (!_wait.IsAlive || _wait.Has<ecs.DoneTag>())
        {
            _wait = GameDriver.Level.NewEntity();
            _wait.Set(new ecs.DamageWaitRequest { waiter = GameDriver.Unit });
        }
    }

    /// <summary>Returns the name of the unit that hurt the player last. Must be called before <see cref="Look"/>, which resets it.</summary>
    public string NameOfLast()
    {
        if (!_wait.IsAlive || !_wait.Has<ecs.DoneTag>())
            return "?";
        var attacker = _wait.Get<ecs.DamageWaitRequest>().result_inflictor;
        if (!attacker.IsAlive)
            return "a fallen unit";
        if (attacker == GameDriver.Unit)
            return "fire";      // a fire that the player has started
        return attacker.TryGet(out ecs.Unit unit) ? unit.proto!.strid.Split('/')[^1] : "object";
    }
}
