namespace Korvel.Vosk.Core;

public enum Haptic
{
    Light,
    Medium,
    Heavy,
    Failure,
    Success,
    Warning,
}

public interface IHapticDevice
{
    void Play(Haptic kind);

    void PlayContinuous(float intensity, float sharpness, float duration);

    void Stop(bool onlyContinuous);
}

/// <summary>Makes the player's device vibrate. Does nothing if vibration is switched off or no device supports it.</summary>
public static class Vibration
{
    public sealed class Devices
    {
        public IHapticDevice? Device { get; set; }
    }

    public static bool IsSupported => Host.Current.Store<Devices>().Device != null;

    static IHapticDevice? Device => GameSettings.VibrationIsActive ? Host.Current.Store<Devices>().Device : null;

    public static bool VibrationOn => Device != null;

    public static void VibrateLight() => Device?.Play(Haptic.Light);

    public static void VibrateMedium() => Device?.Play(Haptic.Medium);

    public static void VibrateHeavy() => Device?.Play(Haptic.Heavy);

    public static void VibrateFailure() => Device?.Play(Haptic.Failure);

    public static void VibrateSuccess() => Device?.Play(Haptic.Success);

    public static void VibrateWarning() => Device?.Play(Haptic.Warning);

    public static void VibrateCustom(float intensity, float sharpness, float duration) =>
        Device?.PlayContinuous(intensity, sharpness, duration);

    public static void StopAllHaptics() => Device?.Stop(onlyContinuous: false);

    public static void StopContinuousHaptic() => Device?.Stop(onlyContinuous: true);
}
