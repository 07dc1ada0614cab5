using Korvel.Vosk.Outside;

namespace Korvel.Vosk.Tests;

public class CrossPromotionTests
{
    sealed class Service : ICrossPromotion, ICrossPromotionVideo
    {
        public event Action? Loaded, LoadFailed;
        public event Action<bool>? Finished;

        public int Loads, Shows;

        public bool HandsDataOn => false;

        public bool IsStarted { get; set; }

        public bool CanShow { get; private set; }

        public void Start(string appId, string clientSecret, bool isDebug) { }

        public ICrossPromotionVideo MakeVideo() => this;

        public void CheckIntegration() { }

        public void Load()
        {
            CanShow = ++Loads > 1;
            (CanShow ? Loaded : LoadFailed)?.Invoke();
        }

        public void Show(string payload) => Shows++;

        public void End(bool skipped) => Finished?.Invoke(skipped);
    }

    [Fact]
    public void A_video_that_failed_to_load_is_requested_again_after_a_minute_and_reports_its_end_once()
    {
        using var stage = new WindowStage();
        var service = new Service();
        OutsideServices.Current.CrossPromotion = service;
        var videos = new CrossPromoHalyard();
        videos.Init();
        stage.Run(0.1f);
        Assert.Equal(0, service.Loads);
        service.IsStarted = true;
        stage.Run(0.1f);
        Assert.Equal((1, false), (service.Loads, videos.CanShow));
        videos.ShowAds();
        for (int i = 0; i < 61; i++)
            stage.Host.Step(1);
        Assert.Equal((2, true, 0), (service.Loads, videos.CanShow, service.Shows));

        var heard = new List<bool>();
        videos.OnAdsFinished += heard.Add;
        videos.ShowAds();
        service.End(skipped: false);
        service.End(skipped: true);
        Assert.Equal((1, 1, 4), (service.Shows, videos.SessionAdsCounter, service.Loads));
        Assert.Equal([true], heard);
        Assert.Empty(stage.Host.Errors);
    }

    [Theory]
    [InlineData(true, 0, 5, 0, true)]
    [InlineData(true, 0, 5, 4, false)]
    [InlineData(true, 0, 5, 10, true)]
    [InlineData(true, 0, 0, 1, false)]
    [InlineData(true, 0, -1, 1, true)]
    [InlineData(true, 1, 5, 0, false)]
    [InlineData(false, 0, 5, 0, false)]
    public void Settings_and_progress_decide_whether_a_cross_promotion_may_be_shown(bool enabled, int levels, int interval, int shown, bool expected)
    {
        using var stage = new WindowStage();
        WindowStage.BeginCampaign();
        Save.Progress.SetCompleted(WorldNavigator.Locations[0].id, WorldNavigator.Levels[0].id, true);
        var rule = new CrossPromoHalyardConfig { enabled = enabled, level_start = levels, interval = interval };
        Assert.Equal(expected, rule.NeedShow(new() { SessionAdsCounter = shown }));
        Assert.Equal(new CrossPromoHalyardConfig { level_start = 50, interval = 5 }, CrossPromoHalyardConfig.Get());
    }
}
