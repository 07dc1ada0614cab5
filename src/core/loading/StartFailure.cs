namespace Korvel.Vosk.Core;

/// <summary>The game does not start now, for a reason that the player can do something about.</summary>
/// <param name="term">Says what; {FOLDER} in its text is the folder that it is about.</param>
public sealed class StartRefusal(string term, Exception? inner = null, string folder = "")
    : Exception(Localization.Translate(term, new Dictionary<string, string> { ["FOLDER"] = folder }), inner)
{
    public string Term => term;

    public string Folder => folder;
}

/// <summary>
/// What the player sees instead of a bar that never moves again: why the game cannot go on, and a way out. It needs no window
/// of the game, since those may be what is missing.
/// </summary>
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

    /// <summary>What ended the start, or null while all is well; the program then ends without an error code.</summary>
    public static Exception? Cause => Of.Cause;

    /// <summary>The first one counts: what fails after it is mostly its consequence.</summary>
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
        // A sign of its own would be read as a mark of the text.
        string reason = (Cause?.GetBaseException().Message ?? "").Split('\n')[0].Replace('<', '(').Replace('>', ')');
        if (reason.Length > 0)
            _reason.Text = reason.Length > LongestReason ? reason[..LongestReason] + " ..." : reason;
        if (Cause is StartRefusal refusal)
        {
            (_title.Term, _notice.Term) = ("Failure/NotNow", refusal.Term);
            _notice.SetParameter("FOLDER", refusal.Folder);
            _reason.Object.SetActive(false);
        }
        _quit.Clicked.Add(Host.Current.Quit);
    }

    /// <summary>There may be no windows that listen to keys.</summary>
    protected override void OnUpdate()
    {
        var keys = Keyboard.Current;
        if (keys.WentDown(Keyboard.Escape) || keys.WentDown(Keyboard.Enter) || keys.WentDown(Keyboard.Space))
            Pointer.Current.Tap((RectTransform)_quit.Transform);
    }
}
