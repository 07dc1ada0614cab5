namespace Korvel.Vosk;

/// <summary>Announces something new in the game, with an icon and a sentence.</summary>
[ScriptType]
public sealed class UnlockFeaturesWindow : ParameterlessWindow, INews
{
    [Authored] Image _icon = null!;
    [Authored] Label _description = null!;
    [Authored] Button _closeButton = null!;

    public override int ZOrder => -5;

    public void Init(string icon_path, string text)
    {
        _closeButton.Clicked.RemoveAll();
        _closeButton.Clicked.Add(Close);
        _icon.Sprite = Assets.Load<Sprite>(icon_path);
        _description.Text = LocalizationHelper.GetTranslationOrTerm(text);
    }

    /// <summary>Closes the window, and tells the scripts.</summary>
    public override void Close()
    {
        base.Close();
        GameEventsService.MakeEvent("UnlockFeaturesWindow_Close");
    }
}

/// <summary>Shows the progress toward a new weapon. Closes by itself if the player has not earned the weapon yet.</summary>
[ScriptType]
public sealed class UnlockWeaponWindow : ParameterlessWindow, INews
{
    const float Fade = 0.3f, Fill = 0.5f, Rest = 1.5f;

    [Authored] Button _claimButton = null!;
    [Authored] RewardItemWithProgressView _rewardItemWithProgressView = null!;
    [Authored] Label _headerProgress = null!, _unlockedWeaponHeader = null!, _lockedWeaponHeader = null!;
    [Authored] Label _name = null!;
    [Authored] CanvasGroup _buttons = null!;

    Sequence? _appearance;

    public override int ZOrder => -11;

    /// <param name="prev_progress">Progress toward the weapon before the last victory, from 0 to 1.</param>
    public void ShowAppear(float prev_progress, float current_progress, Item item)
    {
        _appearance?.Tween.Kill();
        _rewardItemWithProgressView.SetReward(item, prev_progress);
        string name = Localization.Translate(item.Equipment?.name ?? "");
        bool isColored = item.Color != EnumColorMarkType.NONE;          // the same weapon exists in several colors, so the name includes the color
        var parts = new Dictionary<string, string> { ["COLOR"] = Localization.Translate($"{item.Color}"), ["NAME"] = name };
        _name.Text = (isColored ? Localization.Translate("Unlock/Colored", parts) : name).InCapitals();
        _name.Color = isColored ? EquipmentExtension.GetColorByColorMark(item.Color) : Color.White;
        var group = Object.GetOrCreate<CanvasGroup>();
        (group.IgnoresParents, group.Alpha) = (true, 0);
        Show();
        _buttons.Object.SetActive(false);
        _unlockedWeaponHeader.Object.SetActive(false);
        _lockedWeaponHeader.Object.SetActive(true);
        ShowPercent(prev_progress);
        Sound.Play("picture_fill");

        _appearance = new Sequence().OwnedBy(this)
            .Append(Tweens.Fade(group, 1, Fade))
            .Call(() => _rewardItemWithProgressView.FillProgress(prev_progress, current_progress, Fill))
            .Append(Tweens.Float(prev_progress, current_progress, Fill, ShowPercent))
            .Call(() => ShowPercent(current_progress));
        if (current_progress == 1)
            Offer();
        else
            _appearance.Pause(Rest).Call(Close);
    }

    /// <summary>Closes the window, and tells the scripts.</summary>
    public override void Close()
    {
        base.Close();
        GameEventsService.MakeEvent("UnlockWeaponWindow_Close");
    }

    void Offer() =>
        _appearance!.Call(() =>
        {
            _lockedWeaponHeader.Object.SetActive(false);
            _unlockedWeaponHeader.Object.SetActive(true);
            _buttons.Object.SetActive(true);
            (_unlockedWeaponHeader.Color, _buttons.Alpha) = (_unlockedWeaponHeader.Color.WithAlpha(0), 0);
        }).Append(Tweens.Fade(_unlockedWeaponHeader, 1, Fade)).Join(Tweens.Fade(_buttons, 1, Fade));

    protected override void OnInit() => _claimButton.Clicked.Add(Close);

    void ShowPercent(float progress) => _headerProgress.Text = UiText.Percent(progress);
}

/// <summary>Shows an item as a dark shape. The part that the player has earned already is bright.</summary>
public sealed class RewardItemWithProgressView : Component
{
    [Authored] RewardItemView _item = null!;
    [Authored] Image _progress = null!, _shape = null!, _picture = null!;

    /// <summary>The visible part of the bright icon. Its width shows the player's progress toward the item.</summary>
    [Authored] RectTransform _bright = null!;

    Tween? _filling;

    public void SetReward(Item item, float progress)
    {
        _item.SetReward(item);
        if (item.Equipment is { } proto)
            _shape.Sprite = _picture.Sprite = Resources.Load<Sprite>(proto.icon + "-slant") ?? Assets.Load<Sprite>(proto.icon);
        Fill(progress);
    }

    public void FillProgress(float prevProgress, float currentProgress, float duration)
    {
        _filling?.Kill();
        _filling = Tweens.Float(prevProgress, currentProgress, duration, Fill).OwnedBy(this);
    }

    void Fill(float part)
    {
        _progress.FillAmount = part;
        _bright.SizeDelta = _bright.SizeDelta with { X = _picture.Rect.Width * part };
    }
}
