using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>
/// How much of his full health a player loses at most within half a second, and by whom: who has no time to let go and hide
/// finds a fight unfair, however often it is won.
/// </summary>
sealed class Blows
{
    const float Moment = 0.5f;

    readonly Queue<(float Time, float Part, string By)> _recent = [];
    float _time, _health;
    Entity _wait;

    /// <summary>The greatest loss, as a part of his full health.</summary>
    public float Worst { get; private set; }

    /// <summary>Who had a part in it, in the order of their hits.</summary>
    public string By { get; private set; } = "";

    /// <summary>Has to be called after each frame.</summary>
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
            (_wait = GameDriver.Level.NewEntity()).Set(new ecs.DamageWaitRequest { waiter = GameDriver.Unit });
    }

    /// <summary>Who has hurt him in this frame, before <see cref="Look"/>. Of several the last one answers for all.</summary>
    public string NameOfLast()
    {
        if (!_wait.IsAlive || !_wait.Has<ecs.DoneTag>())
            return "?";
        var by = _wait.Get<ecs.DamageWaitRequest>().result_inflictor;
        return !by.IsAlive ? "somebody" : by == GameDriver.Unit ? "fire" : by.Has<ecs.Unit>() ? by.Get<ecs.Unit>().proto!.strid.Split('/')[^1] : "thing";
    }
}
