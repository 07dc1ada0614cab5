namespace Korvel.Util;

/// <summary>Collects animation events, such as a step. Each stays in the list for a full tick, so reading the list once per tick misses none.</summary>
public sealed class AnimEvents : Component
{
    int _oldAnimEventsAmount;

    /// <summary>The collected events, oldest first; null after Destroy was called.</summary>
    public List<string>? list { get; private set; } = [];

    public void AnimationEventListener(string param) => list?.Add(param);

    public void Tick()
    {
        list?.RemoveRange(0, _oldAnimEventsAmount);
        _oldAnimEventsAmount = list?.Count ?? 0;
    }

    public void Destroy() => (list, _oldAnimEventsAmount) = (null, 0);
}
