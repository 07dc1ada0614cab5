namespace OrvanoSdk.Consent;

/// <summary>Whether the player still has to say if data may be passed on, and what the answer was.</summary>
public sealed class ConsentService
{
    /// <summary>1 once the question was answered; the answer itself stands beside it.</summary>
    const string AnsweredKey = "IS_Consent", AnswerKey = "IS_Consent_answer";

    sealed class Waiting
    {
        public readonly List<Action> Actions = [];
    }

    public static bool NeedShowConsent => Preferences.GetInt(AnsweredKey) != 1;

    public static bool IsGiven => !NeedShowConsent && Preferences.GetInt(AnswerKey) == 1;

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    /// <summary>Does it at once, or when the player agrees. After a refusal it is forgotten.</summary>
    public static void WhenGiven(Action action)
    {
        if (NeedShowConsent)
            Host.Current.Store<Waiting>().Actions.Add(action);
        else if (IsGiven)
            action();
    }

    /// <summary>Keeps the answer, on the disk too, and does or forgets what has waited for it, in its order.</summary>
    public static void Answer(bool isGiven)
    {
        Preferences.SetInt(AnswerKey, isGiven ? 1 : 0);
        Preferences.SetInt(AnsweredKey, 1);
        Preferences.Flush();
        var waiting = Host.Current.Store<Waiting>().Actions;
        var actions = waiting.ToArray();
        waiting.Clear();
        if (isGiven)
            Array.ForEach(actions, action => action());
    }

    /// <summary>Calls back with the answer when the window closes. Closed in another way than by its buttons, it was refused.</summary>
    public void Ask(Action<bool>? onFinished) => UI.GetOrCreate<GDPRWindow>().OnClose += _ =>
    {
        if (NeedShowConsent)
            Answer(false);
        onFinished?.Invoke(IsGiven);
    };
}
