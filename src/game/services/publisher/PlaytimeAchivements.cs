using System.Globalization;
using Korvel.Vosk.Outside;
using Orvano.Analytics.Attribution.Internal;
using OrvanoSdk.Consent;

namespace Orvano.Internal.Analytics;

/// <summary>An achievement for playing time, in minutes. It is reported only once.</summary>
public sealed record PlaytimeAchivement(float Value, int NumberOfAchivement)
{
    public bool Achived { get; set; }

    public string ValueString => Value.ToString(CultureInfo.InvariantCulture);

    /// <summary>The value without its decimal point: "05" for 0.5.</summary>
    public string ValueWithoutComma => ValueString.Replace(".", "");
}

public static class DateTimeExtensions
{
    /// <summary>Returns the seconds since the beginning of the year 1.</summary>
    public static double TotalSeconds(this DateTime date) => TimeSpan.FromTicks(date.Ticks).TotalSeconds;
}

/// <summary>Adds up the playing time of all sessions, and reports it every minute.</summary>
public sealed class PlaytimeAchivements : Component
{
    sealed class Woken
    {
        public PlaytimeAchivements? First;
    }

    const string Preference = "playTimeAchivements_";
    const int Minute = 60, Cumulative = 25, LastCumulative = 100;

    readonly Saveable<double> startTime = new("startTime", 0);
    readonly Saveable<int> playTime = new("playTime", 0);
    float _gathered;
    int _toFullMinute = Minute;

    public static PlaytimeAchivements? instance => Host.Current.Store<Woken>().First.OrNull();

    public List<PlaytimeAchivement> Achivements { get; } =
        [new(5, 5), new(10, 6), new(20, 7), new(40, 0), new(80, 1), new(150, 2), new(250, 3), new(400, 4)];

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    protected override void OnCreated()
    {
        Host.Current.Store<Woken>().First ??= this;
        if (!startTime.IsSetted)
            startTime.value = DateTime.UtcNow.TotalSeconds();
        bool isKnown = Preferences.Has(Preference + 0);
        foreach (var mark in Achivements)
            if (isKnown)
                mark.Achived = Preferences.GetInt(Preference + mark.NumberOfAchivement) == 1;
            else
                Preferences.SetInt(Preference + mark.NumberOfAchivement, 0);
        Preferences.Flush();
        Persist(Object);
        Enabled = false;
        ConsentService.WhenGiven(() => Enabled = true);
        _toFullMinute = Minute - playTime % Minute;
    }

    protected override void OnUpdate()
    {
        _gathered += Clock.DeltaTime;
        if (_gathered >= _toFullMinute)
            Store();
    }

    protected override void OnApplicationPaused(bool paused) => Store();

    protected override void OnApplicationFocus(bool focused) => Store();

    protected override void OnApplicationQuit() => Store();

    /// <summary>Updates the saved playing time, and reports each minute that is now complete.</summary>
    void Store()
    {
        int seconds = (int)_gathered, before = playTime;
        if (seconds == 0)
            return;
        _gathered -= seconds;
        playTime.value = before + seconds;
        _toFullMinute = Minute - (before + seconds) % Minute;
        for (int minutes = before / Minute + 1; minutes <= (before + seconds) / Minute; minutes++)
            Report(minutes);
    }

    void Report(int minutes)
    {
        global::Orvano.Orvano.WriteLogMessage($"PlayTime: {minutes} min.");
        var services = OutsideServices.Current;
        if (minutes % Cumulative == 0 && minutes <= LastCumulative)
            services.CloudAnalytics.Send($"PlayTime:{minutes}minutes");
        var profile = new OrderedDictionary<string, object?> { ["PlayTime"] = minutes };
        if (ImpressionAchivements.instance is { } impressions)
        {
            if (impressions.RewardedImpressions() > 0)
                profile["Rewarded Density"] = minutes / impressions.RewardedImpressions();
            if (impressions.InterImpressions() > 0)
                profile["Inter Density"] = minutes / impressions.InterImpressions();
        }
        services.AppMetrics.Send("profile", profile);
        CheckPlayTimeAchievements(minutes);
    }

    public void CheckPlayTimeAchievements(int playTimeMinutes)
    {
        foreach (var mark in Achivements.Where(static mark => !mark.Achived))
        {
            HandlePlaytimeAchivement(mark, playTimeMinutes);
            if (mark.Achived)
                Preferences.SetInt(Preference + mark.NumberOfAchivement, 1);
        }
        Preferences.FlushBeside();      // does not wait for the disk, because that would interrupt a fight
    }

    public void HandlePlaytimeAchivement(PlaytimeAchivement achivement, int playTimeMinutes)
    {
        if (achivement.Value >= playTimeMinutes || achivement.Achived)
            return;
        OutsideServices.Current.CloudAnalytics.Send($"PlayTime_{achivement.ValueString}");
        Log.Info($"Achivement unlocked and send: PlayTime_{achivement.ValueString}");
        AttributionWrapper.Track(AttributionConstants.TokensForPlaytime[$"playtime_{achivement.ValueString}"]);
        achivement.Achived = true;
    }
}
