// Advertising, as the game asks for it. There is none here: every question is answered with no, and at once.
using OrvanoSdk.Consent;

namespace Korvel.Vosk.Advertising;

public static class Ads
{
    sealed class State
    {
        public bool IsInitialized, ShowInters = true;
    }

    public static bool IsInitialized => Host.Current.Store<State>().IsInitialized;

    /// <summary>Whether a video may come between two levels.</summary>
    public static bool ShowInters
    {
        get => Host.Current.Store<State>().ShowInters;
        set => Host.Current.Store<State>().ShowInters = value;
    }

    /// <summary>Nothing that could reach outside begins before the player has answered.</summary>
    public static void Init(Action? callback = null)
    {
        if (!ConsentService.NeedShowConsent)
        {
            Finish(callback);
            return;
        }
        new ConsentService().Ask(_ => Finish(callback));
    }

    public static bool CanShow() => false;

    public static bool HasReward() => false;

    public static bool HasInterstitialVideo() => false;

    /// <summary>Answers whether the reward was earned; never, while there are no videos.</summary>
    public static void ShowReward(string placement, Action<bool> finished) { }

    public static void ShowInterstitialWindow(string placement) { }

    public static void ShowLevelExitInter() { }

    static void Finish(Action? callback)
    {
        Host.Current.Store<State>().IsInitialized = true;
        callback?.Invoke();
    }
}
