using System.Globalization;
using InterstitialRemotes;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Advertising;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;
using Korvel.Vosk.Remote;
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Tests;

public sealed class AdsTests : IDisposable
{
    readonly WindowStage _stage = new();
    readonly FakeMediation _network = new();
    readonly List<string> _heard = [];

    public void Dispose() => _stage.Dispose();

    void Begin(int completedLevels = 3)
    {
        ConsentService.Answer(true);
        WindowStage.BeginCampaign();
        for (int i = 0; i < completedLevels; i++)
            Save.Progress.SetCompleted(WorldNavigator.Locations[0].id, WorldNavigator.Levels[i].id, true);
        OutsideServices.Current.Mediation = _network;
        Ads.Init(() => _heard.Add("ready"));
    }

    void Ask(string name) => Ads.ShowReward(name, () => _heard.Add($"{name} received"), failure => _heard.Add($"{name} failed: {failure.Message}"),
        () => _heard.Add($"{name} hidden"));

    static int Count(string key) => Storage.Current.Preferences.GetInt(key);

    [Fact]
    public void Each_request_for_a_video_gets_only_its_own_result()
    {
        Begin();
        Assert.Equal(["consent True", "start", "data options: 0", "ad tracking"], _network.Calls);
        Assert.Equal((1, 1, 1), (_network.Reward.Loads, _network.Between.Loads, _network.Lower.Loads));
        Ask("early");                                   // no video is loaded yet
        _network.Reward.Bring();
        Ask("first");
        _network.Between.FailToLoad();
        _network.Reward.FailToLoad();
        Ask("second");                                  // the first video is still playing, and the next one could not be loaded
        _network.Reward.End(isWatched: true);
        _network.Reward.End(isWatched: true);           // no request is waiting for this result
        Assert.Equal(["ready", "early failed: No video is ready", "second failed: No video is ready", "first received", "first hidden"], _heard);

        _heard.Clear();
        _network.Reward.Bring();
        Ask("left early");
        _network.Reward.End(isWatched: false);
        _network.Reward.Bring();
        Ask("broken");
        _network.Reward.FailToShow();
        Assert.Equal(["left early hidden", "broken failed: no reward after all"], _heard);
    }

    [Fact]
    public void An_announced_advertisement_hides_the_other_windows_and_pays_coins_at_its_end()
    {
        Begin();
        UI.Show<LevelPauseWindow>();
        var announced = UI.GetOrCreate<InterWindow>();
        announced.Show("LevelEnd");
        announced.Show("other");
        _stage.Run(0.5f);
        Assert.Equal(0, Opacity());
        _stage.Run(2);
        Assert.False(announced.IsVisible());
        Assert.Equal(1, Opacity());

        uint money = G.Configs.Get<ProtoStock>("@stocks/money").id;
        long before = G.Character.Inventory.GetTotalAmount(money);
        _network.Between.Bring();
        Ads.ShowInterstitialWindow("LevelEnd");
        _network.Between.End(isWatched: true);
        Assert.Equal(before + 20, G.Character.Inventory.GetTotalAmount(money));

        static float Opacity() => UI.GetWindow<LevelPauseWindow>()!.Object.GetOrCreate<CanvasGroup>().Alpha;
    }

    [Fact]
    public void Advertisements_that_could_not_be_loaded_are_requested_again_after_a_minute()
    {
        Begin();
        _network.Lower.Fail();
        _network.Reward.FailToLoad();
        _network.Reward.FailToLoad();
        _network.Between.FailToLoad();
        _stage.Run(59.5f);
        Assert.Equal((1, 1, 1), (_network.Lower.Loads, _network.Reward.Loads, _network.Between.Loads));
        _stage.Run(1);
        Assert.Equal((2, 3, 2), (_network.Lower.Loads, _network.Reward.Loads, _network.Between.Loads));
        int seen = 0;
        Ads.OnBannerLoaded += _ => seen++;
        _network.Lower.Bring();
        Assert.Equal(1, seen);
    }

