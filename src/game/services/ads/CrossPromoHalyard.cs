// Shows videos about other games of the publisher. The game does not use this yet.
using Korvel.Settings;
using Korvel.Vosk.Outside;

namespace Korvel.Vosk;

public sealed class CrossPromoHalyard
{
    const int MillisecondsToNextTry = 60_000;

    ICrossPromotionVideo? _videoAD;
    bool _isInitialized;

    /// <summary>Raised when a video ends. Passes true if the player has watched the whole video. For the next video, subscribe again.</summary>
    public event Action<bool>? OnAdsFinished;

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

    public void MuteSounds(bool value)
    {
        if (value)
            Sound.Mute();
        else if (GameSettings.SoundIsActive)
            Sound.Unmute();
    }

    /// <summary>Tries to load a video again after a minute.</summary>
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

/// <summary>Remote values that say when videos about other games may be shown.</summary>
public struct CrossPromoHalyardConfig
{
    public bool enabled;

    /// <summary>No video is shown until the player has won more levels than this.</summary>
    public int level_start;

    /// <summary>A video may be shown when SessionAdsCounter is a multiple of this number.</summary>
    public int interval;

    public static CrossPromoHalyardConfig Default => new() { enabled = true, level_start = 50, interval = 5 };

    public static CrossPromoHalyardConfig Get() => RemoteRule.Get(RemoteConfigs.CROSS_PROMO_CONFIG, Default, "CrossPromo halyard conf");

    public readonly bool NeedShow(CrossPromoHalyard crossPromo)
    {
        if (!enabled || Save.Progress.GetCompletedLevels() <= level_start)
            return false;
        int shown = crossPromo.SessionAdsCounter;
        return interval == 0 ? shown == 0 : shown % interval == 0;
    }
}
