namespace Korvel.Vosk;

/// <summary>Describes the boss of a location, before and after the fight with him.</summary>
[ScriptType]
public sealed class BossDescriptionWindow : ParameterlessWindow, INews
{
    static readonly VarName WasShown = new("CLOSE_BOSS_DESCRIPTION_TUTORIAL");

    [Authored] Label _title = null!, _info = null!, _age = null!, _diff = null!, _bossReward = null!;
    [Authored] Image _icon = null!;
    [Authored] SceneObject _strips = null!, _reward = null!;
    [Authored] Button _getRewardButton = null!, _closeButton = null!;

    /// <summary>Leads back to the map. Only shown before a fight.</summary>
    [Authored] Button _backButton = null!;
    [Authored] Localize _closeText = null!;

    Tween? _hint;
    bool _isBeaten, _isPutOff;

    public override int ZOrder => -5;

    public override Button? ClosingButton => CanReach(_backButton) ? _backButton : base.ClosingButton;

    /// <param name="reward_amount">Coins for a victory, or 0 if the player has them already.</param>
    public void SetBoss(ConfBoss boss_conf, uint reward_amount)
    {
        _isBeaten = reward_amount == 0;
        _reward.SetActive(!_isBeaten);
        SetTitle(boss_conf.name);
        SetInfo(boss_conf.description);
        SetIcon(boss_conf.icon);
        SetAge(boss_conf.age);
        SetDiff(boss_conf.difficulty);
        _bossReward.Text = UiText.Number(reward_amount);
    }

    [NotForScripts]
    public void SetTitle(string term) => _title.Text = Localization.Translate(term).InCapitals();

    [NotForScripts]
    public void SetInfo(string term) => _info.Text = Localization.Translate(term);

    [NotForScripts]
    public void SetDiff(string term) => _diff.Text = Localization.Translate(term).InCapitals();

    [NotForScripts]
    public void SetAge(string text) => _age.Text = text;

    [NotForScripts]
    public void SetIcon(string iconPath) => _icon.Sprite = Resources.Load<Sprite>(iconPath);

    /// <summary>Hides the window if it is visible, and shows it otherwise.</summary>
    [NotForScripts]
    public void Toggle()
    {
        if (IsVisible())
            Hide();
        else
            Show();
    }

    public void EnableDefaultState() => SetRewardState(false);

    /// <summary>Offers a choice between starting the boss's level and going back to the map.</summary>
    public void EnableFightState()
    {
        SetRewardState(false);
        _closeText.Term = "Boss/Fight";
        _backButton.Object.SetActive(true);
    }

    /// <summary>Whether the player has gone back to the map instead of fighting.</summary>
    public bool IsPutOff() => _isPutOff;

    public void EnableRewardState(bool use_animation = false) => SetRewardState(true);

    protected override void OnInit()
    {
        _getRewardButton.Clicked.Add(() => Hide());
        _closeButton.Clicked.Add(() => Hide());
        _backButton.Clicked.Add(() =>
        {
            _isPutOff = true;
            Hide();
        });
    }

    /// <summary>Makes the close button pulse when the player sees this window for the first time.</summary>
    protected override void OnShowed()
    {
        _hint?.Kill();
        _hint = null;
        _closeButton.Transform.LocalScale = Vector3.One;
        if (G.LMemory.GetOrInt(WasShown, 0) != 0)
            return;
        G.LMemory.SetInt(WasShown, 1);
        _hint = Tweens.Scale(_closeButton.Transform, new(1.15f), 0.5f).Looped(backAndForth: true).OwnedBy(this);
    }

    void SetRewardState(bool isRewarded)
    {
        _strips.SetActive(isRewarded || _isBeaten);
        _getRewardButton.Object.SetActive(isRewarded);
        _closeButton.Object.SetActive(!isRewarded);
        _closeText.Term = "Boss/Close";
        _backButton.Object.SetActive(false);
        _isPutOff = false;
    }
}
