namespace Korvel.Vosk.Core;

/// <summary>Progress of a fixed time, as a routine. The engine's own tweens have the shorter name.</summary>
public static class TweenRoutine
{
    /// <summary>Tells the share of the time at each step, and 1 at the end, for certain.</summary>
    public static IEnumerator Run(float time, Action<float> update)
    {
        for (float elapsed = 0; elapsed < time; elapsed += Clock.DeltaTime)
        {
            update(elapsed / time);
            yield return null;
        }
        update(1);
    }
}
