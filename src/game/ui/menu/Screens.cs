// The pages of the main window.
namespace Korvel.Vosk;

/// <summary>A closed page stays where it is; it only takes no touches.</summary>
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

    /// <summary>What its button says while it is locked.</summary>
    public abstract string GetUnlockText();

    public abstract bool IsUnlocked();

    /// <summary>Whether its button asks for attention.</summary>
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
            OnOpen();
        else
            OnClose();
    }
}

/// <summary>The next level.</summary>
public sealed class MainWindowLevelInfoScreen : MainWindowBaseScreen
{
    [Authored] LevelInfoSection _levelInfoSection = null!;

    public LevelInfoSection LevelInfoSection => _levelInfoSection;

    public override string GetUnlockText() => ";";

    public override bool IsUnlocked() => true;

    /// <summary>Whatever changed on the other pages counts here too.</summary>
    protected override void OnOpen() => _levelInfoSection.Init();
}

/// <summary>Something that is still to come.</summary>
public sealed class MainWindowLockScreen : MainWindowBaseScreen
{
    public override string GetUnlockText() => "Soon";

    public override bool IsUnlocked() => false;
}
