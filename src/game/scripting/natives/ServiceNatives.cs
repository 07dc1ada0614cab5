using Orvano.Analytics.Attribution.Internal;

namespace Korvel.Vosk.Bindings;

[Natives]
public static class ServiceNatives
{
    public static bool GetRemoteBoolValue(string parameter) => Remote(parameter).BooleanValue;

    public static long GetRemoteIntValue(string parameter) => Remote(parameter).LongValue;

    public static double GetRemoteFloatValue(string parameter) => Remote(parameter).DoubleValue;

    public static string GetRemoteStringValue(string parameter) => Remote(parameter).StringValue;

    public static bool RemoteConfigs_IsRemoteReady() => G.RemoteConfigs.IsRemoteReady;

    /// <summary>Reports that the player begins level 10, 20 and so on, up to 80.</summary>
    public static void TrackAttributionLevelStart()
    {
        if (AttributionConstants.TokensForLevels.TryGetValue($"level_start_{Save.Progress.GetCompletedLevels() + 1}", out string? token))
            AttributionWrapper.Track(token);
    }

    public static void ProgressionEvent(string @event) => Core.SDK.ProductStatistics.AddEvent(@event);

    public static void MetricsEvent(string group, string name, string value) => G.Metrics.AddEvent(group, name, value);

    public static OperationRequireLevel GetOperationRequireLevel() => OperationRequireLevel.Get();

    public static bool HasAds() => true;

    public static bool IsCheatsEnabled() => Settings.BuildSettings.CHEATS_ENABLE;

    public static void TrySetQualityPresetFromRemote() => G.QualityPresetController?.TrySetPresetFromRemote();

    public static void InitNotifications() => G.InitNotifications();

    static Remote.IConfigValue Remote(string parameter) =>
        G.RemoteConfigs.GetValue(parameter) ?? throw new KeyNotFoundException($"There is no remote value \"{parameter}\"");
}
