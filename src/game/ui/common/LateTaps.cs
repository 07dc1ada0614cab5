namespace Korvel.Vosk;

/// <summary>
/// Takes no taps in its first half second: whoever reaches for what lay there before must not press what has come over it.
/// A finger that is down by then has to be lifted first.
/// </summary>
public sealed class LateTaps : Component
{
    const float Seconds = 0.5f;

    float _since;

    CanvasGroup Group => Object.GetOrCreate<CanvasGroup>();

    protected override void OnEnabled() => (_since, Group.Interactable) = (Clock.UnscaledTime, false);

    protected override void OnUpdate()
    {
        if (!Group.Interactable && Clock.UnscaledTime - _since >= Seconds && !Pointer.Current.IsDown)
            Group.Interactable = true;
    }
}
