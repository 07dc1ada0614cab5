namespace Korvel.Vosk;

/// <summary>Takes the place of a page that does not exist yet.</summary>
public sealed class MainWindowLockScreen : MainWindowBaseScreen
{
    public override string GetUnlockText() => "Soon";

    public override bool IsUnlocked() => false;
}
