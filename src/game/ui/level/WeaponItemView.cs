using System.Globalization;

namespace Korvel.Vosk;

/// <summary>One weapon of the strip: what it looks like, what is left in it, and whether it is in the hand.</summary>
public sealed class WeaponItemView : Component
{
    [Authored] Image _icon = null!;
    [Authored] Button _button = null!;
    [Authored] Label _bulletCounter = null!;
    [Authored] SceneObject _numbersView = null!, _infinityView = null!;
    [Authored] Image _colorAttributeTemplate = null!;
    [Authored] Transform _colorContainer = null!;
    [Authored] SceneObject _highlight = null!;

    bool _isInfinityView, _needSendEvent = true;

    public event Action<WeaponItemView>? OnClick;

    public WeaponData Data { get; private set; } = null!;

    /// <param name="count">−1 never runs out.</param>
    public void Init(string icon_path, int count, List<EnumColorMarkType> enumColorMarkTypes, WeaponData data)
    {
        _icon.Sprite = Assets.Load<Sprite>(icon_path);
        _isInfinityView |= count == -1;
        _numbersView.SetActive(!_isInfinityView);
        _infinityView.SetActive(_isInfinityView);
        if (!_isInfinityView)
            SetActiveCount(count);
        Data = data;
        foreach (var mark in enumColorMarkTypes)
            SetColor(Assets.Create(_colorAttributeTemplate, _colorContainer), mark);
    }

    public void SetActiveCount(int count) => _bulletCounter.Text = count.ToString(CultureInfo.InvariantCulture);

    public void SetActive(bool isActive) => _highlight.SetActive(isActive);

    public void SetEventActive(bool isActive) => _needSendEvent = isActive;

    public void SetColor(Image colorImage, EnumColorMarkType enumColorMarkType)
    {
        colorImage.Object.SetActive(enumColorMarkType != EnumColorMarkType.NONE);
        colorImage.Color = EquipmentExtension.GetColorByColorMark(enumColorMarkType);
    }

    protected override void OnFirstRun() => _button.Clicked.Add(OnButtonClick);

    void OnButtonClick()
    {
        if (!_needSendEvent)
            return;
        OnClick?.Invoke(this);
        Sound.Play("weapon_change");
        GameEventsService.MakeEvent("Player_ChangeWeapon", (int)Data.EquipmentSlot);
    }
}
