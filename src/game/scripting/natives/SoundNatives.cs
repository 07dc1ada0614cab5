namespace Korvel.Vosk.Bindings;

[Natives]
public static class SoundNatives
{
    public static void Sound_Play(string clip) => Sound.Play(clip);

    public static void Sound_PlayOneShot(string clip) => Sound.PlayOneShot(clip);

    public static void Sound_Stop(string clip) => Sound.Stop(clip);

    public static bool Sound_IsPlaying(string clip) => Sound.IsPlaying(clip);

    public static void Sound_StopAll() => Sound.StopAll();

    public static void Sound_PlayRandomBySuffix(string clip, int count) => Sound.PlayRandomBySuffix(clip, count);

    public static void Vibration_Light() => Vibration.VibrateLight();

    public static void Vibration_Medium() => Vibration.VibrateMedium();

    public static void Vibration_Heavy() => Vibration.VibrateHeavy();
}
