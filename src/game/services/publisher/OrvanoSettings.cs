namespace Orvano
{
    public static class Orvano
    {
        public const string Version = "1.5.0";

        /// <summary>In place of a time of day: no daily notifications.</summary>
        public const string SkipTag = "skip";

        /// <summary>All that the publisher's part says goes through here, so whoever wants to hear it apart from the game can.</summary>
        public static void WriteLogMessage(string message) => Log.Info("[Orvano SDK] " + message);
    }
}

namespace Orvano.Internal
{
    public enum GameGenre { Hypercasual, Idle }

    /// <summary>What the publisher sets for a build.</summary>
    public sealed class OrvanoSettings : DataAsset
    {
        public const string SETTING_RESOURCES_PATH = "Orvano/Settings";

        /// <summary>Pages of the publisher.</summary>
        [Authored] public string privacyPolicyLink = "", termsOfServiceLink = "";

        /// <summary>A time of day as "20:00", or "skip".</summary>
        [Authored] public string pushNotificationTime = "";

        [Authored] public GameGenre gameGenre;

        public static OrvanoSettings? Load() => Resources.Load<OrvanoSettings>(SETTING_RESOURCES_PATH);
    }
}
