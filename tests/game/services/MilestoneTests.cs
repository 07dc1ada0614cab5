using System.Globalization;
using Korvel.Engine;
using Korvel.Logs;
using Korvel.Vosk.Core.SDK;
using Korvel.Vosk.Outside;
using Orvano.Analytics.Attribution.Internal;
using Orvano.Internal;
using Orvano.Internal.Analytics;
using Orvano.Internal.Scripts;
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Tests;

/// <summary>Tests what the game reports to analytics and attribution services.</summary>
public sealed class MilestoneTests : IDisposable
{
    sealed class Listener(string name, List<string> heard) : IAnalyticsService, IAttribution
    {
        public event Action<AttributionData?>? Changed;

        public bool HandsDataOn => true;

        public void Report(string @event, IReadOnlyDictionary<string, object?> parameters) => heard.Add($"{name} {@event}" + string.Concat(
            parameters.Select(pair => string.Create(CultureInfo.InvariantCulture, $" {pair.Key}={pair.Value}"))));

        public void Start(AttributionConfig config) => heard.Add($"{name} start {config.AppToken} {config.Environment}");

        public void Track(string eventToken) => heard.Add($"{name} {eventToken}");

        public void Know(AttributionData? data) => Changed?.Invoke(data);
    }

    readonly Storage _storage = new(Directory.CreateTempSubdirectory("publisher").FullName);
    readonly List<string> _heard = [];
    FakeMediation _network = null!;
    Host _host = null!;
    Listener _attribution = null!;

    public MilestoneTests()
    {
        File.WriteAllText(Path.Combine(_storage.Root, LocalSettings.ServicesFile), """
            Attribution.app = vosk
            Attribution.open = opened
            Attribution.retention = again
            Attribution.playtime_5 = five
            Attribution.ad_impressions_1 = seen
            """);
        Restart();
    }

    public void Dispose() => _host.Dispose();

    void Restart()
    {
        _host?.Quit();
        _host?.Dispose();
        _host = new(new() { Storage = new Storage(_storage.Root), Content = new MemoryContent() });
        var services = OutsideServices.Current;
        (services.Mediation, services.Attribution) = (_network = new(), _attribution = new("attribution", _heard));
        (services.CloudAnalytics, services.AppMetrics) = (new Listener("cloud", _heard), new Listener("metrics", _heard));
        (services.SocialAnalytics, services.StudioAnalytics) = (new Listener("social", _heard), new Listener("studio", _heard));
        _heard.Clear();
    }

    T Add<T>() where T : Component, new()
    {
        var made = new SceneObject().AddComponent<T>();
        _host.Step(0.01f);
        Assert.Empty(_host.Errors);
        return made;
    }

    int Count(string start) => _heard.Count(line => line.StartsWith(start, StringComparison.Ordinal));

    [Fact]
    public void Milestones_of_advertising_are_reported_once_for_each_installation()
    {
        ConsentService.Answer(true);
        var marks = Add<ImpressionAchivements>();
        marks.OnMediationImpressionTrackedEvent(new("unit", "network", "banner", 3));
        Assert.Equal((1, 0), (Count("cloud ad_impression_mediation ad_platform=mediation ad_source=network ad_unit_name=unit ad_format=banner currency=USD value=3"),
            Count("attribution")));

        _network.Pay(0.01);
        Assert.Equal(["cloud ecpm_5_usd", "cloud ad_impressions_1"], _heard.FindAll(line => line.StartsWith("cloud ecpm", StringComparison.Ordinal)
            || line.StartsWith("cloud ad_impressions", StringComparison.Ordinal)));
        Assert.Contains("metrics impressionAchivements eCPM=> 5$", _heard);
        Assert.Contains("social fb_mobile_achievement_unlocked value=1 Ad Impressions=> 1", _heard);
        Assert.Contains("attribution seen", _heard);
        Assert.Contains("studio ad_impressions_1", _heard);

        Restart();
        marks = Add<ImpressionAchivements>();
        _network.Pay(0.49);
        Assert.Equal((2, 0, 1), (marks.RewardedImpressions(), Count("cloud ad_impressions_1"), Count("cloud ad_revenue_05_usd currency=USD value=0.5")));
        marks.OnMediationImpressionTrackedEvent(new("unit", "network", "fullscreen", null));       // null: no revenue is known for this advertisement
        Assert.Equal((1, 1), (marks.InterImpressions(), Count("cloud total_revenue value=0 ")));
    }

