namespace Korvel.Settings;

/// <summary>Name, version and switches of this build, and its keys for outside services.</summary>
public static class BuildSettings
{
    public const string CLIENT_APP_NAME = "Vosk", APP_IDENTIFIER = "korvel.vosk", DATA_FILE = "game.dat";

    /// <summary>The version that is set in Directory.Build.props, such as "0.4.5".</summary>
    public static readonly string APP_VERSION = typeof(BuildSettings).Assembly.GetName().Version!.ToString(3);

    public const int VERSION_REV_NUMBER = 8029;

    /// <summary>Address of the store page where players can rate the game. Empty if there is none.</summary>
    public static readonly string STORE_ADDRESS = "";

    /// <summary>Whether the keyboard shortcuts and the menu for developers work. The environment variable VOSK_CHEATS=1 turns them on.</summary>
    public static bool CHEATS_ENABLE
    {
        get => Host.Current.Store<Switches>().Cheats;
        set => Host.Current.Store<Switches>().Cheats = value;
    }

    /// <summary>The advertising service expects a key for each kind of advertising. This game has one key for all of them.</summary>
    public static Vosk.Advertising.RequiredData MEDIATION_REQUIRE_DATA
    {
        get
        {
            string key = LocalSettings.Services["MediationKey"];
            return new(key, key, key, key);
        }
    }

    /// <summary>Identifies this game to the service that advertises other games.</summary>
    public static string HALYARD_APP_ID => LocalSettings.Services["CrossPromotion.app"];

    public static string HALYARD_CLIENT_SECRET => LocalSettings.Services["CrossPromotion.secret"];

    /// <summary>Whether players get a reward for the time they were away.</summary>
    public static bool OFFLINE_REWARD_ENABLE => false;

    public static bool DAILY_REWARD_ENABLE => false;

    sealed class Switches
    {
        public bool Cheats = Environment.GetEnvironmentVariable("VOSK_CHEATS") == "1";
    }
}
