using Korvel.Autogen;
using Korvel.Engine;
using Korvel.MetaData;
using Korvel.Util;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;

namespace Korvel.Vosk.Tests;

public class VideoTests
{
    static long Money => G.Character.Inventory.GetTotalAmount(EnumStock.MONEY);

    static uint Energy => EnergyHelper.GetCurrentEnergy();

    static Clip? Seen => Scenes.FindFirst<Clip>();

    static GameDriver Start(IMediation? mediation = null)
    {
        var driver = new GameDriver();
        if (mediation != null)
            OutsideServices.Current.Mediation = mediation;
        CompleteGameTests.Begin(driver);
        driver.Wait(1);
        return driver;
    }

    /// <summary>Watches the video that begins now, or closes it early. Checks that the game is paused and silent meanwhile.</summary>
    internal static void Watch(GameDriver driver, bool toItsEnd = true)
    {
        driver.Until("the video", 1, () => Seen != null);
        double time = Clock.Time;
        driver.Wait(toItsEnd ? 4.8f : 2);
        Assert.Equal((0, true), (Clock.Time - time, AudioOutput.Current.IsPaused));
        Assert.NotNull(Seen);
        if (!toItsEnd)
            driver.Touch(WindowStage.PixelOf((RectTransform)Seen!.Transform.Find("Screen/Close")!));
        driver.Until("the video is closed", 0.5f, () => Seen == null);
        driver.Step();
        Assert.Equal((1, false), (Clock.Scale, AudioOutput.Current.IsPaused));
    }

    static void Fall(GameDriver driver)
    {
        driver.AwaitEnemies();
        GameDriver.Strike(GameDriver.Unit, by: GameDriver.Enemies[0]);
        driver.Until("the player falls", 2, () => !GameDriver.Unit.Get<ecs.Health>().IsAlive);
    }

    [Fact]
    public void Videos_give_energy_and_more_coins_for_a_victory_if_they_are_watched_to_the_end()
    {
        using var driver = Start(new LocalMediation(new Slow()));
        driver.Press("StockCountersWindow", "Energy/Add");
        uint energy = Energy;
        driver.Press("EnergyAddWindow", "Card/Video/Button");
        Watch(driver, toItsEnd: false);
        Assert.Equal(energy, Energy);
        driver.Press("EnergyAddWindow", "Card/Video/Button");
        Watch(driver);
        Assert.Equal(energy + G.Configs.Get<ConfAddEnergy>("@add_energy_parameters").energy_for_ads_amount, Energy);
        var saved = new DataSave();
        SekretDataPersister.LoadFromFile(saved, GameData.DefaultDataFile, AESSekret.Resolve(), AutogenBundle.createById);
        Assert.Equal(Energy, saved.local.items.Single(static item => item.protoId == (uint)EnumStock.ENERGY).amount);
        driver.Press("EnergyAddWindow", "Card/Close");

        G.Character.Equipment.EquipOnFreeSlot(G.Configs.Get<ProtoEquipment>("@outfits/vest/tier_1"));
        driver.Play();
        Fall(driver);
        driver.Press("ReviveWindow", "Revive");                 // after his first fall, the player can get up without watching a video
        driver.Until("the player is up again", 2, () => GameDriver.Unit.Get<ecs.Health>() is { IsAlive: true } health && health.Current == health.Max);
        driver.Until("the buttons of abilities are back", 1, static () => GameDriver.Sees("BoostersWindow"));
        CompleteGameTests.Win(driver);

        driver.Until("the offer of a video", 10, () => GameDriver.Find("WinWindow", "Video/Button").Object.ActiveInScene);
        long total = UI.GetWindow<WinWindow>()!.TotalReward, money = Money;
        driver.Press("WinWindow", "Video/Button");
        Watch(driver, toItsEnd: false);
        driver.Press("WinWindow", "Video/Button");              // the offer is still there
        Watch(driver);
        Assert.Contains(Money - money, new[] { total, 2 * total, 3 * total });
        Assert.False(GameDriver.Find("WinWindow", "Video").Object.ActiveInScene);
        driver.Press("WinWindow", "Next");
    }