    [Fact]
    public void The_advertising_service_is_asked_for_videos_at_most_five_times_a_second()
    {
        Begin();
        Assert.False(Ads.HasReward());
        _network.Reward.Bring();
        Assert.False(Ads.HasReward());
        _stage.Run(0.24f);
        Assert.True(Ads.HasReward());
    }

    [Fact]
    public void Full_screen_advertisements_are_counted_by_day_and_keep_a_minimum_interval()
    {
        Begin();
        var asked = new List<string>();
        Ads.OnInterstitialShowRequested += asked.Add;
        Ads.ShowInterstitialWindow("one");              // counts as shown, although no advertisement is loaded
        _network.Between.Bring();
        Ads.ShowInterstitialWindow("two");
        Assert.Equal((2, 2, 1), (Ads.TodayIntersCount, Count("INTERSTITIAL_showed_count"), _network.Between.Shows));
        _network.Between.End(isWatched: false);
        Ads.ShowInterstitialWindow("too soon");
        Assert.Equal(["one", "two"], asked);
        Assert.Equal(NetTime.Instance.Time.Date.ToString("MM/dd/yyyy 00:00:00", CultureInfo.InvariantCulture),
            Storage.Current.Preferences.GetString("LastIntersDate"));

        Storage.Current.Preferences.SetString("LastIntersDate", "03/07/2026 00:00:00");
        Ads.ShowInterstitialWindow("still too soon");
        Assert.Equal((0, 2), (Ads.TodayIntersCount, Count("INTERSTITIAL_showed_count")));
    }

    [Fact]
    public void Advertisements_of_an_earlier_day_do_not_count_for_today()
    {
        Begin();
        Storage.Current.Preferences.SetString("LastIntersDate", "03/07/2026 00:00:00");
        Ads.TodayIntersCount = 50;
        Ads.ShowInterstitialWindow("new day");
        Assert.Equal(1, Ads.TodayIntersCount);
        Ads.TodayIntersCount = 50;
        Ads.ShowInterstitialWindow("all used");
        Assert.Equal(50, Ads.TodayIntersCount);
    }

    [Theory]
    [InlineData(true, 2, 1000, 0, false)]
    [InlineData(true, 3, 1000, 0, true)]
    [InlineData(true, 50, 1000, 0, false)]
    [InlineData(true, 3, 180, 0, false)]
    [InlineData(true, 3, 180.5, 0, true)]
    [InlineData(true, 3, 1000, 50, false)]
    [InlineData(false, 1, 0.1, 1000, true)]
    public void Full_screen_advertisements_depend_on_won_levels_time_and_the_daily_count(bool builtIn, int levels, double seconds, int today, bool wanted)
    {
        var rule = builtIn ? InterstitialSettings.Get() : new() { max_level = -1, daily_cap = -1 };
        Assert.Equal(wanted, rule.CanShow(levels, seconds, today));
    }

