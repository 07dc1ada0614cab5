namespace OrvanoSdk.Consent;

/// <summary>Whether the player still has to say if data may be passed on, and what the answer was.</summary>
public sealed class ConsentService
{
    /// <summary>1 once the question was answered; the answer itself stands beside it.</summary>
    const string AnsweredKey = "IS_Consent", AnswerKey = "IS_Consent_answer";

    public static bool NeedShowConsent => Korvel.Storage.Current.Preferences.GetInt(AnsweredKey) != 1;

    public static bool IsGiven => !NeedShowConsent && Korvel.Storage.Current.Preferences.GetInt(AnswerKey) == 1;

    /// <summary>Calls back with the answer when the window closes.</summary>
    public void Ask(Action<bool>? onFinished)
    {
        var window = UI.GetOrCreate<GDPRWindow>();
        window.OnClose += _ =>
        {
            Korvel.Storage.Current.Preferences.SetInt(AnswerKey, window.IsAccepted ? 1 : 0);
            onFinished?.Invoke(window.IsAccepted);
        };
    }

    internal static void SetAnswered() => Korvel.Storage.Current.Preferences.SetInt(AnsweredKey, 1);
}
