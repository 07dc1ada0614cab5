using Korvel.Vosk.Outside;

namespace Korvel.Vosk.Tests;

/// <summary>An advertising network whose videos load, end and fail as a test demands. It records all calls.</summary>
sealed class FakeMediation(bool handsDataOn = false) : IMediation, IAudienceNetwork
{
    public event Action? Started;
    public event Action<Impression>? ImpressionTracked;

    public List<string> Calls { get; } = [];

    public Video Reward { get; } = new("reward");

    public Video Between { get; } = new("interstitial");

    public Strip Lower { get; } = new();

    public bool HandsDataOn => handsDataOn;

    IBanner IMediation.Banner => Lower;

    IVideo IMediation.RewardedVideo => Reward;

    IVideo IMediation.Interstitial => Between;

    public IAudienceNetwork AudienceNetwork => this;

    public void SetDataProcessingOptions(IReadOnlyList<string> options) => Calls.Add($"data options: {options.Count}");

    public void EnableAdTracking() => Calls.Add("ad tracking");

    public void SetConsent(bool given) => Calls.Add($"consent {given}");

    public void Start(string key)
    {
        Calls.Add("start");
        Started?.Invoke();
    }

    public void SetApplicationPaused(bool paused) => Calls.Add($"paused {paused}");

    public void Pay(double revenue) => ImpressionTracked?.Invoke(new("unit", "network", "rewarded video", revenue));

    public sealed class Video(string name) : IVideo
    {
        public event Action? Loaded, Opened, Clicked, Earned, Closed;
        public event Action<MediationError>? LoadFailed, ShowFailed;

        public bool IsReady { get; set; }

        public int Loads { get; private set; }

        public int Shows { get; private set; }

        public void Load() => Loads++;

        public void Show(string placement)
        {
            IsReady = false;
            Shows++;
            Opened?.Invoke();
        }

        public void Bring()
        {
            IsReady = true;
            Loaded?.Invoke();
        }

        public void FailToLoad() => LoadFailed?.Invoke(new(509, $"no {name}"));

        public void FailToShow() => ShowFailed?.Invoke(new(510, $"no {name} after all"));

        public void Touch() => Clicked?.Invoke();

        public void End(bool isWatched)
        {
            if (isWatched)
                Earned?.Invoke();
            Closed?.Invoke();
        }
    }

    public sealed class Strip : IBanner
    {
        public event Action? Loaded;
        public event Action<MediationError>? LoadFailed;

        public int Loads { get; private set; }

        public bool IsShown { get; private set; }

        public void Load() => Loads++;

        public void Bring() => Loaded?.Invoke();

        public void Fail() => LoadFailed?.Invoke(new(604, "no banner"));

        public void Show() => IsShown = true;

        public void Hide() => IsShown = false;
    }
}
