namespace OrvanoSdk.Consent;

/// <summary>Remembers whether the player agrees to share data with outside services.</summary>
public sealed class ConsentService
{
    /// <summary>Two preferences: the first is 1 if the player has answered, the second is 1 if he has agreed.</summary>
    const string AnsweredKey = "IS_Consent", AnswerKey = "IS_Consent_answer";

    sealed class Waiting
    {
        public readonly List<Action> Actions = [];
    }

    public static bool NeedShowConsent => Preferences.GetInt(AnsweredKey) != 1;

    public static bool IsGiven => !NeedShowConsent && Preferences.GetInt(AnswerKey) == 1;

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    /// <summary>Runs an action as soon as the player has agreed to share data.</summary>
    public static void WhenGiven(Action action)
    {
        if (NeedShowConsent)
            Host.Current.Store<Waiting>().Actions.Add(action);
        else if (IsGiven)
            action();
    }

    /// <summary>Saves the player's answer. If he agrees, runs the actions that have waited for it.</summary>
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

    /// <summary>Calls back with the player's answer when the consent window closes. Does not open the window.</summary>
    public void Ask(Action<bool>? onFinished) => UI.GetOrCreate<GDPRWindow>().OnClose += _ =>
    {
        if (NeedShowConsent)
            Answer(false);              // the player has closed the window without an answer
        onFinished?.Invoke(IsGiven);
    };
}
