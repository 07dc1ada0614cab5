using System.Globalization;

namespace Korvel.Vosk;

/// <summary>A weapon's button, with the number of bullets left. The button of the weapon in hand is wider.</summary>
public sealed class WeaponItemView : Component
{
    const float Shot = 1.12f, ShotSeconds = 0.08f, FewLeft = 0.25f, Shake = 6, ShakeSeconds = 0.18f, Faint = 0.3f;

    [Authored] Image _icon = null!;
    [Authored] Button _button = null!;
    [Authored] Label _bulletCounter = null!;
    [Authored] Label? _magazine;
    [Authored] SceneObject _numbersView = null!, _infinityView = null!;
    [Authored] Image _colorAttributeTemplate = null!;
    [Authored] Transform _colorContainer = null!;
    [Authored] SceneObject _highlight = null!;

    /// <summary>Reminds the player to reload this weapon. Visible while its magazine is not full and the player holds another weapon.</summary>
    [Authored] SceneObject _waits = null!;
    [Authored] float _width = 236, _chosenWidth = 356;

    bool _isInfinityView, _needSendEvent = true, _isReloading;
    int _count, _most;
    Tween? _motion;

    public event Action<WeaponItemView>? OnClick;

    public WeaponData Data { get; private set; } = null!;

    public bool IsFull => _isInfinityView || _count >= _most;

    /// <param name="count">Bullets in the magazine, or -1 if the weapon never runs out.</param>
    public void Init(string icon_path, int count, List<EnumColorMarkType> enumColorMarkTypes, WeaponData data)
    {
        _icon.Sprite = Assets.Load<Sprite>(icon_path);
        _isInfinityView |= count == -1;
        SetMagazine(data is { Ammo: > 0 } ? data.Ammo : count);
        if (!_isInfinityView)
            Write(count);
        ShowCounts();
        Data = data!;
        foreach (var mark in enumColorMarkTypes)
            SetColor(Assets.Create(_colorAttributeTemplate, _colorContainer), mark);
    }

    /// <summary>Shows how many bullets are left. The button shakes after the last one.</summary>
    public void SetActiveCount(int count, int magazine = 0)
    {
        int before = _count;
        if (magazine > 0)
            SetMagazine(magazine);
        Write(count);
        if (count >= before)
            return;
        _motion?.Kill(complete: true);
        var number = _bulletCounter.Transform;
        if (count > 0)
            _motion = Tweens.Float(Shot, 1, ShotSeconds, size => number.LocalScale = new(size)).OwnedBy(this);
        else
            _motion = Tweens.Float(0, 1, ShakeSeconds, part => _highlight.Transform.LocalPosition = new(Shake * MathF.Sin(part * 6 * MathF.PI), 0, 0)).OwnedBy(this);
    }

    public void SetActive(bool isActive)
    {
        _highlight.SetActive(isActive);
        ShowNeedsReload();
        var rect = (RectTransform)Transform;
        rect.SizeDelta = rect.SizeDelta with { X = isActive ? _chosenWidth : _width };
        Transform.Parent?.GetComponent<LayoutGroup>()?.Arrange();
    }

    /// <summary>Hides the numbers while the weapon is reloaded, because the reload bar takes their place.</summary>
    public void SetReloading(bool isReloading)
    {
        _isReloading = isReloading;
        ShowCounts();
    }

    public void SetEventActive(bool isActive) => _needSendEvent = isActive;

    public void SetColor(Image colorImage, EnumColorMarkType enumColorMarkType)
    {
        colorImage.Object.SetActive(enumColorMarkType != EnumColorMarkType.NONE);
        colorImage.Color = EquipmentExtension.GetColorByColorMark(enumColorMarkType);
        colorImage.Sprite = EquipmentExtension.GetSignByColorMark(enumColorMarkType);
    }

    protected override void OnFirstRun() => _button.Clicked.Add(OnButtonClick);

    void SetMagazine(int most)
    {
        _most = most;
        if (_magazine.IsAlive())
            _magazine.Text = _isInfinityView ? "" : $"/ {_most}";
    }

    void Write(int count)
    {
        _count = count;
        _bulletCounter.Text = count.ToString(CultureInfo.InvariantCulture);
        _bulletCounter.Color = count <= _most * FewLeft ? Shades.One("danger") : Color.White;
        ShowNeedsReload();
    }

    void ShowNeedsReload() => _waits.SetActive(!_highlight.ActiveSelf && !IsFull);

    void ShowCounts()
    {
        _numbersView.SetActive(!_isInfinityView && !_isReloading);
        _infinityView.SetActive(_isInfinityView && !_isReloading);
        _colorContainer.Object.SetActive(!_isReloading);
        _magazine.OrNull()?.Object.SetActive(!_isReloading);
        _icon.Color = _icon.Color.WithAlpha(_isReloading ? Faint : 1);
    }

    void OnButtonClick()
    {
        if (!_needSendEvent)
            return;
        OnClick?.Invoke(this);
        Sound.Play("weapon_change");
        GameEventsService.MakeEvent("Player_ChangeWeapon", (int)Data.EquipmentSlot);
    }
}
