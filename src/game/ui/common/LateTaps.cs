namespace Korvel.Vosk;

/// <summary>Makes a button ignore taps for half a second after it appears. Such taps are probably accidental.</summary>
public sealed class LateTaps : Component
{
    const float Seconds = 0.5f;

    [Authored] float _faint;

    double _since;

    CanvasGroup Group => Object.GetOrCreate<CanvasGroup>();

    protected override void OnEnabled()
    {
        _since = Clock.UnscaledTime;
        Group.Interactable = false;
        Group.Alpha = _faint;
    }

    protected override void OnUpdate()
    {
        if (!Group.Interactable && Clock.UnscaledTime - _since >= Seconds && !Pointer.Current.IsDown)
            (Group.Interactable, Group.Alpha) = (true, 1);
    }
}
