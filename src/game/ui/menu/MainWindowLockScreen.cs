namespace Korvel.Vosk;

/// <summary>Something that is still to come.</summary>
public sealed class MainWindowLockScreen : MainWindowBaseScreen
{
    public override string GetUnlockText() => "Soon";

    public override bool IsUnlocked() => false;
}
