namespace Korvel.Vosk;

/// <summary>Shows an item's damage or health, its other effects, and what the next upgrade adds.</summary>
public sealed class ItemCharacteristicsInfoView : Component
{
    const float Gap = 14;

    [Authored] Label _mainCharacters = null!;
    [Authored] AdditionalInfoBlock _additionalWeaponInfo = null!;
    [Authored] AffixesInfoBlock _affixesInfo = null!;
    [Authored] AbilitiesInfoBlock _abilitiesInfo = null!;

    public void Init(Item item)
    {
        _mainCharacters.Text = GetMainCharacteristic(item);
        if (item.Weapon != null)
            _additionalWeaponInfo.AddElement(item);
        if (item.OutfitEquipment is { ability: not 0 and var ability })
            _abilitiesInfo.AddElement(G.Configs.Get<ProtoAbility>(ability));
        _affixesInfo.AddElements(item.Affixes.ToArray());
        // The affixes (extra effects) stand below the item's ability or its weapon details.
        var above = (RectTransform)(_abilitiesInfo.IsEmpty ? _additionalWeaponInfo.Transform : _abilitiesInfo.Transform);
        bool isEmpty = _abilitiesInfo.IsEmpty && _additionalWeaponInfo.IsEmpty;
        ((RectTransform)_affixesInfo.Transform).AnchoredPosition = above.AnchoredPosition - new Vector2(0, isEmpty ? 0 : above.Height + Gap);
    }

    public void Clear()
    {
        _additionalWeaponInfo.Clear();
        _affixesInfo.Clear();
        _abilitiesInfo.Clear();
    }

    /// <summary>Returns a text with the damage of a weapon or the health from clothes. Empty for other items.</summary>
    public static string GetMainCharacteristic(Item item)
    {
        var next = item;
        next.SetCraftLevel(item.CraftLevel + 1);
        if (item.OutfitEquipment != null)
            return $"{Localization.Translate("Health")}: {Gain(StatsHelper.GetOutfitHealth(item), StatsHelper.GetOutfitHealth(next))}";
        if (item.Weapon == null)
            return "";
        var (now, then) = (StatsHelper.GetWeaponFigures(item, G.Character.Equipment), StatsHelper.GetWeaponFigures(next, G.Character.Equipment));
        return $"{Localization.Translate("Damage")}: {Gain(now.DamageMin, then.DamageMin)} - {Gain(now.DamageMax, then.DamageMax)}";

        // The gain is the difference of the rounded values, because the player sees only these.
        string Gain(float now, float then) => item.IsMaxCraftLevel() ? $"{RoundUp(now)}"
            : $"{RoundUp(now)} {UiText.Colored("good", $"+ {RoundUp(then) - RoundUp(now)}")}";
    }

    /// <summary>Rounds up. Ignores the tiny errors of floats, which would turn 15 into 16.</summary>
    static int RoundUp(float value) => (int)MathF.Ceiling(value - 0.001f);
}

public class CharacteristicInfoBlock : Component
{
    [Authored] Label? _value;
    [Authored] Localize _localize = null!;

    public void Init(string term, string value)
    {
        _localize.Term = term;
        _localize.SetParameter("VALUE", value);
        if (_value.IsAlive())
            _value.Text = value;
    }
}

/// <summary>Lists the details of a weapon, such as its speed and its magazine.</summary>
public sealed class AdditionalInfoBlock : LayoutElementKeeper<CharacteristicInfoBlock, Item>
{
    public override CharacteristicInfoBlock AddElement(Item data)
    {
        var figures = StatsHelper.GetWeaponFigures(data, G.Character.Equipment);
        Add("dps", (int)figures.Dps);
        Add("Speed", figures.ShotDuration, "0.##");
        Add("BulletsPerShot", figures.Bullets);
        Add("Magazine", figures.Magazine);
        Add("DurationReload", figures.ReloadDuration, "0.##");
        var last = Add("CritChance", figures.CritChance * 100);
        if (data.Color != EnumColorMarkType.NONE)
        {
            last = AddElement();
            last.Init("Characteristic/ColorDescription", Localization.Translate(data.Color.ToString()));
        }
        return last;

        CharacteristicInfoBlock Add(string term, float value, string format = "0")
        {
            var row = AddElement();
            row.Init("Characteristic/" + term, UiText.Decimal(value, format));
            return row;
        }
    }
}

/// <summary>Lists the affixes of an item, which are its extra effects.</summary>
public sealed class AffixesInfoBlock : LayoutElementKeeper<CharacteristicInfoBlock, AffixInfo>
{
    public override CharacteristicInfoBlock AddElement(AffixInfo data)
    {
        var row = AddElement();
        float value = StatsHelper.GetGain(data.GetAffixModifier()) * (data.Conf!.value_type == EnumValueType.MULTIPLIER ? 100 : 1);
        row.Init("AffixDescription/" + data.Conf.description, $"{MathF.Round(value)}");
        return row;
    }
}

/// <summary>Shows the ability that the player has while he wears the item.</summary>
public sealed class AbilitiesInfoBlock : LayoutElementKeeper<AbilityDescriptionView, ProtoAbility>
{
    public override AbilityDescriptionView AddElement(ProtoAbility data)
    {
        var row = AddElement();
        row.Init(data);
        return row;
    }
}

public sealed class AbilityDescriptionView : Component
{
    [Authored] Localize _name = null!, _description = null!;
    [Authored] Image _icon = null!;

    public void Init(ProtoAbility ability)
    {
        (_name.Term, _description.Term) = (ability.name, "AbilitiesDescription/" + ability.description);
        _icon.Sprite = Resources.Load<Sprite>(ability.icon_button);
    }
}
