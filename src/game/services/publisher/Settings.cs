using System.Globalization;

namespace Orvano.Internal.Scripts;

/// <summary>Stores the date of the first launch, and two switches that the game does not use.</summary>
public static class Settings
{
    public const string VIBRO_KEY = "vibro", SOUND_KEY = "sound", START_GAME_STAMP = "start_game_stamp";

    const string DateForm = "yyyy-MM-dd";

    sealed class State
    {
        public bool Vibration = true, Sound = true, IsFirstRun;
    }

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

    public static bool IsFirstRun => Current.IsFirstRun;

    static State Current => Host.Current.Store<State>();

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    public static void Load() => LoadPlayerSettings();

    public static void LoadPlayerSettings()
    {
        if (!Preferences.Has(VIBRO_KEY) || !Preferences.Has(SOUND_KEY))
        {
            Preferences.SetInt(VIBRO_KEY, 1);
            Preferences.SetInt(SOUND_KEY, 1);
            Preferences.SetString(START_GAME_STAMP, DateTime.Now.ToString(DateForm, CultureInfo.InvariantCulture));
            Current.IsFirstRun = true;
        }
        VibrationIsActive = Preferences.GetInt(VIBRO_KEY) != 0;
        SoundIsActive = Preferences.GetInt(SOUND_KEY) != 0;
    }

    /// <summary>Returns the date of the first launch, or DateTime.MinValue if it is not known.</summary>
    public static DateTime GetStartGameDate() =>
        DateTime.TryParseExact(Preferences.GetString(START_GAME_STAMP), DateForm, CultureInfo.InvariantCulture, DateTimeStyles.None, out var date)
            ? date : DateTime.MinValue;
}
