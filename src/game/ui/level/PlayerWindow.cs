namespace Korvel.Vosk;

/// <summary>Shows the player's health and weapons during a fight, and the reload button.</summary>
[ScriptType]
public sealed class PlayerWindow : ParameterlessWindow
{
    const float FirstRunSeconds = 2;

    [Authored] PlayerAmmoView _ammoView = null!;
    [Authored] PlayerHealthView _ammoHealth = null!;
    [Authored] ReloadButton _reloadButton = null!;

    public override int ZOrder => -1;

    /// <summary>Seconds from the opening of the window until health and weapons appear.</summary>
    [NotForScripts]
    public float PlatesDelay => _ammoHealth.GetComponent<Appearance>()!.Delay;

    public PlayerAmmoView Ammo => _ammoView;

    public PlayerHealthView Health => _ammoHealth;

    public ReloadButton ReloadButton => _reloadButton;

    public void InitWeapons(List<WeaponData> weapons, EnumUnitEquipmentSlot current)
    {
        _ammoView.Init(weapons, current);
        if (!IsVisible())
            SetPlatesDelay(FirstRunSeconds);        // until the player has run to his first cover
    }

    public void SetWeaponsButtonsActive(bool value) => _ammoView.SetButtonsActive(value);

    public void ShowWeapons() => _ammoView.Object.SetActive(true);

    public void HideWeapons() => _ammoView.Object.SetActive(false);

    public bool IsWeaponsVisible() => _ammoView.Object.ActiveSelf;

    public void Reset()
    {
        _ammoHealth.Reset();
        _ammoView.Clear();
    }

    protected override void OnShowed()
    {
        _ammoHealth.ResetBack();
        _ammoView.OnHideReload.RemoveAll();
        _ammoView.OnHideReload.Add(_reloadButton.Show);
        _ammoView.OnShowReload.RemoveAll();
        _ammoView.OnShowReload.Add(_reloadButton.Hide);
    }

    protected override void OnInit() => _ammoView.CanReloadChanged += _reloadButton.SetUseful;

    protected override void OnHidden() => SetPlatesDelay(0);

    void SetPlatesDelay(float seconds)
    {
        foreach (var plate in new Component[] { _ammoView, _ammoHealth })
            plate.GetComponent<Appearance>()!.Delay = seconds;
    }
}

public sealed class ReloadButton : Component
{
    /// <summary>Value of <see cref="RemoteConfigs.RELOAD_TYPE"/> with which the game has a reload button.</summary>
    const int ByButton = 2;

    [Authored] Button _button = null!;
    [Authored] CanvasGroup _canvasGroup = null!;

    bool _isShown = true, _isUseful = true;

    public void Show()
    {
        _isShown = true;
        Refresh();
    }

    public void Hide()
    {
        _isShown = false;
        Refresh();
    }

    /// <summary>Sets whether the weapon in hand can be reloaded. If not, the button is hidden.</summary>
    public void SetUseful(bool isUseful)
    {
        _isUseful = isUseful;
        Refresh();
    }

    void Refresh() => _button.Object.SetActive(_isShown && _isUseful);

    protected override void OnFirstRun()
    {
        if (G.RemoteConfigs.GetValue(RemoteConfigs.RELOAD_TYPE)!.LongValue != ByButton)
        {
            _canvasGroup.Alpha = 0;
            _canvasGroup.BlocksPointer = false;
            return;
        }
        _button.Clicked.RemoveAll();
        _button.Clicked.Add(() => GameEventsService.MakeEvent("Weapon_Reloading"));
    }
}
