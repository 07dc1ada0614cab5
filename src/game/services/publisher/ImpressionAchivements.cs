// Reports milestones in advertising to analytics, for example when the player has seen 100 advertisements. Each milestone is reported once.
using System.Globalization;
using Korvel.Vosk.Outside;
using Orvano.Analytics.Attribution.Internal;
using OrvanoSdk.Consent;

namespace Orvano.Internal.Analytics;

public enum ImpressionAchivementType { TotalRevenue, TotalEcpm, TotalImpressions }

/// <param name="NumberOfAchivement">Identifies the achievement in the player's preferences.</param>
public sealed record ImpressionAchivement(ImpressionAchivementType Type, float Value, int NumberOfAchivement)
{
    public bool Achived { get; set; }

    public string ValueString => Value.ToString(CultureInfo.InvariantCulture);

    /// <summary>The value without its decimal point, for the names of events: "05" for 0.5.</summary>
    public string ValueWithoutComma => ValueString.Replace(".", "");
}

public sealed class ImpressionAchivements : Component
{
    const string Dollars = "USD", Preference = "impressionAchivement_", First = "userRewardedImpressions";

    sealed class Woken
    {
        public ImpressionAchivements? First;
    }

    int userRewardedImpressions, userInterImpressions;
    float userRewardedAdRevenue, userRewardedECPM, userInterAdRevenue, userInterECPM;

    public static ImpressionAchivements? instance => Host.Current.Store<Woken>().First.OrNull();

    public List<ImpressionAchivement> Achivements { get; } =
    [
        .. Marks(ImpressionAchivementType.TotalRevenue, (0.5f, 8), (1, 9), (2, 10), (4, 11), (6, 12), (7, 13), (10, 14), (15, 15)),
        .. Marks(ImpressionAchivementType.TotalEcpm, (5, 0), (15, 1), (25, 2), (35, 3), (45, 4), (65, 5), (85, 6), (100, 7)),
        .. Marks(ImpressionAchivementType.TotalImpressions, (1, 16), (5, 17), (10, 18), (20, 24), (25, 19), (45, 20), (100, 21), (200, 22), (500, 23)),
    ];

    static OutsideServices Services => OutsideServices.Current;

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    public int RewardedImpressions() => userRewardedImpressions;

    public int InterImpressions() => userInterImpressions;

    protected override void OnCreated() => Host.Current.Store<Woken>().First ??= this;

    protected override void OnFirstRun()
    {
        if (Preferences.Has(First))
            Load();
        else
        {
            StoreRewarded();
            StoreInterstitial();
            Achivements.ForEach(static mark => Preferences.SetInt(Preference + mark.NumberOfAchivement, 0));
        }
        Preferences.Flush();
        if (Services.Mediation is { } mediation)
            ConsentService.WhenGiven(() => mediation.ImpressionTracked += OnMediationImpressionTrackedEvent);
    }

    /// <summary>Counts an advertisement that was shown, and reports each achievement that is now reached.</summary>
    public void OnMediationImpressionTrackedEvent(Impression? data)
    {
        if (data == null)
            return;
        global::Orvano.Orvano.WriteLogMessage($"ImpressionSuccessEvent: {data.InstanceName}");
        double revenue = data.Revenue ?? 0;
        LogFBAdRevenueEvent(data.Revenue?.ToString(CultureInfo.InvariantCulture) ?? "");
        foreach (string name in (string[])["ad_impression_mediation", "ad_impression"])
            Services.CloudAnalytics.Send(name, Described(data, revenue));
        Services.CloudAnalytics.Send("total_revenue", new OrderedDictionary<string, object?> { ["value"] = revenue, ["currency"] = Dollars });
        Services.AppMetrics.Send("ad_impression_mediation", Described(data, data.Revenue));
        Count(data.InstanceName, (float)revenue);
        Preferences.Flush();

        int impressions = userRewardedImpressions + userInterImpressions;
        float total = userRewardedAdRevenue + userInterAdRevenue, ecpm = total / impressions * 1000;
        Log.Info(string.Create(CultureInfo.InvariantCulture, $"total rev: {total} ecpm: {ecpm} impression: {impressions}"));
        foreach (var mark in Achivements.Where(static mark => !mark.Achived))
        {
            switch (mark.Type)
            {
                case ImpressionAchivementType.TotalRevenue: HandleTotalRevenueAchivement(total, mark); break;
                case ImpressionAchivementType.TotalEcpm: HandleTotalEcpmAchivement(ecpm, mark); break;
                case ImpressionAchivementType.TotalImpressions: HandleTotalImpressionAchivement(impressions, mark); break;
            }
            if (mark.Achived)
                Preferences.SetInt(Preference + mark.NumberOfAchivement, 1);
        }
    }

