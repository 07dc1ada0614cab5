using quill;

namespace Korvel.Vosk;

/// <summary>
/// What the player can use in a fight beside his weapons. Abilities share one charge, boosters are counted. Scripts say what a
/// tap does.
/// </summary>
[ScriptType]
public sealed class BoostersWindow : ParameterlessWindow
{
    readonly List<BoosterView> _boosters = [];

    [Authored] RectTransform _buttonsContainer = null!;
    [Authored] BoosterView _boosterViewTemplate = null!;
    [Authored] SceneObject _charge = null!;
    [Authored] Image _chargeBar = null!;
    [Authored] Label _chargeText = null!;

    /// <summary>The buttons, and the charge below them.</summary>
    [Authored] CanvasGroup _buttonsGroup = null!, _chargeGroup = null!;

    /// <summary>Where boosters stand: at the other edge.</summary>
    [Authored] CanvasGroup _supplies = null!;

    /// <summary>What is left of the buttons to see while a finger aims. A touch that is shorter changes nothing.</summary>
    const float Faint = 0.12f, ShortTouch = 0.15f;

    /// <summary>Seconds.</summary>
    const float Fades = 0.2f, Returns = 0.06f;

    /// <summary>Seconds after the player's plates below them.</summary>
    const float Behind = 0.2f;

    int _shownCharge = -1;
    float _aims;

    public BoosterView AddBoosterView(ProtoAbility config)
    {
        var view = Assets.Create(_boosterViewTemplate, _buttonsContainer);
        view.Init(config);
        view.Object.Name = "BoosterView_" + config.name;
        _boosters.Add(view);
        return view;
    }

    public void HideBoosters() => _boosters.ForEach(static view => view.Object.SetActive(false));

    /// <summary>The shortest way up or to the left for what would lie on the buttons at the right edge.</summary>
    /// <param name="area">On the canvas.</param>
    [NotForScripts]
    public Vector2 FindWayBeside(Rect area)
    {
        float left = float.MaxValue, low = float.MaxValue, top = float.MinValue;
        foreach (var view in _boosters)
            if (view.Object.ActiveInScene && view.Transform.Parent == _buttonsContainer)
            {
                var button = (RectTransform)view.Transform;
                var corner = button.ToWorldPoint(new(button.Rect.X, button.Rect.Y, 0));
                (left, low, top) = (MathF.Min(left, corner.X), MathF.Min(low, corner.Y), MathF.Max(top, corner.Y + button.Height));
            }
        if (area.Right <= left || area.Y >= top || area.Top <= low)
            return default;
        return area.Right - left < top - area.Y ? new(left - area.Right, 0) : new(0, top - area.Y);
    }

    /// <summary>Shows what all abilities draw from.</summary>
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

    /// <summary>Late when a level begins, at once when the fight goes on after an offer.</summary>
    protected override void OnShowed()
    {
        float delay = (UI.GetWindow<PlayerWindow>()?.PlatesDelay ?? 0) + Behind;
        foreach (var group in new Component[] { _buttonsGroup, _chargeGroup, _supplies })
            group.GetComponent<Appearance>()!.Delay = delay;
    }

    /// <summary>The finger that aims cannot press a button: so long they make way for whoever stands behind them.</summary>
    protected override void OnUpdate()
    {
        _aims = UI.GetWindow<PointAimWindow>() is { IsAiming: true } ? _aims + Clock.UnscaledDeltaTime : 0;
        float step = (1 - Faint) * Clock.UnscaledDeltaTime, seen = _buttonsGroup.Alpha;
        _buttonsGroup.Alpha = _chargeGroup.Alpha = _supplies.Alpha = _aims > ShortTouch ? MathF.Max(Faint, seen - step / Fades) : MathF.Min(1, seen + step / Returns);
    }
}

[ScriptType]
public sealed class BoosterView : Component
{
    const float DISABLED_ALPHA = 0.2f, DisabledIcon = 0.1f;

    [Authored] Button _button = null!;
    [Authored] Graphic _back = null!;
    [Authored] Image _icon = null!;

    /// <summary>The outline of the icon, behind it: what is left to see while the button is dimmed.</summary>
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

    /// <summary>Shows what one use takes of the charge, in the place of a count.</summary>
    public void SetCost(int cost)
    {
        _cost = cost;
        _costText.Text = $"{cost}";
        _costTag.SetActive(true);
        _countTag.SetActive(false);
    }

    /// <summary>The cost is red as long as there is less.</summary>
    [NotForScripts]
    public void ShowWhetherEnough(int charge)
    {
        _costText.Shade = charge < _cost ? "red" : "mint";
        _costSign.Color = Shades.One(_costText.Shade);
    }

    /// <summary>Whether it takes taps; how it looks is another matter.</summary>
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

    /// <summary>Fills the button with its ability, also while the window is hidden.</summary>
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

/// <summary>Lies over a booster and fills, or empties, with the time.</summary>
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

/// <summary>Shows for how long a booster still works.</summary>
public sealed class BoosterActiveView : BoosterCooldownView;
