namespace Korvel.Vosk;

/// <summary>
/// Every button clicks. One that has this beside it plays another sound; without a name none, because what it does is heard anyway.
/// </summary>
public sealed class SoundPlayer : Component
{
    const string Click = "button_click";

    [Authored] string _soundName = "";

    public static void ListenToButtons() => Controls.Clicked.Add(static control =>
    {
        if (control.GetComponent<SoundPlayer>() is { } player)
            player.Play();
        else
            Sound.PlayOneShot(Click);
    });

    public void Play()
    {
        if (_soundName != "")
            Sound.Play(_soundName);
    }
}