    [Theory]
    [InlineData("{\"StartLevel\":1}", false, true)]
    [InlineData("{\"StartLevel\":\"yes\"}", true, false)]
    [InlineData("no rule", true, false)]
    public void Remote_settings_choose_where_advertisements_appear_and_invalid_settings_are_ignored(string text, bool levelEnd, bool startLevel)
    {
        File.WriteAllText(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), $"InterstitialPlacements = {text}");
        G.RemoteConfigs = new();
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { _stage.Run(0.02f); return loading.IsCompleted; }, 10_000));
        var placements = InterstitialPlacements.Get();
        Assert.Equal((levelEnd, startLevel), (placements.LevelEnd, placements.StartLevel));
    }

    [Fact]
    public void Leaving_levels_shows_a_single_advertisement_when_the_menu_is_back()
    {
        File.WriteAllText(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), "InterstitialPlacements = {\"LevelExit\":true}");
        G.RemoteConfigs = new();
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { _stage.Run(0.02f); return loading.IsCompleted; }, 10_000));
        Begin();
        G.Runner = new SceneObject("Runner").AddComponent<TimeService>();
        Ads.ShowLevelExitInter();
        Ads.ShowLevelExitInter();
        _stage.Run(1);
        Assert.Equal(0, Ads.TodayIntersCount);
        UI.Show<MainWindow>();
        _stage.Run(0.5f);
        Assert.Equal(1, Ads.TodayIntersCount);
    }

    [Theory]
    [InlineData(false, true)]
    [InlineData(true, false)]
    public void After_a_refusal_only_services_that_pass_on_no_data_start_in_this_run_and_the_next(bool handsDataOn, bool starts)
    {
        var folder = Storage.Current;
        var network = new FakeMediation(handsDataOn);
        OutsideServices.Current.Mediation = network;
        Ads.Init();
        var window = UI.Show<GDPRWindow>();
        _stage.Run(0.5f);
        Assert.Empty(network.Calls);
        Assert.True(_stage.Tap(window, "Card/Decline"));
        Assert.Equal("0", new Storage(folder.Root).Preferences.GetString("IS_Consent_answer"));
        _stage.Run(1);
        Assert.Equal(starts ? ["consent False", "start"] : [], network.Calls);

        using var next = new Host(new() { Storage = new Storage(folder.Root) });
        var second = new FakeMediation(handsDataOn);
        OutsideServices.Current.Mediation = second;
        Ads.Init();
        Ads.SetApplicationPaused(true);
        Assert.Equal(starts ? ["consent False", "start", "paused True"] : [], second.Calls);
        Assert.Equal(starts, Ads.CanShow());
    }

    sealed class Clips : IClipPlayer
    {
        public TaskCompletionSource<bool> Playing { get; private set; } = new();

        public List<bool> ForReward { get; } = [];

        public Task<bool> Prepare() => Task.FromResult(true);

        public Task<bool> Play(bool isForReward)
        {
            ForReward.Add(isForReward);
            return (Playing = new()).Task;
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_games_own_videos_interrupt_only_developers(bool isForDevelopers)
    {
        Begin();
        var clips = new Clips();
        var local = new LocalMediation(clips, isForDevelopers);
        OutsideServices.Current.Mediation = local;
        var impressions = new List<Impression>();
        local.ImpressionTracked += impressions.Add;
        Ads.OnInterstitialShow += () => _heard.Add("between");
        Ads.OnBannerLoaded += _ => Ads.ShowBanner("Start");
        Ads.OnBannerShowRequested += placement => _heard.Add($"banner {placement}");
        Ads.Init(() => _heard.Add("own ready"));
        _stage.Run(0.3f);
        Ads.ShowInterstitialWindow("LevelEnd");
        clips.Playing.SetResult(true);
        _stage.Run(0.1f);
        Ask("video");
        clips.Playing.SetException(new IOException("no place"));
        _stage.Run(0.1f);
        Assert.Equal(isForDevelopers ? ["ready", "own ready", "banner Start", "between", "video failed: no place"] : ["ready", "own ready", "video failed: no place"], _heard);
        Assert.Equal(isForDevelopers ? [new("clip", "", "fullscreen", 0)] : [], impressions);
        Assert.Equal(isForDevelopers ? [false, true] : [true], clips.ForReward);
    }

    [Fact]
    public void Log_texts_about_advertising_contain_no_keys()
    {
        var data = new AdvertisingData(new("k3y", "k3y", "k3y", ""), new Dictionary<string, object> { ["Consent"] = true });
        Assert.False(data.TryGet("Consent", out int _) || data.TryGet("Unheard", out bool _));
        Assert.True(data.TryGet("Consent", out bool given) && given);
        string text = data.ToString();
        Assert.DoesNotContain("k3y", text + new RequiredData("k3y", "", "", ""));
        Assert.Contains("Mediation key - set", text);
        Assert.Contains("Interstitial unit - not set", text);
    }
}
