namespace Korvel.Vosk;

/// <summary>
/// Comes half a second late: whoever reaches for what lay there before must not press what has come over it. A finger that is down by
/// then has to be lifted first. Until it takes taps it is not seen, or only faintly, so that nobody taps in vain.
/// </summary>
public sealed class LateTaps : Component
{
    const float Seconds = 0.5f;

    [Authored] float _faint;

    double _since;

    CanvasGroup Group => Object.GetOrCreate<CanvasGroup>();

    protected override void OnEnabled() => (_since, Group.Interactable, Group.Alpha) = (Clock.UnscaledTime, false, _faint);

    protected override void OnUpdate()
    {
        if (!Group.Interactable && Clock.UnscaledTime - _since >= Seconds && !Pointer.Current.IsDown)
            (Group.Interactable, Group.Alpha) = (true, 1);
    }
}
