using Korvel.Vosk.Advertising;

namespace Korvel.Vosk;

/// <summary>The pause button of a level, and the panel that it opens.</summary>
[ScriptType]
public sealed class LevelPauseWindow : ParameterlessWindow
{
    [Authored] Button _pauseButton = null!;
    [Authored] LevelPausePanel _pausePanel = null!;

    public override int ZOrder => -10;

    public override Button ClosingButton => _pausePanel.IsOpen ? _pausePanel.ClosingButton : _pauseButton;

    public void HideMapButton() => _pausePanel.HideButtons();

    /// <summary>Lets the player leave the fight without confirming it. Called after a victory.</summary>
    public void LeaveUnasked() => _pausePanel.IsWon = true;

    protected override void OnInit()
    {
        _pauseButton.Clicked.Add(_pausePanel.Open);
        _pausePanel.Close();
        _pausePanel.OnClickGoMain += OnClickGoMainButton;
    }

    /// <summary>Closes the panel, because the game is frozen as long as the panel is open.</summary>
    protected override void OnHidden()
    {
        if (_pausePanel.IsOpen)
            _pausePanel.Close();
        _pausePanel.IsWon = false;
    }

    /// <summary>Pauses the game when the player switches to another program.</summary>
    protected override void OnUpdate()
    {
        if (!Host.Current.HasFocus && !_pausePanel.IsOpen)
            Pointer.Current.Tap((RectTransform)_pauseButton.Transform);
    }

    void OnClickGoMainButton(int screen)
    {
        _pausePanel.Close();
        GameEventsService.MakeEvent("LevelPauseWnd_GoMenuClick", screen);
        Ads.ShowLevelExitInter();
    }
}

public sealed class LevelPausePanel : Component
{
    const int Map = 1, Shop = 0;
    const float LevelRow = 166;

    [Authored] Toggle _soundBox = null!, _vibrationBox = null!;
    [Authored] Button _goMapButton = null!, _goShopButton = null!, _closeButton = null!;

    /// <summary>Shows the current level. Hidden in fights outside of the campaign.</summary>
    [Authored] LevelInfoView _level = null!;

    /// <summary>Raised when the player leaves the fight. The argument is the page of the menu that he wants to see.</summary>
    public event Action<int>? OnClickGoMain;

    public event Action? OnClose;

    public bool IsOpen => Object.ActiveSelf;

    public Button ClosingButton => _closeButton;

    public bool IsWon { get; set; }

    public void Open()
    {
        G.SetPause(true);
        _soundBox.SetSilently(GameSettings.SoundIsActive);
        _vibrationBox.SetSilently(GameSettings.VibrationIsActive);
        _goShopButton.Object.SetActive(_goMapButton.Object.ActiveSelf && MainWindow.IsPageOpen<MainWindowArsenalScreen>());
        var (map, shop) = ((RectTransform)_goMapButton.Transform, (RectTransform)_goShopButton.Transform);
        map.AnchoredPosition = map.AnchoredPosition with { X = shop.Object.ActiveSelf ? -shop.AnchoredPosition.X : 0 };     // centered if the shop button is hidden
        WindowsHelper.ShowDestination(_goMapButton, UI.IsShowed<OperationWindow>());
        Object.SetActive(true);
        ShowLevel();
    }

    public void Close()
    {
        G.SetPause(false);
        Object.SetActive(false);
        OnClose?.Invoke();
    }

    public void HideButtons()
    {
        _goMapButton.Object.SetActive(false);
        _goShopButton.Object.SetActive(false);
    }

    void ShowLevel()
    {
        var level = UI.IsShowed<OperationWindow>() ? null : G.TaskTracker.Level;
        var location = level == null ? null : WorldNavigator.GetLocationOf(level.Conf);
        CardRows.SetRowActive((RectTransform)_level.Transform, location != null, LevelRow);
        if (location != null)
            _level.Init(Save.Progress.EnsureLocation(location.id), level!);
    }

    protected override void OnFirstRun()
    {
        _soundBox.Changed.Add(_ => GameSettings.SoundToggle());
        CardRows.BeginVibration(_vibrationBox, 116);
        _goMapButton.Clicked.Add(() => AskToLeave(Map));
        _goShopButton.Clicked.Add(() => AskToLeave(Shop));
        _closeButton.Clicked.Add(Close);
    }

    /// <summary>Leaves the fight. The player has to confirm this, unless he has won.</summary>
    void AskToLeave(int screen)
    {
        if (IsWon)
            OnClickGoMain?.Invoke(screen);
        else
            WindowsHelper.ShowConfirmationWindow("Pause/Leave", () => OnClickGoMain?.Invoke(screen));
    }
}
