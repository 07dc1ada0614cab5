namespace Korvel.Vosk;

/// <summary>A page of the main menu. Only the open page reacts to touches.</summary>
public abstract class MainWindowBaseScreen : Component
{
    public bool IsOpen { get; private set; }

    public void Init()
    {
        Localization.Current.LanguageChanged += UpdateLocalization;
        OnInit();
    }

    public void Open() => SetOpen(true);

    public void Close() => SetOpen(false);

    public void Dispose()
    {
        Localization.Current.LanguageChanged -= UpdateLocalization;
        OnDispose();
    }

    /// <summary>Returns the text on the page's button while the page is locked.</summary>
    public abstract string GetUnlockText();

    public abstract bool IsUnlocked();

    /// <summary>Whether the page has something new. Its button then has a mark.</summary>
    public virtual bool IsAvailable() => false;

    protected virtual void OnInit() { }

    protected virtual void OnDispose() { }

    protected virtual void OnOpen() { }

    protected virtual void OnClose() { }

    protected virtual void UpdateLocalization() { }

    void SetOpen(bool open)
    {
        if (open == IsOpen)
            return;
        IsOpen = open;
        Object.GetOrCreate<CanvasGroup>().BlocksPointer = open;
        if (open)
        {
            OnOpen();
            GetComponentsInChildren<Cascade>().ForEach(static list => list.Play());
        }
        else
        {
            OnClose();
        }
    }
}
