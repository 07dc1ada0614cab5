using Korvel.Engine;
using Korvel.Logs;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk.Tests;

public class RemoteTests
{
    /// <summary>A fake service for remote settings. The first fetches can fail.</summary>
    sealed class Service(int failures, IEnumerable<string> keys, int number = 7) : IRemoteService
    {
        public int Fetches { get; private set; }

        public RemoteFetchInfo Info => Fetches <= failures ? new(RemoteFetchStatus.Failure, RemoteFetchFailure.Error) : new(RemoteFetchStatus.Success);

        public IEnumerable<KeyValuePair<string, IConfigValue>> AllValues =>
            keys.Select(key => KeyValuePair.Create(key, (IConfigValue)new RemoteConfigValue(key is "HostageHP" or "AndroidQualitySettingDefault" ? number : "0")));

        public Task<bool> CheckDependencies() => Task.Run(() => true);

        public Task SetDefaults(IReadOnlyDictionary<string, object> defaults) => Task.CompletedTask;

        public Task Fetch(TimeSpan timeout) => Task.Run(() =>
        {
            if (++Fetches <= failures)
                throw new IOException("no connection");
        });

        public Task Activate() => Task.Run(() => { });
    }

    [Fact]
    public void Built_in_values_are_used_until_remote_values_have_been_fetched()
    {
        using var host = new Host();
        string[] keys = [.. new RemoteConfigs().GetKeys()];
        Assert.Equal((39, "BannerEnabled", "MeleeEnabled"), (keys.Length, keys[0], keys[^1]));
        var service = new Service(2, keys);
        var configs = new RemoteConfigs(service);
        int thread = Environment.CurrentManagedThreadId;
        var heard = new List<string>();
        configs.OnFetchComplete += () => heard.Add($"{configs.IsRemoteReady} {configs.GetValue("HostageHP")!.LongValue} {Environment.CurrentManagedThreadId == thread}");
        Assert.Equal(1, configs.GetValue("HostageHP")!.DoubleValue);
        Assert.Equal("True", configs.GetValue("BannerEnabled")!.StringValue);
        Assert.Equal(0.9, configs.GetValue("UnscopeScreenCheckRadius")!.DoubleValue);
        Assert.Null(configs.GetValue("Unheard"));

        var loading = configs.Init();
        Assert.True(SpinWait.SpinUntil(() => { host.Step(0.1f); return service.Fetches == 1; }, 10_000));
        Assert.False(configs.IsRemoteReady);
        Assert.True(SpinWait.SpinUntil(() => { host.Step(0.1f); return loading.IsCompleted; }, 60_000));
        Assert.Equal((3, "True 7 True"), (service.Fetches, Assert.Single(heard)));
        Assert.False(configs.GetValue("BannerEnabled")!.BooleanValue);
        Assert.Empty(host.Errors);
    }

