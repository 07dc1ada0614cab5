namespace Korvel.Vosk.Core;

public static class TweenRoutine
{
    /// <summary>Calls the action in every frame with the progress from 0 to 1. The last call always gets exactly 1.</summary>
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
