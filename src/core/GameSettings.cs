namespace Korvel.Vosk.Core;

/// <summary>The player's settings for sound, vibration and language. They are saved in the preferences.</summary>
public static class GameSettings
{
    public const string VIBRATION_KEY = "vibration_status", SOUND_KEY = "sound_status", LANGUAGE_KEY = "language";

    sealed class State
    {
        public bool Vibration = true, Sound = true;
    }

    static State Current => Host.Current.Store<State>();

    static Preferences Preferences => Storage.Current.Preferences;

    public static bool VibrationIsActive
    {
        get => Current.Vibration;
        set => Current.Vibration = value;
    }

    public static bool SoundIsActive
    {
        get => Current.Sound;
        set => Current.Sound = value;
    }

    /// <summary>Reads the saved settings. If sound or vibration was never saved, both are switched on.</summary>
    public static void Load()
    {
        if (!Preferences.Has(VIBRATION_KEY) || !Preferences.Has(SOUND_KEY))
        {
            Preferences.SetInt(VIBRATION_KEY, 1);
            Preferences.SetInt(SOUND_KEY, 1);
        }
        VibrationIsActive = Preferences.GetInt(VIBRATION_KEY) != 0;
        SoundIsActive = Preferences.GetInt(SOUND_KEY) != 0;
        string language = Preferences.GetString(LANGUAGE_KEY);
        if (Localization.Current.Languages.Contains(language))
            Localization.Current.Language = language;
    }

    public static void SetLanguage(string language)
    {
        Localization.Current.Language = language;
        Preferences.SetString(LANGUAGE_KEY, language);
    }

    public static void VibrationToggle()
    {
        VibrationIsActive = !VibrationIsActive;
        Preferences.SetInt(VIBRATION_KEY, VibrationIsActive ? 1 : 0);
    }

    public static void SoundToggle()
    {
        SoundIsActive = !SoundIsActive;
        Preferences.SetInt(SOUND_KEY, SoundIsActive ? 1 : 0);
        if (SoundIsActive)
            Core.Sound.Unmute();
        else
            Core.Sound.Mute();
    }
}
