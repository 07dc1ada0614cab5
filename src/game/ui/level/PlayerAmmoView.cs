namespace Korvel.Vosk;

/// <summary>Shows a button for each of the player's weapons, and a bar while one of them is reloaded.</summary>
public sealed class PlayerAmmoView : Component
{
    [Authored] RectTransform _container = null!;
    [Authored] WeaponItemView _itemTemplate = null!;
    [Authored] SceneObject _reloadContainer = null!;
    [Authored] Image _reloadProgress = null!;

    const float JumpSize = 1.12f, JumpSeconds = 0.25f;

    readonly Dictionary<EnumUnitEquipmentSlot, WeaponItemView> _weaponViews = [];
    WeaponItemView? _currentWeapon;

    public Signal OnShowReload { get; } = new();

    public Signal OnHideReload { get; } = new();

    /// <summary>Raised with true if the weapon in hand can be reloaded, and with false if its magazine is full.</summary>
    public event Action<bool>? CanReloadChanged;

    /// <param name="slot">Slot of the weapon that the player holds.</param>
    public void Init(List<WeaponData> weapons, EnumUnitEquipmentSlot slot)
    {
        Clear();
        for (int i = 0; i < weapons.Count; i++)
        {
            var data = weapons[i];
            var view = Assets.Create(_itemTemplate, _container);
            view.Name = $"WeaponItemView{i + 1}";
            var conf = (ProtoWeapon)data.Item.Conf!;
            view.Init(conf.button_icon, data.Ammo == -1 ? Numbers.ToInt32(conf.tech_stats.magazine) : data.Ammo, [data.Item.Color], data);
            view.OnClick += SelectWeapon;
            view.SetActive(false);
            _weaponViews.Add(data.EquipmentSlot, view);
        }
        if (weapons.Count > 0)
        {
            _currentWeapon = _weaponViews[slot];
            _currentWeapon.SetActive(true);
            ReportCanReload();
        }
        HideReload();
    }

    public bool Shows(EnumUnitEquipmentSlot slot, ProtoWeapon? weapon) => _weaponViews.TryGetValue(slot, out var view) && view.Data.Item.Conf == weapon;

    /// <param name="magazine">Size of the magazine, or 0 if it has not changed.</param>
    public void SetActiveCount(EnumUnitEquipmentSlot slot, int count, int magazine = 0)
    {
        if (_weaponViews.TryGetValue(slot, out var view))
            view.SetActiveCount(count, magazine);
        ReportCanReload();
    }

    public void ShowReload()
    {
        _reloadContainer.SetActive(true);
        _reloadProgress.FillAmount = 0;
        if (_currentWeapon.IsAlive())
        {
            _currentWeapon.SetReloading(true);
            CoverCurrent();
        }
        OnShowReload.Raise();
    }

    public void SetReloadProgress(float progress) => _reloadProgress.FillAmount = progress;

    public void HideReload()
    {
        EndReload();
        _reloadProgress.FillAmount = 1;
        OnHideReload.Raise();
    }

    public void SelectWeapon(WeaponItemView weapon)
    {
        _currentWeapon = weapon;
        foreach (var view in _weaponViews.Values)
            view.SetActive(view == weapon);
        EndReload();
        ReportCanReload();
    }

    /// <summary>Sets whether the player can switch to another weapon by tapping its button.</summary>
    public void SetButtonsActive(bool value)
    {
        foreach (var view in _weaponViews.Values)
            view.SetEventActive(value);
    }

    public void Clear()
    {
        _container.DestroyChilds();
        _weaponViews.Clear();
        _currentWeapon = null;
    }

    /// <summary>Makes the reload bar larger for a moment when the player tries to shoot.</summary>
    protected override void OnUpdate()
    {
        if (!_reloadContainer.ActiveSelf || !Pointer.Current.WentDown)
            return;
        var bar = _reloadContainer.Transform;
        Tweens.KillAll(this, complete: true);
        Tweens.Float(JumpSize, 1, JumpSeconds, size => bar.LocalScale = new(size)).Eased(Ease.OutCubic).OwnedBy(this);
    }

    void EndReload()
    {
        _reloadContainer.SetActive(false);
        foreach (var view in _weaponViews.Values)
            view.SetReloading(false);
    }

    /// <summary>Moves the reload bar over the button of the current weapon.</summary>
    void CoverCurrent()
    {
        var bar = (RectTransform)_reloadContainer.Transform;
        var weapon = (RectTransform)_currentWeapon!.Transform;
        bar.Size = weapon.Size;
        bar.Position = weapon.ToWorldPoint(new(weapon.Rect.Center, 0)) - new Vector3(bar.Rect.Center, 0);
    }

    void ReportCanReload()
    {
        if (_currentWeapon.IsAlive())
            CanReloadChanged?.Invoke(!_currentWeapon.IsFull);
    }
}
