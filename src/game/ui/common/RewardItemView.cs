namespace Korvel.Vosk;

/// <summary>Whether an item is better or worse than the equipped one.</summary>
public enum EnumSuperiorityType
{
    NONE,
    POSITIVE,
    NEGATIVE,
}

/// <summary>Shows the icon of an item, with its amount or its power.</summary>
public sealed class RewardItemView : Component
{
    [Authored] ItemSettings _settings = null!;
    [Authored] Panel _back = null!;
    [Authored] Image _icon = null!;
    [Authored] Image? _colorMark;

    /// <summary>An additional icon, shown only for upgrade tokens (a currency).</summary>
    [Authored] SceneObject? _subIcon;
    [Authored] Label _amountText = null!;
    [Authored] Label? _statsText, _rangeText;

    /// <summary>Shows only the power of equipment. <see cref="_statsText"/> shows its level, too.</summary>
    [Authored] Label? _powerText;

    /// <summary>Badges that mark the item as better or worse than the equipped one.</summary>
    [Authored] SceneObject? _superiorityPositive, _superiorityNegative;

    /// <summary>Enlarges a row of fewer than four items, because the screen has room for four.</summary>
    public static void FitRow(Transform row, int count) => row.LocalScale = new(Math.Clamp(4f / count, 1, 1.5f));

    /// <summary>Plays the sound of a new reward.</summary>
    public static void Ring()
    {
        Sound.SetPitch("star", 1);          // the victory window raises it with each star
        Sound.PlayOneShot("star");
    }

    public void SetReward(ConfItemAmount amount) => SetReward(LootSpawn.Create(amount));

    public void SetReward(Item item)
    {
        SetSuperiorityBadgeType(EnumSuperiorityType.NONE);
        if (item.Equipment != null)
        {
            _icon.Sprite = item.GetIcon();
            string power = UiText.Number(item.CalculatePower());
            ShowStats(Stats(UiText.Number(item.Level + 1), power, " "), power);
        }
        else if (item.Stock != null || item.Booster != null)
        {
            _icon.Sprite = item.GetIcon();
            SetBottomText(UiText.Number(item.Amount));
        }
        else if (G.Configs.Find<ConfBase>(item.ProtoId) is ConfLootChest chest)
        {
            _icon.Sprite = Resources.Load<Sprite>(chest.closed_icon);
            SetBottomText(Localization.Translate("Chest"));
        }
        else
        {
            Object.SetActive(false);
            return;
        }
        _subIcon.OrNull()?.SetActive(item.IsUpgradeToken());
        ApplyQuality(item.Grade);
        ApplyColorMark(item.Color);
    }

    public void ApplyQuality(EnumItemQuality quality) => _back.Color = _settings.GetGradeSettings(quality).BottomGlowColor;

    public void ApplyColorMark(EnumColorMarkType mark)
    {
        if (!_colorMark.IsAlive())
            return;
        _colorMark.Object.SetActive(mark != EnumColorMarkType.NONE);
        _colorMark.Color = _settings.GetColorSettings(mark);
        _colorMark.Sprite = EquipmentExtension.GetSignByColorMark(mark);
    }

    /// <summary>Returns the background color, which shows the item's quality.</summary>
    public Color GetGradeColor() => _back.Color;

    public void SetSuperiorityBadgeType(EnumSuperiorityType type)
    {
        _superiorityPositive.OrNull()?.SetActive(type == EnumSuperiorityType.POSITIVE);
        _superiorityNegative.OrNull()?.SetActive(type == EnumSuperiorityType.NEGATIVE);
    }

    /// <summary>Makes the item appear: it grows from nothing to its full size.</summary>
    public void PlayShowEffect(float seconds = 0.5f)
    {
        Transform.LocalScale = Vector3.Zero;
        Tweens.Scale(Transform, Vector3.One, seconds).Eased(Ease.OutBack).OwnedBy(this);
    }

    /// <summary>Shows an item that the player may get, with its lowest and highest possible amount or power.</summary>
    public void SetPossible(Item least, Item most)
    {
        SetReward(least);
        if (least.Equipment == null)
        {
            if (least.Amount < most.Amount)
                SetBottomText(UiText.Range(least.Amount, most.Amount));
            return;
        }
        bool isRange = least.CalculatePower() < most.CalculatePower();
        string power = UiText.Range(least.CalculatePower(), most.CalculatePower());
        if (isRange && _rangeText.IsAlive())
        {
            HideStats();
            _rangeText.Object.SetActive(true);
            _rangeText.Text = Stats(UiText.Range(least.Level + 1, most.Level + 1), power, "\n");
        }
        else if (isRange)
            ShowStats(Power(power), power);
    }

    public void SetBottomText(string text)
    {
        HideStats();
        _amountText.Object.SetActive(true);
        _amountText.Text = text;
    }

    static string Stats(string level, string power, string between) => Localization.Translate("ItemView/Lvl", new Dictionary<string, string> { ["VALUE"] = level })
        + between + Power(power);

    static string Power(string power) => UiText.Colored("health", Localization.Translate("ItemView/Pwr", new Dictionary<string, string> { ["VALUE"] = power }));

    void ShowStats(string text, string power)
    {
        _amountText.Object.SetActive(false);
        Show(_statsText, text);
        Show(_powerText, power);

        static void Show(Label? label, string text)
        {
            if (!label.IsAlive())
                return;
            label.Object.SetActive(true);
            label.Text = text;
        }
    }

    void HideStats()
    {
        _statsText.OrNull()?.Object.SetActive(false);
        _powerText.OrNull()?.Object.SetActive(false);
    }
}

public sealed class RewardsInfo : LayoutElementKeeper<RewardItemView, Item>
{
    public override RewardItemView AddElement(Item data)
    {
        var view = AddElement();
        view.SetReward(data);
        return view;
    }

    /// <summary>Lists all possible rewards of a level. For a boss level that is not won yet, this includes the boss's chest.</summary>
    public void SetRewards(ConfLevel level, bool isLevelCompleted, bool isSorted = true)
    {
        var rewards = LootHelper.GetPossibleLoot(G.Configs.Get<ConfLootSheet>(level.reward_loot_table));
        if (level.is_boss && level.boss_chest != 0 && !isLevelCompleted)
            rewards.Add((LootSpawn.Create(level.boss_chest, 1), LootSpawn.Create(level.boss_chest, 1)));
        AddPossible(isSorted ? rewards.OrderBy(static possible => possible.Most.Priority) : rewards);
    }

    /// <summary>Adds items that the player may get, each with its lowest and highest possible amount.</summary>
    public void AddPossible(IEnumerable<(Item Least, Item Most)> loot)
    {
        Object.SetActive(true);
        foreach (var (least, most) in loot)
            AddElement().SetPossible(least, most);
        _empty.OrNull()?.SetActive(IsEmpty);
    }
}
