namespace Orvano
{
    public static class Orvano
    {
        public const string Version = "1.5.0";

        /// <summary>Value of pushNotificationTime that switches daily notifications off.</summary>
        public const string SkipTag = "skip";

        public static void WriteLogMessage(string message) => Log.Info("[Orvano SDK] " + message);
    }
}

namespace Orvano.Internal
{
    public enum GameGenre { Hypercasual, Idle }

    /// <summary>The settings of Orvano, the game's publisher.</summary>
    public sealed class OrvanoSettings : DataAsset
    {
        public const string SETTING_RESOURCES_PATH = "Orvano/Settings";

        [Authored] public string privacyPolicyLink = "", termsOfServiceLink = "";

        /// <summary>Time of the daily notifications, such as "20:00", or "skip" for none.</summary>
        [Authored] public string pushNotificationTime = "";

        [Authored] public GameGenre gameGenre;

        public static OrvanoSettings? Load() => Resources.Load<OrvanoSettings>(SETTING_RESOURCES_PATH);
    }
}
