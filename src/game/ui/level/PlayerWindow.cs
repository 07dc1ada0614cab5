namespace Korvel.Vosk;

/// <summary>What the player sees of the own unit during a level: health, weapons, and the button that reloads.</summary>
[ScriptType]
public sealed class PlayerWindow : ParameterlessWindow
{
    const float FirstRun = 2;

    [Authored] PlayerAmmoView _ammoView = null!;
    [Authored] PlayerHealthView _ammoHealth = null!;
    [Authored] ReloadButton _reloadButton = null!;

    public override int ZOrder => -1;

    /// <summary>Seconds from when it is shown until its plates come.</summary>
    [NotForScripts]
    public float PlatesDelay => _ammoHealth.GetComponent<Appearance>()!.Delay;

    public PlayerAmmoView Ammo => _ammoView;

    public PlayerHealthView Health => _ammoHealth;

    public ReloadButton ReloadButton => _reloadButton;

    /// <summary>A level begins. Its first seconds belong to the run to the first cover; then the plates come in from below.</summary>
    public void InitWeapons(List<WeaponData> weapons, EnumUnitEquipmentSlot current)
    {
        _ammoView.Init(weapons, current);
        ComeAfter(FirstRun);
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

    /// <summary>Lets the button for reloading make way for the bar that shows it.</summary>
    protected override void OnShowed()
    {
        _ammoHealth.ResetBack();
        _ammoView.OnHideReload.RemoveAll();
        _ammoView.OnHideReload.Add(_reloadButton.Show);
        _ammoView.OnShowReload.RemoveAll();
        _ammoView.OnShowReload.Add(_reloadButton.Hide);
    }

    protected override void OnInit() => _ammoView.CanReloadChanged += _reloadButton.SetUseful;

    protected override void OnHidden() => ComeAfter(0);

    void ComeAfter(float seconds)
    {
        foreach (var plate in new Component[] { _ammoView, _ammoHealth })
            plate.GetComponent<Appearance>()!.Delay = seconds;
    }
}

public sealed class ReloadButton : Component
{
    /// <summary>Of the kinds of reloading only this one has a button.</summary>
    const int ByButton = 2;

    [Authored] Button _button = null!;
    [Authored] CanvasGroup _canvasGroup = null!;

    bool _isShown = true, _isUseful = true;

    public void Show() => Refresh(_isShown = true, _isUseful);

    public void Hide() => Refresh(_isShown = false, _isUseful);

    /// <summary>Sets whether there is anything to press: with a full magazine there is not.</summary>
    public void SetUseful(bool isUseful) => Refresh(_isShown, _isUseful = isUseful);

    void Refresh(bool isShown, bool isUseful) => _button.Object.SetActive(isShown && isUseful);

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
