namespace Korvel.Settings;

/// <summary>What a build says about itself.</summary>
public static class BuildSettings
{
    public const string CLIENT_APP_NAME = "Vosk", APP_IDENTIFIER = "korvel.vosk", APP_VERSION = "0.4.5", DATA_FILE = "game.dat";

    public const int VERSION_REV_NUMBER = 8029;

    /// <summary>The game's page in a store; none where it is not sold in one.</summary>
    public static readonly string STORE_ADDRESS = "";

    /// <summary>Keys and menu of developers do something only when this is set, by VOSK_CHEATS=1 or for the running host.</summary>
    public static bool CHEATS_ENABLE
    {
        get => Host.Current.Store<Switches>().Cheats;
        set => Host.Current.Store<Switches>().Cheats = value;
    }

    /// <summary>One key serves for all placements of advertising.</summary>
    public static Vosk.Advertising.RequiredData MEDIATION_REQUIRE_DATA
    {
        get
        {
            string key = LocalSettings.Services["MediationKey"];
            return new(key, key, key, key);
        }
    }

    /// <summary>For videos about other games.</summary>
    public static string HALYARD_APP_ID => LocalSettings.Services["CrossPromotion.app"];

    public static string HALYARD_CLIENT_SECRET => LocalSettings.Services["CrossPromotion.secret"];

    /// <summary>This build has no rewards for coming back.</summary>
    public static bool OFFLINE_REWARD_ENABLE => false;

    public static bool DAILY_REWARD_ENABLE => false;

    sealed class Switches
    {
        public bool Cheats = Environment.GetEnvironmentVariable("VOSK_CHEATS") == "1";
    }
}
