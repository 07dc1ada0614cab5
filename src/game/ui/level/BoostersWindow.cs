using quill;

namespace Korvel.Vosk;

/// <summary>The player's buttons for abilities and boosters in a fight. Scripts react to the taps.</summary>
[ScriptType]
public sealed class BoostersWindow : ParameterlessWindow
{
    readonly List<BoosterView> _boosters = [];

    [Authored] RectTransform _buttonsContainer = null!;
    [Authored] BoosterView _boosterViewTemplate = null!;
    [Authored] SceneObject _charge = null!;
    [Authored] Image _chargeBar = null!;
    [Authored] Label _chargeText = null!;

    [Authored] CanvasGroup _buttonsGroup = null!, _chargeGroup = null!;

    /// <summary>The buttons of boosters, but not those of abilities.</summary>
    [Authored] CanvasGroup _supplies = null!;

    const float AimingAlpha = 0.12f;

    /// <summary>Opacity of the buttons while an enemy strikes from close by: the player can see the enemy behind them.</summary>
    const float StrikeAlpha = 0.35f;

    /// <summary>Seconds for which the player has to aim before the buttons fade.</summary>
    const float ShortTouch = 0.15f;
    const float FadeSeconds = 0.2f, ReturnSeconds = 0.06f;

    /// <summary>The buttons appear this many seconds after the player's health and weapons.</summary>
    const float ExtraDelay = 0.2f;

    int _shownCharge = -1;
    float _aimingSeconds;
    bool _isStrike;

    public BoosterView AddBoosterView(ProtoAbility config)
    {
        var view = Assets.Create(_boosterViewTemplate, _buttonsContainer);
        view.Init(config);
        view.Object.Name = "BoosterView_" + config.name;
        _boosters.Add(view);
        return view;
    }

    public void HideBoosters() => _boosters.ForEach(static view => view.Object.SetActive(false));

    /// <summary>Returns how far an area has to move so that it does not cover the buttons.</summary>
    /// <param name="area">The area in canvas units.</param>
    [NotForScripts]
    public Vector2 FindWayBeside(Rect area)
    {
        float left = float.MaxValue, low = float.MaxValue, top = float.MinValue;
        foreach (var view in _boosters)
            if (view.Object.ActiveInScene && view.Transform.Parent == _buttonsContainer)
            {
                var button = (RectTransform)view.Transform;
                var corner = button.ToWorldPoint(new(button.Rect.X, button.Rect.Y, 0));
                left = MathF.Min(left, corner.X);
                low = MathF.Min(low, corner.Y);
                top = MathF.Max(top, corner.Y + button.Height);
            }
        if (area.Right <= left || area.Y >= top || area.Top <= low)
            return default;
        return area.Right - left < top - area.Y ? new(left - area.Right, 0) : new(0, top - area.Y);
    }

    /// <summary>Shows how much charge the player has. Abilities that need more show their cost in red.</summary>
    public void ShowCharge(int charge, int most)
    {
        if (charge == _shownCharge)
            return;
        _shownCharge = charge;
        _charge.SetActive(true);
        _chargeBar.FillAmount = most > 0 ? (float)charge / most : 0;
        _chargeText.Text = $"{charge}";
        _boosters.ForEach(view => view.ShowWhetherEnough(charge));
    }

    /// <summary>Delays the buttons until the player's health and weapons have appeared.</summary>
    protected override void OnShowed()
    {
        float delay = (UI.GetWindow<PlayerWindow>()?.PlatesDelay ?? 0) + ExtraDelay;
        foreach (var group in new Component[] { _buttonsGroup, _chargeGroup, _supplies })
            group.GetComponent<Appearance>()!.Delay = delay;
    }

    /// <summary>Makes the buttons more transparent, so that an enemy behind them can be seen. Must be called in each frame of its strike.</summary>
    [NotForScripts]
    public void FadeForStrike() => _isStrike = true;

