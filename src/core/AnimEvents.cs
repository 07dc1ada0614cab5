namespace Korvel.Util;

/// <summary>
/// Moments that the animation of its object tells of, such as a step. Each stays for one whole interval between two ticks, so
/// that whoever looks once in an interval misses none.
/// </summary>
public sealed class AnimEvents : Component
{
    int _oldAnimEventsAmount;

    /// <summary>The oldest first; null once they are no longer listened to.</summary>
    public List<string>? list { get; private set; } = [];

    public void AnimationEventListener(string param) => list?.Add(param);

    public void Tick()
    {
        list?.RemoveRange(0, _oldAnimEventsAmount);
        _oldAnimEventsAmount = list?.Count ?? 0;
    }

    public void Destroy() => (list, _oldAnimEventsAmount) = (null, 0);
}