    [Fact]
    public void Videos_in_the_market_give_coins_and_a_second_fall_in_a_level_is_final()
    {
        using var driver = Start();
        driver.Press("MainWindow", "Menu/Market");
        long money = Money;
        for (int i = 1; i <= 3; i++)
        {
            driver.Press("MainWindow", "Pages/Content/Market/Video/Button");
            Watch(driver);
            Assert.Equal(money + 40 * i, Money);
        }
        driver.Wait(30);
        Assert.False(GameDriver.Find("MainWindow", "Pages/Content/Market/Video/Button").Object.ActiveInScene);      // after three videos, the player has to wait a minute for the next one
        driver.Press("MainWindow", "Menu/Campaign");
        driver.Play();
        Fall(driver);
        driver.Press("ReviveWindow", "Revive");
        driver.Until("the player is up again", 2, () => GameDriver.Unit.Get<ecs.Health>().IsAlive);
        driver.Wait(1);
        GameDriver.Strike(GameDriver.Unit, by: GameDriver.Enemies[0]);      // the player cannot be hurt for three seconds after he has got up
        driver.Wait(2.5f);
        Assert.True(GameDriver.Unit.Get<ecs.Health>().IsAlive);
        Fall(driver);
        driver.Until("the level is lost", 10, () => GameDriver.Sees("LoseWindow"), () => Assert.False(GameDriver.Sees("ReviveWindow")));
    }

    [Theory]
    [InlineData(true, true)]
    [InlineData(false, true)]
    [InlineData(false, false)]
    public void A_second_life_costs_a_video_except_the_first_one_or_if_there_are_no_videos(bool isFirst, bool areVideos)
    {
        using var driver = new GameDriver();
        if (!areVideos)
            OutsideServices.Current.Mediation = new FakeMediation(handsDataOn: true);
        driver.Press("GDPRWindow", "Card/Decline");
        if (!isFirst)
            Save.Tutorial.AddCompleted("SecondLife");
        driver.Play();
        Fall(driver);
        driver.Until("the offer of a second life", 2, () => GameDriver.Sees("ReviveWindow"));
        bool isFree = isFirst || !areVideos;
        Assert.Equal(!isFree, GameDriver.Find("ReviveWindow", "Video").Object.ActiveInScene);
        driver.Press("ReviveWindow", isFree ? "Revive" : "Video/Button");
        if (!isFree)
            Watch(driver);
        driver.Until("the player is up again", 2, () => GameDriver.Unit.Get<ecs.Health>().IsAlive);
        driver.Until("hits show their numbers again", 1, () => GameDriver.Sees("FloatTextWindow"));
    }

    [Fact]
    public void A_video_that_cannot_be_played_gives_nothing()
    {
        using var driver = Start(new LocalMediation(new Broken()));
        driver.Expected = "nothing to be seen";
        var (energy, money) = (Energy, Money);
        driver.Press("StockCountersWindow", "Energy/Add");
        driver.Press("EnergyAddWindow", "Card/Video/Button");
        driver.Wait(1);
        driver.Press("EnergyAddWindow", "Card/Close");
        driver.Play();
        CompleteGameTests.Win(driver);
        driver.Until("the offer of a video", 10, () => GameDriver.Find("WinWindow", "Video/Button").Object.ActiveInScene);
        money = Money;
        driver.Press("WinWindow", "Video/Button");
        driver.Wait(1);
        Assert.Equal((energy - 5, money, 1), (Energy, Money, Clock.Scale));
        Assert.False(GameDriver.Find("WinWindow", "Video").Object.ActiveInScene);
    }

    /// <summary>Needs two seconds to load a video, because without a window each video is ready at once.</summary>
    sealed class Slow : IClipPlayer
    {
        readonly ClipPlayer _clips = new();

        public async Task<bool> Prepare()
        {
            double loaded = Clock.UnscaledTime + 2;
            await FrameTask.Until(() => Clock.UnscaledTime >= loaded);
            return await _clips.Prepare();
        }

        public Task<bool> Play(bool isForReward) => _clips.Play(isForReward);
    }

    sealed class Broken : IClipPlayer
    {
        public bool IsReady { get; init; } = true;

        public Task<bool> Prepare() => Task.FromResult(IsReady);

        public Task<bool> Play(bool isForReward) => Task.FromException<bool>(new InvalidOperationException("There is nothing to be seen"));
    }
}