    [Fact]
    public void Events_reach_the_analytics_service_once_the_player_has_agreed()
    {
        G.Metrics.AddEvent("rated_on_5");
        Assert.Empty(_heard);
        ConsentService.Answer(true);
        G.Metrics.AddEvent("Quality", "Init");
        Assert.Equal(["metrics Progression rated_on_5=", "metrics Quality Init="], _heard);
    }

    sealed class Network : ISocialService
    {
        Action? _complete;

        public List<string> Calls { get; } = [];

        public Action<bool>? Hide { get; private set; }

        public bool HandsDataOn => true;

        public bool IsInitialized { get; private set; }

        public void Init(Action onComplete, Action<bool> onHidden)
        {
            Calls.Add("init");
            (_complete, Hide) = (onComplete, onHidden);
        }

        public void ActivateApp() => Calls.Add("activate");

        public void Answer(bool isGood)
        {
            IsInitialized = isGood;
            _complete!();
        }
    }

    [Fact]
    public void A_social_service_starts_after_the_players_answer_and_freezes_the_game_while_its_page_is_open()
    {
        var network = new Network();
        OutsideServices.Current.Social = network;
        SDK.Init(null);
        Assert.Empty(network.Calls);
        ConsentService.Answer(true);
        network.Answer(false);
        Assert.Equal(["init"], network.Calls);
        network.Answer(true);
        SDK.InitSocialSdk();
        Assert.Equal(["init", "activate", "activate"], network.Calls);
        network.Hide!(false);
        Assert.Equal(0, Clock.Scale);
        network.Hide(true);
        Assert.Equal(1, Clock.Scale);
    }

    [Fact]
    public void A_publisher_can_add_services_that_receive_every_event()
    {
        ConsentService.Answer(true);
        UserAcquisition.SendEvent("playtime_5");            // no attribution service is set yet
        UserAcquisition.sdk = new AttributionServiceSDK();
        SDK.Init([new NullProductSDK(), new StatsServiceSDK(OutsideServices.Current.StudioAnalytics)]);
        UserAcquisition.SendEvent("playtime_5");
        ProductStatistics.AddEvent("first_enter");
        ProductStatistics.ProgressionEvent(EnumProductProgressStatus.FAIL, -5);
        ProductStatistics.AdEvent(EnumProductAdAction.SHOW, EnumProductAdType.VIDEO, "none", "LevelEnd");
        ProductStatistics.ResourcesEvent(EnumProductResourcesFlow.SOURCES, "gold", 2.5f, "offline", "1");
        Assert.Equal(["attribution five", "studio first_enter", "studio progression status=FAIL progression=world_01 - location_-005",
            "studio ad action=SHOW type=VIDEO network=none placement=LevelEnd",
            "studio resources flow=SOURCES currency=gold amount=2.5 item_type=offline item_id=1"], _heard);
    }

    /// <summary>If the player does not allow the game to collect data, it must neither log what he does nor save how long he has played.</summary>
    [Fact]
    public void Players_who_decline_are_not_counted()
    {
        var lines = new List<string>();
        Log.OnInfo = lines.Add;
        Add<ImpressionAchivements>();
        Add<PlaytimeAchivements>();
        ConsentService.Answer(false);
        for (int i = 0; i < 10; i++)
        {
            _network.Pay(3);
            _host.Step(100);
        }
        _host.Pause(true);
        Log.OnInfo = null;
        Assert.Empty(lines);
        Assert.False(new Saveable<int>("playTime", 0).IsSetted);
    }

