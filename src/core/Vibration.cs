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

    /// <summary>Gets the arguments of <see cref="Vibration.VibrateCustom"/>.</summary>
    void PlayContinuous(float intensity, float sharpness, float duration, Haptic fallbackOldiOS, Component? host,
        bool alsoRumble, int controllerID, bool threaded, bool fullIntensity);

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

    /// <summary>Vibrates for a duration in seconds. The device ignores arguments that it has no use for.</summary>
    /// <param name="fallbackOldiOS">What to play on devices that cannot vibrate continuously.</param>
    /// <param name="alsoRumble">True to let gamepads vibrate, too.</param>
    /// <param name="controllerID">The gamepad, or -1 for all.</param>
    public static void VibrateCustom(float intensity, float sharpness, float duration, Haptic fallbackOldiOS, Component? host,
        bool alsoRumble, int controllerID, bool threaded, bool fullIntensity) =>
        Device?.PlayContinuous(intensity, sharpness, duration, fallbackOldiOS, host, alsoRumble, controllerID, threaded, fullIntensity);

    public static void StopAllHaptics() => Device?.Stop(onlyContinuous: false);

    public static void StopContinuousHaptic() => Device?.Stop(onlyContinuous: true);
}
