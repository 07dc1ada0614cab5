namespace Korvel.Util;

/// <summary>Collects the events of an animation, such as a footstep. Each event stays in the list for a whole tick.</summary>
public sealed class AnimEvents : Component
{
    int _oldAnimEventsAmount;

    /// <summary>The collected events, oldest first; null after Destroy was called.</summary>
    public List<string>? list { get; private set; } = [];

    public void AnimationEventListener(string param) => list?.Add(param);

    /// <summary>Removes the events that were already in the list at the last tick.</summary>
    public void Tick()
    {
        list?.RemoveRange(0, _oldAnimEventsAmount);
        _oldAnimEventsAmount = list?.Count ?? 0;
    }

    public void Destroy() => (list, _oldAnimEventsAmount) = (null, 0);
}
