namespace Korvel.Vosk;

public readonly record struct EnemyUnitInfo(ProtoUnit Unit, uint Level);

/// <summary>Shows the enemies of a level. Of enemies with the same icon, only the first is shown.</summary>
public sealed class EnemiesInfo : LayoutElementKeeper<EnemyInfo, EnemyUnitInfo>
{
    public void SetEnemies(ConfLevel level)
    {
        var units = G.Configs.Get<ConfUnitsList>("@levels/units_list").units_datas[(int)level.units_on_level_list_id].units;
        var seen = new List<string>();
        var found = new List<EnemyUnitInfo>();
        foreach (uint id in units)
            foreach (uint equipment in G.Configs.Get<ProtoCharacter>(id).default_equip)
                if (G.Configs.Find<ProtoEquipment>(equipment) is ProtoUnit unit && seen.AddUnique(unit.icon))
                {
                    found.Add(new(unit, level.units_level));
                    break;
                }
        AddElements(found);
    }

    public override EnemyInfo AddElement(EnemyUnitInfo data)
    {
        var view = AddElement();
        view.Init(data.Unit, data.Level);
        return view;
    }
}

public sealed class EnemyInfo : Component
{
    [Authored] Image _enemyIcon = null!;
    [Authored] Label _level = null!;

    public void Init(ProtoUnit unit, uint level)
    {
        _enemyIcon.Sprite = Resources.Load<Sprite>(unit.icon);
        _level.Text = $"{Localization.Translate("Lvl.")} {level}";
    }
}