    /// <summary>Fades the buttons while the player aims or an enemy strikes, so that he can see enemies behind them.</summary>
    protected override void OnUpdate()
    {
        bool isAiming = UI.GetWindow<PointAimWindow>() is { IsAiming: true };
        _aimingSeconds = isAiming ? _aimingSeconds + Clock.UnscaledDeltaTime : 0;
        float step = (1 - AimingAlpha) * Clock.UnscaledDeltaTime;
        float goal = _isStrike ? StrikeAlpha : 1;
        if (_aimingSeconds > ShortTouch)
            goal = AimingAlpha;
        _isStrike = false;
        float alpha = _buttonsGroup.Alpha;
        alpha = alpha > goal ? MathF.Max(goal, alpha - step / FadeSeconds) : MathF.Min(goal, alpha + step / ReturnSeconds);
        _buttonsGroup.Alpha = _chargeGroup.Alpha = _supplies.Alpha = alpha;
    }
}

[ScriptType]
public sealed class BoosterView : Component
{
    const float DISABLED_ALPHA = 0.2f, DisabledIcon = 0.1f;

    [Authored] Button _button = null!;
    [Authored] Graphic _back = null!;
    [Authored] Image _icon = null!;

    /// <summary>An outline behind the icon. It stays visible while the button is dimmed.</summary>
    [Authored] Image _outline = null!;
    [Authored] Label _countText = null!, _costText = null!;
    [Authored] SceneObject _countTag = null!, _costTag = null!;
    [Authored] Image _costSign = null!;
    [Authored] BoosterCooldownView _cooldown = null!;
    [Authored] BoosterActiveView _active = null!;

    uint _configId;
    int _cost;
    float _startAlpha;

    public Transform transform => Transform;

    public void SetConfigId(uint configId) => _configId = configId;

    public void SetIcon(string iconPath) => _icon.Sprite = _outline.Sprite = Assets.Load<Sprite>(iconPath);

    public void SetCount(int count) => _countText.Text = $"{count}";

    /// <summary>Shows how much charge the ability costs.</summary>
    public void SetCost(int cost)
    {
        _cost = cost;
        _costText.Text = $"{cost}";
        _costTag.SetActive(true);
        _countTag.SetActive(false);
    }

    /// <summary>Shows the cost in red if the charge is too low.</summary>
    [NotForScripts]
    public void ShowWhetherEnough(int charge)
    {
        _costText.Shade = charge < _cost ? "red" : "mint";
        _costSign.Color = Shades.One(_costText.Shade);
    }

    /// <summary>Sets whether the button reacts to taps. This does not change how it looks.</summary>
    public void SetCanActive(bool can_active) => _button.Interactable = can_active;

    public void ShowCooldown()
    {
        _cooldown.Show();
        Disable();
    }

    public void SetCooldown(float progress) => _cooldown.SetCooldown(progress);

    public void HideCooldown()
    {
        _cooldown.Hide();
        Disable(false);
    }

    public void ShowActive() => _active.Show();

    public void SetActiveTimer(float progress) => _active.SetCooldown(progress);

    public void HideActive() => _active.Hide();

    public void Disable() => Disable(true);

    [NotForScripts]
    public void Disable(bool disabled)
    {
        _back.Color = _back.Color with { A = disabled ? DISABLED_ALPHA : _startAlpha };
        _icon.Color = _icon.Color with { A = disabled ? DisabledIcon : 1 };
    }

    [NotForScripts]
    public void Init(ProtoAbility config)
    {
        SetIcon(config.icon_button);
        SetConfigId(config.id);
        _startAlpha = _back.Color.A;
        _cooldown.Hide();
        _active.Hide();
        _button.Clicked.Add(OnButtonClick);
    }

    void OnButtonClick()
    {
        var view = Val.New(G.VM);
        view.SetObj(this, G.VM.types.ResolveNamedByPath(nameof(BoosterView)) as IType);
        GameEventsService.MakeEvent("BoosterActivated", Val.NewInt(G.VM, _configId), view);
    }
}

public class BoosterCooldownView : Component
{
    [Authored] Slider _filler = null!;
    [Authored] bool _isInverted;

    public void SetCooldown(float progress) => _filler.Value = _isInverted ? 1 - progress : progress;

    public void Show()
    {
        SetCooldown(0);
        Object.SetActive(true);
    }

    public void Hide() => Object.SetActive(false);
}

/// <summary>Shows how soon the effect of a booster ends.</summary>
public sealed class BoosterActiveView : BoosterCooldownView;