    public void LogFBAdRevenueEvent(string adRevenue) =>
        Services.SocialAnalytics.Send("Ad Revenue", new OrderedDictionary<string, object?> { ["value"] = 0f, ["AdRevenue"] = adRevenue });

    public void HandleTotalRevenueAchivement(float totalRevenue, ImpressionAchivement achivement)
    {
        if (totalRevenue < achivement.Value)
            return;
        Tell(achivement, totalRevenue, "Ad Revenue", $"> {achivement.ValueString}$", $"ad_revenue_{achivement.ValueWithoutComma}_usd",
            new OrderedDictionary<string, object?> { ["currency"] = Dollars, ["value"] = achivement.ValueString });
        global::Orvano.Orvano.WriteLogMessage($"Achivement unlocked and send: ad_revenue_{achivement.ValueString}$");
    }

    /// <summary>Reports an achievement for revenue per 1,000 advertisements, if it is reached.</summary>
    public void HandleTotalEcpmAchivement(float totalECPM, ImpressionAchivement achivement)
    {
        if (float.IsNaN(totalECPM) || totalECPM < achivement.Value)         // NaN if only banners were shown so far
            return;
        Tell(achivement, totalECPM, "eCPM", $"> {achivement.ValueString}$", $"ecpm_{achivement.ValueString}_usd");
        global::Orvano.Orvano.WriteLogMessage($"Achivement unlocked and send: eCPM > {achivement.ValueString}$");
    }

    public void HandleTotalImpressionAchivement(float totalImpressions, ImpressionAchivement achivement)
    {
        if (totalImpressions < achivement.Value)
            return;
        string name = $"ad_impressions_{achivement.ValueString}";
        Tell(achivement, totalImpressions, "Ad Impressions", $"> {achivement.ValueString}", name);
        Services.StudioAnalytics.Send(name);
        global::Orvano.Orvano.WriteLogMessage($"Achivement unlocked and send: {name}");
    }

    static IEnumerable<ImpressionAchivement> Marks(ImpressionAchivementType type, params (float Value, int Number)[] marks) =>
        marks.Select(mark => new ImpressionAchivement(type, mark.Value, mark.Number));

    static OrderedDictionary<string, object?> Described(Impression data, double? revenue) => new()
    {
        ["ad_platform"] = "mediation", ["ad_source"] = data.AdNetwork, ["ad_unit_name"] = data.AdUnit, ["ad_format"] = data.InstanceName,
        ["currency"] = Dollars, ["value"] = revenue,
    };

    static void Tell(ImpressionAchivement mark, float total, string what, string passed, string name, IReadOnlyDictionary<string, object?>? parameters = null)
    {
        Services.CloudAnalytics.Send(name, parameters);
        Services.AppMetrics.Send("impressionAchivements", new OrderedDictionary<string, object?> { [what] = passed });
        Services.SocialAnalytics.Send("fb_mobile_achievement_unlocked", new OrderedDictionary<string, object?> { ["value"] = total, [what] = passed });
        AttributionWrapper.Track(AttributionConstants.TokensForOther[name]);
        mark.Achived = true;
    }

    /// <summary>Adds the revenue of an advertisement to the total of its kind. Banners do not count.</summary>
    void Count(string instanceName, float revenue)
    {
        if (instanceName == "rewarded video")
        {
            userRewardedAdRevenue += revenue;
            userRewardedImpressions++;
            userRewardedECPM = userRewardedAdRevenue / userRewardedImpressions * 1000;
            Services.CloudAnalytics.Send("ad_reward");
            StoreRewarded();
        }
        else if (instanceName == "fullscreen")
        {
            userInterAdRevenue += revenue;
            userInterImpressions++;
            userInterECPM = userInterAdRevenue / userInterImpressions * 1000;
            StoreInterstitial();
        }
    }

    void Load()
    {
        userRewardedImpressions = Preferences.GetInt(First);
        userRewardedAdRevenue = Preferences.GetFloat("userRewardedAdRevenue");
        userRewardedECPM = Preferences.GetFloat("userRewardedECPM");
        userInterImpressions = Preferences.GetInt("userInterImpressions");
        userInterAdRevenue = Preferences.GetFloat("userInterAdRevenue");
        userInterECPM = Preferences.GetFloat("userInterECPM");
        Achivements.ForEach(static mark => mark.Achived = Preferences.GetInt(Preference + mark.NumberOfAchivement) != 0);
    }

    void StoreRewarded()
    {
        Preferences.SetInt(First, userRewardedImpressions);
        Preferences.SetFloat("userRewardedAdRevenue", userRewardedAdRevenue);
        Preferences.SetFloat("userRewardedECPM", userRewardedECPM);
    }

    void StoreInterstitial()
    {
        Preferences.SetInt("userInterImpressions", userInterImpressions);
        Preferences.SetFloat("userInterAdRevenue", userInterAdRevenue);
        Preferences.SetFloat("userInterECPM", userInterECPM);
    }
}
