namespace Korvel.Vosk;

public sealed class MainWindowOperationsScreen : MainWindowBaseScreen
{
    [Authored] OperationsSection _operations = null!;

    /// <summary>Number of completed levels that unlocks the page.</summary>
    [Authored] int _requiredLevels = 8;

    public OperationsSection Operations => _operations;

    public override string GetUnlockText() => $"{Localization.Translate("UnlockAt")} {_requiredLevels}";

    public override bool IsUnlocked() => Save.Progress.GetCompletedLevels() >= _requiredLevels;

    protected override void OnInit() => _operations.Init();

    protected override void OnOpen()
    {
        G.Metrics.AddEvent("UI", "MISSIONS", "Opened");
        _operations.Refresh();
        _operations.PreparePictures();
    }

    protected override void UpdateLocalization() => _operations.Refresh();
}
