// Attribution tells the publisher which advertisement has brought a player to the game. Nothing is sent before the player has agreed.
using Korvel.Vosk.Outside;
using OrvanoSdk.Consent;

namespace Orvano.Analytics.Attribution.Internal;

/// <summary>Tokens that stand for events in the attribution service. A token is empty if "services.settings" does not contain it.</summary>
public static class AttributionConstants
{
    sealed class Tables
    {
        public readonly IReadOnlyDictionary<string, string>
            Playtime = Read("playtime_10 playtime_150 playtime_20 playtime_250 playtime_40 playtime_400 playtime_5 playtime_80"),
            Other = Read("""
                ad_revenue_05_usd ad_revenue_10_usd ad_revenue_15_usd ad_revenue_1_usd ad_revenue_2_usd ad_revenue_4_usd ad_revenue_6_usd ad_revenue_7_usd
                ecpm_15_usd ecpm_25_usd ecpm_35_usd ecpm_45_usd ecpm_5_usd ecpm_65_usd ecpm_85_usd ecpm_100_usd
                ad_impressions_1 ad_impressions_10 ad_impressions_100 ad_impressions_20 ad_impressions_200 ad_impressions_25 ad_impressions_45
                ad_impressions_5 ad_impressions_500
                """),
            CrossPromo = Read("cross_1"),
            Levels = Read("level_start_10 level_start_20 level_start_30 level_start_40 level_start_50 level_start_60 level_start_70 level_start_80");

        static OrderedDictionary<string, string> Read(string names) =>
            new(names.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries).Select(name => KeyValuePair.Create(name, TokenOf(name))));
    }

    public const AttributionEnvironment Environment = AttributionEnvironment.Production;

    public static string AppToken => TokenOf("app");

    public static string StartAppEventId => TokenOf("open");

    public static string Retention => TokenOf("retention");

    public static IReadOnlyDictionary<string, string> TokensForPlaytime => Host.Current.Store<Tables>().Playtime;

    public static IReadOnlyDictionary<string, string> TokensForOther => Host.Current.Store<Tables>().Other;

    public static IReadOnlyDictionary<string, string> TokensForCrossPromo => Host.Current.Store<Tables>().CrossPromo;

    public static IReadOnlyDictionary<string, string> TokensForLevels => Host.Current.Store<Tables>().Levels;

    public static string TokenOf(string name) => LocalSettings.Services["Attribution." + name];
}

public static class AttributionWrapper
{
    sealed class State
    {
        public IAttribution? Heard;
        public bool IsWaiting;
    }

    public static void Initialize() => StartAttribution();

    /// <summary>Starts the service as soon as the player has agreed to share data.</summary>
    public static void StartAttribution()
    {
        var state = Host.Current.Store<State>();
        if (ConsentService.NeedShowConsent && state.IsWaiting)
            return;
        state.IsWaiting = true;
        ConsentService.WhenGiven(() => Start(state));
    }

    public static void Track(string eventToken, string? logLine = null) => ConsentService.WhenGiven(() =>
    {
        OutsideServices.Current.Attribution?.Track(eventToken);
        if (logLine != null)
            global::Orvano.Orvano.WriteLogMessage(logLine);
    });

    /// <summary>Reports which advertisement has brought the player to the game. Must not log this personal data.</summary>
    public static void AttributionChangedDelegate(AttributionData? attribution)
    {
        global::Orvano.Orvano.WriteLogMessage("First run");
        if (OutsideServices.Current.AppMetrics is not AnalyticsLog and var metrics)
            metrics.Send("adjust_info", new OrderedDictionary<string, object?>
            {
                ["adjust_network"] = attribution?.Network ?? "empty",
                ["adjust_campaign"] = attribution?.Campaign ?? "empty",
                ["adjust_creative"] = attribution?.Creative ?? "empty",
            });
        global::Orvano.Orvano.WriteLogMessage("Attribution changed");
    }

    static void Start(State state)
    {
        if (OutsideServices.Current.Attribution is not { } service)
            return;
        if (!ReferenceEquals(state.Heard, service))
            service.Changed += AttributionChangedDelegate;
        state.Heard = service;
        service.Start(new(AttributionConstants.AppToken, AttributionConstants.Environment, allowSuppressLogLevel: true)
        {
            IsPreinstallTrackingEnabled = true,
        });
    }
}
