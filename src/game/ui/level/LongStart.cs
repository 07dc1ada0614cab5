namespace Korvel.Vosk;

/// <summary>
/// Puts a picture behind the first loading screen when that stays for long. Most starts are over before it would be there, and
/// would only wait for it.
/// </summary>
public sealed class LongStart : Component
{
    const float LongSeconds = 4;

    [Authored] SceneObject _picture = null!, _dark = null!;

    float _seconds;

    protected override void OnUpdate()
    {
        _seconds += Clock.UnscaledDeltaTime;
        if (_picture.ActiveSelf || _seconds < LongSeconds && !Host.Current.Store<PlaceList>().IsFirstStart)
            return;
        _picture.SetActive(true);
        _dark.SetActive(false);
    }
}
