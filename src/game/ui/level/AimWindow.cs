namespace Korvel.Vosk;

/// <summary>Lets the player aim while he holds a finger down. The weapon fires on release.</summary>
[ScriptType]
public sealed class AimWindow : ParameterlessWindow
{
    /// <summary>Canvas units by which the lower arrow is moved down. Not the height of a banner, in spite of the name.</summary>
    const float BANNER_HEIGHT = 150;

    [Authored] Button _aimCloseButton = null!;
    [Authored] SceneObject _aimButton = null!, _panel = null!, _panelContainer = null!;
    [Authored] SceneObject _autoMoveTop = null!, _autoMoveRight = null!, _autoMoveBottom = null!, _autoMoveLeft = null!;
    [Authored] List<TutorialView> _tutorials = [];
    [Authored] SceneObject _aimingView = null!, _defaultView = null!;
    [Authored] Image _crosshair = null!;
    [Authored] IconChanger _iconChanger = null!;

    public void ShowAiming() => _aimingView.SetActive(true);

    public void HideAiming() => _aimingView.SetActive(false);

    public void ShowDefault() => _defaultView.SetActive(true);

    public void HideDefault() => _defaultView.SetActive(false);

    public void ShowAimPanel() => _panel.SetActive(true);

    public void HideAimPanel() => _panel.SetActive(false);

    public void ShowAimButton() => _aimButton.SetActive(true);

    public void HideAimButton() => _aimButton.SetActive(false);

    public void SetVisibleAutoMoveTop(bool state) => _autoMoveTop.SetActive(state);

    public void SetVisibleAutoMoveRight(bool state) => _autoMoveRight.SetActive(state);

    public void SetVisibleAutoMoveBottom(bool state) => _autoMoveBottom.SetActive(state);

    public void SetVisibleAutoMoveLeft(bool state) => _autoMoveLeft.SetActive(state);

    /// <summary>Shows the lessons that fit the number of completed levels, and hides all others.</summary>
    public void ShowTutors()
    {
        int completed = Save.Progress.GetCompletedLevels();
        foreach (var hint in _tutorials)
            hint.View.SetActive(hint.IsFor(completed));
    }

    public void HideTutors() => _tutorials.ForEach(static hint => hint.View.SetActive(false));

    public void SetCrossHair(string path) => _crosshair.Sprite = Assets.Load<Sprite>(path);

    public void SetCrossHairColor(Color color) => _crosshair.Color = color;

    public void ChangeAimButtonIcon(string path) => _iconChanger.SetIcon(path);

    protected override void OnInit()
    {
        var listener = _panelContainer.AddComponent<PointerListener>();
        listener.Released += pixel => GameEventsService.MakeEvent(IsOnCloseButton(pixel) ? "Weapon_CloseCombat" : "Weapon_CombatFire");
        listener.Pressed += _ => GameEventsService.MakeEvent("Weapon_EnterCombat");
        _aimCloseButton.Clicked.Add(() => GameEventsService.MakeEvent("Weapon_CloseCombat"));
        HideAiming();
        HideAimPanel();
    }

    protected override void OnShowed()
    {
        HideTutors();
        ((RectTransform)_autoMoveBottom.Transform).AnchoredPosition = new(0, -BANNER_HEIGHT);
    }

    bool IsOnCloseButton(Vector2 pixel)
    {
        for (var at = Pointer.Find(pixel)?.Transform; at is not null; at = at.Parent)
            if (at == _aimCloseButton.Transform)
                return true;
        return false;
    }
}

/// <summary>A lesson for players who have completed between MinLevel and MaxLevel levels. A MaxLevel of -1 means no upper limit.</summary>
[AuthoredRecord]
public sealed class TutorialView
{
    [Authored] public SceneObject View = null!;
    [Authored] public int MinLevel, MaxLevel = -1;

    public bool IsFor(int completedLevels)
    {
        int last = MaxLevel == -1 ? int.MaxValue : MaxLevel;
        return MinLevel <= completedLevels && completedLevels <= last;
    }
}
