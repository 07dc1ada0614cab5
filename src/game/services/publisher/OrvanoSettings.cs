namespace Orvano
{
    public static class Orvano
    {
        public const string Version = "1.5.0";

        /// <summary>In place of a time of day: no daily notifications.</summary>
        public const string SkipTag = "skip";
    }
}

namespace Orvano.Internal
{
    public enum GameGenre { Hypercasual, Idle }

    /// <summary>What the publisher sets for a build. Keys are not among it: they stand in the local settings of services.</summary>
    public sealed class OrvanoSettings : DataAsset
    {
        public const string SETTING_RESOURCES_PATH = "Orvano/Settings";

        /// <summary>A time of day as "20:00", or "skip".</summary>
        [Authored] public string pushNotificationTime = "";

        [Authored] public GameGenre gameGenre;

        public static OrvanoSettings? Load() => Resources.Load<OrvanoSettings>(SETTING_RESOURCES_PATH);
    }
}
