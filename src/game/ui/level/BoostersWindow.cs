using quill;

namespace Korvel.Vosk;

/// <summary>The abilities that the player can use in a fight. Scripts say what a tap does.</summary>
[ScriptType]
public sealed class BoostersWindow : ParameterlessWindow
{
    readonly List<BoosterView> _boosters = [];

    [Authored] RectTransform _buttonsContainer = null!;
    [Authored] BoosterView _boosterViewTemplate = null!;

    public BoosterView AddBoosterView(ProtoAbility config)
    {
        var view = Assets.Create(_boosterViewTemplate, _buttonsContainer);
        view.Init(config);
        view.Object.Name = "BoosterView_" + config.name;
        _boosters.Add(view);
        return view;
    }

    public void HideBoosters() => _boosters.ForEach(static view => view.Object.SetActive(false));
}

[ScriptType]
public sealed class BoosterView : Component
{
    const float DISABLED_ALPHA = 0.2f, DisabledIcon = 0.1f;

    [Authored] Button _button = null!;
    [Authored] Graphic _back = null!;
    [Authored] Image _icon = null!;
    [Authored] Label _countText = null!;
    [Authored] BoosterCooldownView _cooldown = null!;
    [Authored] BoosterActiveView _active = null!;

    uint _configId;
    float _startAlpha;

    public Transform transform => Transform;

    public void SetConfigId(uint configId) => _configId = configId;

    public void SetIcon(string iconPath) => _icon.Sprite = Assets.Load<Sprite>(iconPath);

    public void SetCount(int count) => _countText.Text = $"{count}";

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
