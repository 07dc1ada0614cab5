namespace Korvel.Vosk;

/// <summary>Contains the icons and health bars of units that help the player.</summary>
public sealed class HeroViewWindow : ParameterlessWindow
{
    [AuthoredRecord]
    public sealed class PartyColors
    {
        [Authored] public EnumParty Party;
        [Authored] public Color Color1, Color2;
    }

    [Authored] PartyColors[] _partyColors = [];

    readonly List<HeroView> _views = [];
    bool _isVisible;

    public HeroView CreateView(string path)
    {
        var view = Assets.Create<HeroView>(path, Transform);
        view.Init();
        _views.Add(view);
        return view;
    }

    public void DeleteAll()
    {
        foreach (var view in _views)
            if (view.IsAlive())
                Destroy(view.Object);
        _views.Clear();
    }

    public void HideAll() => SetAllVisible(false);

    public void ShowAll() => SetAllVisible(true);

    /// <summary>Whether the icons and health bars are switched on.</summary>
    public bool IsAllVisible() => _isVisible;

    void SetAllVisible(bool isVisible)
    {
        _isVisible = isVisible;
        _views.RemoveAll(static view => !view.IsAlive());
        _views.ForEach(view => view.Object.SetActive(isVisible));
    }

    public PartyColors? GetColorsForParty(EnumParty party) => Array.Find(_partyColors, colors => colors.Party == party);
}

public sealed class HeroView : Component
{
    [Authored] Image _icon = null!;
    [Authored] ResourceBar _healthBar = null!, _manaBar = null!;

    RectTransform _rect = null!;

    public ResourceBar HealthBar => _healthBar;

    public ResourceBar ManaBar => _manaBar;

    public void Init() => _rect = (RectTransform)Transform;

    public void SetIcon(string path) => _icon.Sprite = Assets.Load<Sprite>(path);

    /// <summary>Moves the icon and the health bar to their unit, but not beyond the left or right edge of the screen.</summary>
    public void SetPosition(Vector3 worldPosition, Vector3 offset)
    {
        const float edge = 28;
        var point = UI.Canvas.FindPlaceForSign(worldPosition) + offset;
        float most = (UI.Canvas.Size.X - _rect.Rect.Width) / 2 - edge;
        _rect.AnchoredPosition = new(Math.Clamp(point.X, -most, most), point.Y);
    }

    public void Show() => Object.SetActive(true);

    public void Hide() => Object.SetActive(false);
}

/// <summary>A health bar. For a moment, it also shows how much health was just lost.</summary>
public sealed class ResourceBar : Component
{
    const float Least = 0.005f;

    [Authored] Image _instantBar = null!, _backBar = null!;
    [Authored] float _backBarDelay, _backBarSpeed;

    Tween? _updateBackBar;

    public void UpdateResource(float normalizedHealth)
    {
        _instantBar.FillAmount = normalizedHealth;
        _updateBackBar?.Kill();
        _updateBackBar = Tweens.Float(() => _backBar.FillAmount, value => _backBar.FillAmount = value, normalizedHealth, _backBarSpeed)
            .Delayed(_backBarDelay).OwnedBy(this);
    }

    /// <summary>Shows the unit's health, from 0 to 1. Ignores tiny changes, because each change restarts an animation.</summary>
    public void Follow(float part)
    {
        part = Math.Clamp(part, 0, 1);
        bool isNoticeable = MathF.Abs(part - _instantBar.FillAmount) > Least;
        bool isNewlyEmpty = part == 0 && _instantBar.FillAmount > 0;
        if (isNoticeable || isNewlyEmpty)
            UpdateResource(part);
    }

    public void SetColor(EnumParty party)
    {
        if (UI.GetOrCreate<HeroViewWindow>().GetColorsForParty(party) is { } colors)
            _instantBar.Color = colors.Color1;
    }
}