    [Theory]
    [InlineData(0, 0)]
    [InlineData(7, -1)]
    public void A_remote_graphics_quality_is_used_only_if_it_exists(int wanted, int saved)
    {
        using var stage = new WindowStage();
        G.RemoteConfigs = new RemoteConfigs(new Service(0, [.. new RemoteConfigs().GetKeys()], wanted));
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { stage.Run(0.1f); return loading.IsCompleted; }, 60_000));
        Assert.True(G.RemoteConfigs.IsRemoteReady);
        var controller = new QualityPresetController();
        int before = controller.CurrentPresetIdx;
        Assert.Equal(saved >= 0, controller.TrySetPresetFromRemote());
        Assert.Equal((saved, saved >= 0 ? saved : before), (Save.QualityKey, controller.CurrentPresetIdx));
    }

    [Fact]
    public void Invalid_remote_numbers_are_replaced_by_built_in_ones_and_reported_once()
    {
        using var stage = new WindowStage();
        G.RemoteConfigs = new RemoteConfigs(new Service(0, [.. new RemoteConfigs().GetKeys()]));
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { stage.Run(0.1f); return loading.IsCompleted; }, 60_000));
        int reported = 0;
        Log.OnError = _ => reported++;
        for (int i = 0; i < 3; i++)
            Assert.Equal(40, OperationRequireLevel.Get().pistol);
        Log.OnError = null;
        Assert.Equal(1, reported);
    }

    [Fact]
    public void Remote_values_decide_which_drawings_of_a_finger_teach_aiming()
    {
        using var stage = new WindowStage();
        Assert.False(TutorialFingerEnabler.FingerRemoteSettings.Get().hold);
        G.RemoteConfigs = new RemoteConfigs(new Service(0, [.. new RemoteConfigs().GetKeys()]));      // the service gives "0" for every setting, which is not valid for FingerRemoteSettings
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { stage.Run(0.1f); return loading.IsCompleted; }, 60_000));
        var broken = TutorialFingerEnabler.FingerRemoteSettings.Get();
        Assert.Equal((true, true, true), (broken.hold, broken.release, broken.move));
    }

    [Fact]
    public void An_invalid_setting_keeps_its_built_in_value_and_the_log_says_what_is_expected()
    {
        using var stage = new WindowStage();
        string[] wrong = ["PushRequestLevel = soon", "CameraAutoMoveSpeed = fast", "BattlePassSeasonVariant = 1.5", "GameDifficulty = hard",
            "HostageHP = 0", "BannerEnabled = maybe", "PushTime = 25:00", "BattlePassDuration = 99999999:00:00:00", "InterstitialSettings = {\"start\":2}"];
        File.WriteAllLines(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), [.. wrong, "MissionsDifficulty = 5", "Hostages = 3"]);
        var errors = new List<string>();
        Log.OnError = errors.Add;
        G.RemoteConfigs = new();
        var loading = G.RemoteConfigs.Init();
        Assert.True(SpinWait.SpinUntil(() => { stage.Run(0.02f); return loading.IsCompleted; }, 60_000));
        Log.OnError = null;
        Assert.All(wrong, line => Assert.Contains(errors, text => text.Contains(line + " has to be ")));
        Assert.Contains("there is no setting Hostages", errors[^1]);
        Assert.Equal(wrong.Length + 1, errors.Count);
        foreach (string key in G.RemoteConfigs.GetKeys())
            Assert.Equal(key == "MissionsDifficulty" ? "5" : new RemoteConfigValue(RemoteConfigs.GetDefault(key)).StringValue, G.RemoteConfigs.GetValue(key)!.StringValue);
        Assert.All(G.RemoteConfigs.GetKeys(), static key => Assert.True(RemoteConfigs.GetFormat(key)!.Accepts(new RemoteConfigValue(RemoteConfigs.GetDefault(key)).StringValue), key));
        Assert.False(new QualityPresetController().TrySetPresetFromRemote());           // false, because the file with remote settings does not contain the graphics quality

        // The file with the keys of services is secret, so errors about it must not repeat its values.
        errors.Clear();
        File.WriteAllText(Path.Combine(Storage.Current.Root, LocalSettings.ServicesFile), "MediationKey = two words\nAttribution.app = abc\nMediationkey = abc");
        Log.OnError = errors.Add;
        Assert.Equal(("", "abc"), (LocalSettings.Services["MediationKey"], LocalSettings.Services["Attribution.app"]));
        Log.OnError = null;
        Assert.Equal(2, errors.Count);
        Assert.DoesNotContain(errors, static text => text.Contains("two words") || text.Contains("abc"));
    }

    [Theory]
    [InlineData("on", true)]
    [InlineData("1", true)]
    [InlineData("", false)]
    [InlineData("No", false)]
    [InlineData("2", null)]
    public void Texts_are_read_as_bool_values_or_rejected(string text, bool? wanted)
    {
        var value = new RemoteConfigValue(text);
        if (wanted == null)
            Assert.Contains("\"2\" is not a boolean value.", Assert.Throws<FormatException>(() => value.BooleanValue).Message);
        else
            Assert.Equal(wanted, value.BooleanValue);
    }

    [Fact]
    public void The_first_season_begins_when_the_remote_settings_say()
    {
        using var driver = new GameDriver();
        File.WriteAllText(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), "TimeUntilFirstBattlePass = 0:00:00:00");
        CompleteGameTests.Begin(driver);
        driver.Until("the season", 3, static () => Save.BattlePass.IsActiveState());
    }
}
