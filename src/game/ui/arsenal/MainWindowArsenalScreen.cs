namespace Korvel.Vosk;

/// <summary>The arsenal page. It is locked during the first levels.</summary>
public sealed class MainWindowArsenalScreen : MainWindowBaseScreen
{
    [Authored] ArsenalSection _arsenal = null!;
    [Authored] int _requiredLevels = 8;

    public ArsenalSection Arsenal => _arsenal;

    public override string GetUnlockText() => $"{Localization.Translate("UnlockAt")} {_requiredLevels}";

    public override bool IsUnlocked() => Save.Progress.GetCompletedLevels() >= _requiredLevels;

    public override bool IsAvailable() => IsUnlocked() && _arsenal.NeedAvailableMark();

    protected override void OnInit()
    {
        _arsenal.Init();
        _arsenal.SetOpen(false);
    }

    protected override void OnOpen()
    {
        G.Metrics.AddEvent("UI", "open_armory");
        _arsenal.SetOpen(true);
    }

    protected override void OnClose() => _arsenal.SetOpen(false);

    protected override void OnDispose() => _arsenal.Dispose();

    protected override void UpdateLocalization() => _arsenal.UpdateLocalization();
}