    [Fact]
    public void Each_full_minute_of_play_is_reported_and_no_second_is_lost()
    {
        ConsentService.Answer(true);
        Add<PlaytimeAchivements>();
        Play(6 * 60);
        Assert.Equal(["metrics profile PlayTime=1", "metrics profile PlayTime=2", "metrics profile PlayTime=3", "metrics profile PlayTime=4",
            "metrics profile PlayTime=5", "metrics profile PlayTime=6", "cloud PlayTime_5", "attribution five"], _heard);
        Play(45);
        Restart();
        Assert.Equal(6 * 60 + 45, new Saveable<int>("playTime", 0).value);

        Add<PlaytimeAchivements>();
        Play(12);
        Assert.Empty(_heard);
        Clock.Scale = 0;
        Play(60);
        Clock.Scale = 1;
        Assert.Empty(_heard);
        _host.Pause(true);
        Play(6);
        Assert.Equal(["metrics profile PlayTime=7"], _heard);
        Play(18 * 60);
        Assert.Equal((1, 0, 1), (Count("cloud PlayTime:25minutes"), Count("cloud PlayTime_5"), Count("cloud PlayTime_20")));

        void Play(float seconds)
        {
            for (float time = 0; time < seconds; time += 1.5f)
                _host.Step(1.5f);
        }
    }

    [Fact]
    public void Attribution_starts_after_the_players_answer_and_reports_a_return_on_the_second_day()
    {
        string Launch() => Storage.Current.Preferences.GetString("LaunchDate");
        AnalyticsManager.Initialize(new());
        AttributionWrapper.StartAttribution();
        Add<OpenEventScript>();
        Assert.Empty(_heard);
        Assert.Equal(DateTime.Now, DateTime.Parse(Launch(), CultureInfo.InvariantCulture), TimeSpan.FromMinutes(1));
        ConsentService.Answer(true);
        Assert.Equal(["attribution start vosk Production", "attribution opened"], _heard);
        AttributionWrapper.StartAttribution();
        var lines = new List<string>();
        Log.OnInfo = lines.Add;
        _attribution.Know(new("somewhere", null, null));
        Log.OnInfo = null;
        Assert.Equal(["attribution start vosk Production", "metrics adjust_info adjust_network=somewhere adjust_campaign=empty adjust_creative=empty"], _heard[2..]);
        Assert.DoesNotContain(lines, line => line.Contains("somewhere", StringComparison.Ordinal));

        foreach (var (hours, times) in new[] { (30, 1), (50, 0), (0, 0) })
        {
            Storage.Current.Preferences.SetString("LaunchDate", hours == 0 ? "31.12.2020" : DateTime.Now.AddHours(-hours).ToString(CultureInfo.InvariantCulture));
            Restart();
            Add<OpenEventScript>();
            Assert.Equal((1, times), (Count("attribution opened"), Count("attribution again")));
        }
        Assert.Equal(DateTime.Now, DateTime.Parse(Launch(), CultureInfo.InvariantCulture), TimeSpan.FromMinutes(1));
    }

    sealed class Store(int error) : IStoreReview
    {
        public int Launches { get; private set; }

        public bool HandsDataOn => false;

        public Task<StoreReviewForm> Request() => Task.FromResult(new StoreReviewForm(error));

        public Task<int> Launch(StoreReviewForm form)
        {
            Launches++;
            return Task.FromResult(0);
        }
    }

    [Theory]
    [InlineData(0, 1)]
    [InlineData(3, 0)]
    public void The_store_shows_its_review_form_unless_requesting_it_fails(int error, int launches)
    {
        var store = new Store(error);
        OutsideServices.Current.StoreReview = store;
        Add<StoreReviewManager>().AskReview();
        for (int i = 0; i < 5; i++)
            _host.Step(0.1f);
        Assert.Equal(launches, store.Launches);
        Assert.Empty(_host.Errors);
    }

    [Fact]
    public void The_table_of_advertising_revenues_is_complete()
    {
        Assert.Equal((576, 519), (ConfRevenues.revenues_HC.Count, ConfRevenues.revenues_IDLE.Count));
        Assert.Equal(("TW", "full", 0.03110363f), Row(ConfRevenues.revenues_HC[0]));
        Assert.Equal(("NE", "rewarded_video", 0.002355f), Row(ConfRevenues.revenues_HC[^1]));
        Assert.Equal(("BT", "full", 0.003333333f), Row(ConfRevenues.revenues_IDLE[^1]));
        Assert.Equal(26, ConfRevenues.revenues_HC.Concat(ConfRevenues.revenues_IDLE).Count(item => item.revenue > 0));

        static (string, string, float) Row(ConfRevenueItem item) => (item.country, item.placement, item.revenue);
    }
}
