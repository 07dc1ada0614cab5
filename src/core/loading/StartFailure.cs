namespace Korvel.Vosk.Core;

/// <summary>Thrown if the game cannot start for a reason that the player can fix, such as a full disk.</summary>
/// <param name="term">Name of the text that explains the reason. {FOLDER} in that text stands for <paramref name="folder"/>.</param>
public sealed class StartRefusal(string term, Exception? inner = null, string folder = "")
    : Exception(Localization.Translate(term, new Dictionary<string, string> { ["FOLDER"] = folder }), inner)
{
    public string Term => term;

    public string Folder => folder;
}

/// <summary>The message that appears if the game cannot start or go on. It works without the game's windows.</summary>
public sealed class StartFailure : Component
{
    const string Template = "UI/StartFailure";
    const int LongestReason = 260;

    [Authored] Label _reason = null!;
    [Authored] Localize _title = null!, _notice = null!;
    [Authored] Button _quit = null!;

    sealed class State
    {
        public Exception? Cause;
    }

    static State Of => Host.Current.Store<State>();

    /// <summary>The error that stopped the game, or null.</summary>
    public static Exception? Cause => Of.Cause;

    /// <summary>Logs an error. Also shows it to the player, unless he already sees an earlier error.</summary>
    public static void Report(Exception cause)
    {
        Log.Error(cause is StartRefusal ? cause.Message : $"The game cannot go on: {cause}");
        if (cause is StartRefusal { InnerException: { } reason })
            Log.Info(reason.Message);
        if (Of.Cause != null)
            return;
        Of.Cause = cause;
        if (Resources.Load<StartFailure>(Template) is { } template)
            EngineObject.Persist(EngineObject.Instantiate(template).Object);
    }

    protected override void OnCreated()
    {
        // Labels would read < and > as formatting.
        string reason = (Cause?.GetBaseException().Message ?? "").Split('\n')[0].Replace('<', '(').Replace('>', ')');
        if (reason.Length > 0)
            _reason.Text = reason.Length > LongestReason ? reason[..LongestReason] + " ..." : reason;
        if (Cause is StartRefusal refusal)
        {
            _title.Term = "Failure/NotNow";
            _notice.Term = refusal.Term;
            _notice.SetParameter("FOLDER", refusal.Folder);
            _reason.Object.SetActive(false);
        }
        _quit.Clicked.Add(Host.Current.Quit);
    }

    /// <summary>Lets Escape, Enter and the space bar press the button Quit.</summary>
    protected override void OnUpdate()
    {
        var keys = Keyboard.Current;
        if (keys.WentDown(Keyboard.Escape) || keys.WentDown(Keyboard.Enter) || keys.WentDown(Keyboard.Space))
            Pointer.Current.Tap((RectTransform)_quit.Transform);
    }
}
