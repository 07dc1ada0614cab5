namespace Korvel.Vosk;

/// <summary>The strip of the player's weapons, a button each, and the bar that runs while one is reloaded.</summary>
public sealed class PlayerAmmoView : Component
{
    [Authored] RectTransform _container = null!;
    [Authored] WeaponItemView _itemTemplate = null!;
    [Authored] SceneObject _reloadContainer = null!;
    [Authored] Image _reloadProgress = null!;

    const float Nod = 1.12f, NodSeconds = 0.25f;

    readonly Dictionary<EnumUnitEquipmentSlot, WeaponItemView> _weaponViews = [];
    WeaponItemView? _currentWeapon;

    public Signal OnShowReload { get; } = new();

    public Signal OnHideReload { get; } = new();

    /// <summary>Whether the weapon in the hand could take more.</summary>
    public event Action<bool>? CanReloadChanged;

    /// <summary>No weapons are no error; otherwise the slot must be that of one of them.</summary>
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
            TellWhetherFull();
        }
        HideReload();
    }

    public bool Shows(EnumUnitEquipmentSlot slot, ProtoWeapon? weapon) => _weaponViews.TryGetValue(slot, out var view) && view.Data.Item.Conf == weapon;

    /// <param name="magazine">How many there can be; 0: as before.</param>
    public void SetActiveCount(EnumUnitEquipmentSlot slot, int count, int magazine = 0)
    {
        if (_weaponViews.TryGetValue(slot, out var view))
            view.SetActiveCount(count, magazine);
        TellWhetherFull();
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
        TellWhetherFull();
    }

    /// <summary>Sets whether a tap changes the weapon.</summary>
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

    /// <summary>Whoever wants to shoot meanwhile is told by the bar why he has to wait.</summary>
    protected override void OnUpdate()
    {
        if (!_reloadContainer.ActiveSelf || !Pointer.Current.WentDown)
            return;
        var bar = _reloadContainer.Transform;
        Tweens.KillAll(this, complete: true);
        Tweens.Float(Nod, 1, NodSeconds, size => bar.LocalScale = new(size)).Eased(Ease.OutCubic).OwnedBy(this);
    }

    void EndReload()
    {
        _reloadContainer.SetActive(false);
        foreach (var view in _weaponViews.Values)
            view.SetReloading(false);
    }

    /// <summary>The bar lies over the chosen weapon, wherever that stands in the strip.</summary>
    void CoverCurrent()
    {
        var (bar, weapon) = ((RectTransform)_reloadContainer.Transform, (RectTransform)_currentWeapon!.Transform);
        bar.Size = weapon.Size;
        bar.Position = weapon.ToWorldPoint(new(weapon.Rect.Center, 0)) - new Vector3(bar.Rect.Center, 0);
    }

    void TellWhetherFull()
    {
        if (_currentWeapon.IsAlive())
            CanReloadChanged?.Invoke(!_currentWeapon.IsFull);
    }
}
