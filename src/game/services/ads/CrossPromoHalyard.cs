// Videos about other games of the publisher. Nothing shows them yet: whoever wants to makes a CrossPromoHalyard, and asks the rule
// before each.
using Korvel.Settings;
using Korvel.Vosk.Outside;

namespace Korvel.Vosk;

public sealed class CrossPromoHalyard
{
    const int MillisecondsToNextTry = 60_000;

    ICrossPromotionVideo? _videoAD;
    bool _isInitialized;

    /// <summary>Raised once, for the next video: true when it was watched to its end. Then all who listened are forgotten.</summary>
    public event Action<bool>? OnAdsFinished;

    /// <summary>Videos that were shown in this run.</summary>
    public int SessionAdsCounter { get; set; }

    public bool CanShow => _isInitialized && _videoAD is { CanShow: true };

    static ICrossPromotion? Service => OutsideServices.Current.CrossPromotion is { } service && OutsideServices.MayStart(service) ? service : null;

    public void Init()
    {
        if (Service is not { } service)
            return;
        service.Start(BuildSettings.HALYARD_APP_ID, BuildSettings.HALYARD_CLIENT_SECRET, BuildSettings.CHEATS_ENABLE);
        Initialize(service).Forget();
    }

    public void CreateAds()
    {
        _videoAD = Service?.MakeVideo();
        if (_videoAD == null)
            return;
        _videoAD.LoadFailed += () => LoadAdsWithDelay().Forget();
        _videoAD.Finished += OnAdvertisingFinished;
        LoadAds();
    }

    public void LoadAds() => _videoAD?.Load();

    public void IncreaseAdsCounter() => SessionAdsCounter++;

    public void ShowAds()
    {
        if (_videoAD is not { CanShow: true } video)
            return;
        MuteSounds(true);
        video.Show("");
        IncreaseAdsCounter();
    }

    /// <summary>Sound comes back only if the player has it on.</summary>
    public void MuteSounds(bool value)
    {
        if (value)
            Sound.Mute();
        else if (GameSettings.SoundIsActive)
            Sound.Unmute();
    }

    /// <summary>Asks for a video after a while in game time, which stands still in a pause.</summary>
    public async Task LoadAdsWithDelay()
    {
        await FrameTask.Delay(MillisecondsToNextTry);
        LoadAds();
    }

    public void HandlePause(bool isPaused)
    {
        if (isPaused)
            Service?.CheckIntegration();
    }

    async Task Initialize(ICrossPromotion service)
    {
        await FrameTask.Until(() => service.IsStarted);
        _isInitialized = true;
        CreateAds();
    }

    void OnAdvertisingFinished(bool skipped)
    {
        var listeners = OnAdsFinished;
        OnAdsFinished = null;
        listeners?.Invoke(!skipped);
        MuteSounds(false);
        LoadAds();
    }
}

/// <summary>When such a video may be shown.</summary>
public struct CrossPromoHalyardConfig
{
    public bool enabled;

    /// <summary>More levels than these must be won.</summary>
    public int level_start;

    /// <summary>Each so many chances of a run one video; 0 allows only the first, -1 each.</summary>
    public int interval;

    public static CrossPromoHalyardConfig Default => new() { enabled = true, level_start = 50, interval = 5 };

    public static CrossPromoHalyardConfig Get() => RemoteRule.Get(RemoteConfigs.CROSS_PROMO_CONFIG, Default, "CrossPromo halyard conf");

    public readonly bool NeedShow(CrossPromoHalyard crossPromo) =>
        enabled && Save.Progress.GetCompletedLevels() > level_start
        && (interval == 0 ? crossPromo.SessionAdsCounter : crossPromo.SessionAdsCounter % interval) == 0;
}
