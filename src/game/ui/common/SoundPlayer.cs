namespace Korvel.Vosk;

/// <summary>Replaces the usual click sound of a button. If no sound is named, the button is silent.</summary>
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
