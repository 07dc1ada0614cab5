using Korvel.Autogen;

namespace Korvel.Content;

/// <summary>What reads well and still spoils the game: a star that nobody can win, an enemy whom nothing hurts, a number that lies.</summary>
public static class Playable
{
    const int StarsOfLevel = 3;

    /// <summary>Of a season: a level won in every minute of its week.</summary>
    const int MostPoints = 7 * 24 * 60 * Vosk.Season.WinExp;

    public static void Check(DesignData data)
    {
        var levels = data.Entries.FindAll(static entry => entry.Record is ConfLevel);
        uint? energy = data.Entries.Select(entry => entry.Record).OfType<ConfPlayerInfo>().SelectMany(info => info.scale_info).FirstOrDefault()?.energy_limit;
        foreach (var entry in data.Entries)
            switch (entry.Record)
            {
                case ConfLevel { energy_cost: var cost } when cost > energy:
                    data.Fault(entry, "energy_cost", $"nobody can pay {cost}: a new player has at most {energy} energy");
                    break;
                case ConfLevel or ConfLocation or ConfLootChest when RewardOf(entry.Record) is var (field, table) && data.Find(table)?.Record is ConfLootSheet { items.Count: 0 }:
                    data.Fault(entry, field, $"whoever wins gets nothing: {data.Find(table)!.Name} is empty");
                    break;
                case ConfSpecialOperation { energy_cost: var cost } when cost > energy:
                    data.Fault(entry, "energy_cost", $"nobody can pay {cost}: a new player has at most {energy} energy");
                    break;
                case ConfPlayerInfo { scale_info: var rows } when rows.Zip(rows.Skip(1)).FirstOrDefault(static pair => pair.Second.exp_required <= pair.First.exp_required).Second is { } row:
                    data.Fault(entry, "scale_info", $"experience counts from the start: level {row.level} needs more than the one before it, not {row.exp_required}");
                    break;
                case ConfPlayerInfo { scale_info: var rows } when rows.Zip(rows.Skip(1)).FirstOrDefault(static pair => pair.Second.level != pair.First.level + 1 || pair.Second.energy_limit < pair.First.energy_limit).Second is { } row:
                    data.Fault(entry, "scale_info", $"levels count up by one, and energy_limit never falls: look at level {row.level}");
                    break;
                case ConfGameNotifications { time: var time } when !TimeOnly.TryParseExact(time, "H:m", out _):
                    data.Fault(entry, "time", $"a time of day was expected, such as \"20:00\", not \"{time}\"");
                    break;
                case ConfMarket market when market.sections.SelectMany(static section => section.items).OfType<ConfMarketSectionOfferItem>().GroupBy(static item => item.offer).FirstOrDefault(static same => same.Count() > 1) is { } same:
                    data.Fault(entry, "sections", $"{data.Find(same.Key)?.Name} is offered twice");
                    break;
                case ConfAffix { value_type: EnumValueType.MULTIPLIER, affixes_info: var rows } when rows.Find(static row => row.value is < 0 or > 1) is { } row:
                    data.Fault(entry, "affixes_info", FormattableString.Invariant($"of a MULTIPLIER 0.03 stands for 3 %, and {row.value} for {row.value * 100} %"));
                    break;
                case ConfMarket market when market.sections.Find(section => section.won_levels > levels.Count) is { } section:
                    data.Fault(entry, "sections", $"a section waits for {section.won_levels} won levels, and there are {levels.Count}");
                    break;
                case ConfLevelReward { progress_per_level: > 0 } reward when LastLevel(data, reward) is var last && last > levels.Count:
                    data.Fault(entry, "progress_per_level", $"level {last} would bring the last part, and there are {levels.Count}");
                    break;
                case ConfMarketOffer offer: CheckOffer(data, entry, offer); break;
                case ConfBattlePass season: CheckSeason(data, entry, season); break;
                case ConfQuest quest: CheckQuest(data, entry, quest); break;
                case ConfLootSheet sheet: CheckLoot(data, entry, sheet); break;
                case ProtoWeapon or ProtoOutfitEquipment:
                    CheckSlots(data, entry, (ProtoEquipment)entry.Record);
                    CheckLevels(data, entry, (ProtoEquipment)entry.Record);
                    if (entry.Record is ProtoWeapon { script.fn: "weapon.Player" } weapon)
                        CheckWeapon(data, entry, weapon);
                    else if (entry.Record is ProtoOutfitEquipment)
                        Needs(data, entry, "something to wear", "name", "icon", "prefab", "equipment_slot", "upgrade_resource");
                    break;
                case ConfItemStats kind when kind.levels.TakeWhile(static (row, i) => row.level == i).Count() is var known && known < kind.levels.Count:
                    data.Fault(entry, "levels", $"a kind is improved from level to level: 0, 1, 2 .., and here is no {known}");
                    break;
                case ConfItemStats kind: CheckImprovements(data, entry, kind); break;
                case ConfEquipmentOutfitTiersInfo series:
                    foreach (var kind in series.equipments_info)
                        if (kind.tiers_info.Select(tier => data.Find(tier.proto)).FirstOrDefault(found => found?.Record is ProtoItem item && !item.equipment_slot.Contains(kind.equipment_type)) is { } other)
                            data.Fault(entry, "equipments_info", $"{other.Name} is nothing for {kind.equipment_type}: its equipment_slot says where it is worn");
                    break;
                case ConfUpgradesInfo { upgrade_cost: var rows } when rows.TakeWhile(static (row, i) => row.level == i + 1).Count() is var known && known < rows.Count:
                    data.Fault(entry, "upgrade_cost", $"an item is improved from level to level: 1, 2, 3 .., and here is no {known + 1}");
                    break;
                case ConfUpgradesInfo { upgrade_cost: var rows } when rows.Zip(rows.Skip(1)).FirstOrDefault(static pair => pair.Second.cost_weapon_money < pair.First.cost_weapon_money
                        || pair.Second.cost_cloth_money < pair.First.cost_cloth_money || pair.Second.cost_accessory_money < pair.First.cost_accessory_money).Second is { } row:
                    data.Fault(entry, "upgrade_cost", $"costs rise from level to level: look at level {row.level}");
                    break;
            }
        if (data.IsWhole && data.Entries.Find(static entry => entry.Type.Type == typeof(ProtoStock)) is { } stocks)
            foreach (var stock in Enum.GetValues<EnumStock>().Where(stock => stock != EnumStock.NONE && data.Find((uint)stock) == null))
                data.Fault(stocks.File, stocks.Node, $"players would lose all their {stock}: saved games know it by the id {(uint)stock}, and no record has that");
        foreach (var twins in data.Entries.Where(static entry => entry.Record is ProtoWeapon { script.fn: "weapon.Player" }).GroupBy(static entry => ((ProtoWeapon)entry.Record).name))
            if (twins.FirstOrDefault(entry => entry.File != twins.First().File) is { } twin && twins.Key.Length > 0)
                data.Fault(twin, "name", $"{twins.First().Name} is called so, too");
        CheckOrder(data, levels);
        CheckBosses(data);
        CheckBodies(data);
        CheckMarket(data);
    }

    static (string Field, uint Table) RewardOf(ConfBase record) => record switch
    {
        ConfLevel level => ("reward_loot_table", level.reward_loot_table),
        ConfLocation location => ("auto_loot_table", location.auto_loot_table),
        _ => ("loot_sheet", ((ConfLootChest)record).loot_sheet),
    };

    /// <summary>A level that begins as a copy of another still has its name, or its strength.</summary>
    static void CheckOrder(DesignData data, List<DesignData.Entry> levels)
    {
        var inOrder = levels.Where(static entry => ((ConfLevel)entry.Record).level_id > 0).OrderBy(static entry => ((ConfLevel)entry.Record).level_id).ToList();
        foreach (var (before, entry) in inOrder.Zip(inOrder.Skip(1)))
        {
            var (easier, level) = ((ConfLevel)before.Record, (ConfLevel)entry.Record);
            if (inOrder.Find(other => ((ConfLevel)other.Record).name == level.name) is { } twin && twin != entry)
                data.Fault(entry, "name", $"{twin.Name} is called so, too");
            // Whoever holds a location asks for more than the level behind him: what he leaves makes up for it.
            if (level.target_power < easier.target_power && !easier.is_boss)
                data.Fault(entry, "target_power", $"levels get harder: {before.Name}, which comes before, asks for {easier.target_power}");
            if (level.units_level < easier.units_level)
                data.Fault(entry, "units_level", $"levels get harder: {before.Name}, which comes before, has {easier.units_level}");
        }
    }

    /// <summary>Rewards follow each other.</summary>
    static int LastLevel(DesignData data, ConfLevelReward reward)
    {
        var all = data.Entries.Select(static entry => entry.Record).OfType<ConfLevelReward>().ToList();
        return all.Take(all.IndexOf(reward) + 1).Where(static each => each.progress_per_level > 0).Sum(static each => (int)MathF.Ceiling(1 / each.progress_per_level));
    }

    /// <summary>What is not for sale is won, or the player has it from the beginning.</summary>
    static void CheckOffer(DesignData data, DesignData.Entry entry, ConfMarketOffer offer)
    {
        uint thing = offer.offer.proto_id;
        if (!IsForPlayer(data.Find(thing)))
            data.Fault(entry, "offer", $"{data.Find(thing)!.Name} is nothing for the player");
        else if (offer is { type: EnumMarketItemType.DEFAULT, price.amount: 0 } && !data.IsBroken("@level_rewards") && !data.Entries.Exists(reward => reward.Record is ConfLevelReward { item: var item } && item == thing)
            && !data.IsBroken("@characters/player") && !data.Entries.Exists(player => player is { Name: "@characters/player", Record: ProtoCharacter { default_equip: var has } } && has.Contains(thing)))
            data.Fault(entry, "price", "nobody can come by it: it has no price, and no level brings it");
        else if (offer.price.amount > 0 && data.Find(offer.price.proto_id)?.Record is ProtoItem)
            data.Fault(entry, "price", $"nobody pays with {data.Find(offer.price.proto_id)!.Name}");
        else if (offer.type == EnumMarketItemType.BATTLE_PASS && data.IsWhole && !data.Entries.Exists(season => season.Record is ConfBattlePass { tiers: var tiers } && tiers.Exists(tier => tier.pass_reward.proto_id == thing || tier.free_reward.proto_id == thing)))
            data.Fault(entry, "type", $"nobody can come by it: no season gives {data.Find(thing)?.Name}");
        else if (!data.IsBroken("@market/main") && !data.Entries.Exists(market => market.Record is ConfMarket { sections: var sections } && sections.Exists(section => section.items.Exists(item => item is ConfMarketSectionOfferItem { offer: var id } && id == entry.Id))))
            data.Fault(entry, "", $"no section of configs/market/main.yaml has {entry.Name}");
    }

    /// <summary>What is made, and lies nowhere. Sheets find the other two series of a thing by its path.</summary>
    /// <param name="texts">Of scripts and code, which may give something, too; one that ends in "_" or "/" stands for all names that begin so.</param>
    public static void CheckGifts(DesignData data, ICollection<string> texts)
    {
        if (data.IsWhole)
            foreach (var entry in data.Entries)
                if (data.IsNamed(entry.Id))
                    continue;
                else if (entry.Record is ProtoAbility)          // the script of what it does names it, too
                    data.Fault(entry, "", $"nobody can ever have {entry.Name}: no clothes of configs/outfits have \"ability\" {entry.Name}");
                else if (texts.Any(text => text == entry.Name || text is ['@', .., '_' or '/'] && entry.Name.StartsWith(text, StringComparison.Ordinal)))
                    continue;
                else if (entry.Record is ProtoOutfitEquipment or ProtoWeapon { script.fn: "weapon.Player" } && entry.Name.Split('/')[^1] is not ("tier_2" or "tier_3"))
                    data.Fault(entry, "", $"nobody can ever have {entry.Name}: no offer of configs/market, no loot, season or level reward names it");
                else if (entry.Record is ProtoCharacter or ConfAffix or ConfLootSheet or ConfItemStats or ConfStat or ConfTask or ConfScriptLevelGoal or ConfShootable)
                    data.Fault(entry, "", $"players never meet {entry.Name}: no other record, scene, template or script names it");
    }

    static bool IsForPlayer(DesignData.Entry? gift) => gift?.Record is not (ProtoUnit or ProtoWeapon { script.fn: not "weapon.Player" });

    static void CheckSeason(DesignData data, DesignData.Entry entry, ConfBattlePass season)
    {
        if (!data.IsBroken("@game_battle_passes") && !data.Entries.Exists(all => all.Record is ConfGameBattlePasses { all: var seasons } && seasons.Exists(one => one.variants.Contains(entry.Id))))
            data.Fault(entry, "", $"{entry.Name} never comes; add it to the list of configs/game_battle_passes.yaml");
        long points = 0;
        if (season.tiers.FindIndex(tier => (points += tier.exp_required) > MostPoints) is >= 0 and var unreached)
            data.Fault(entry, "tiers", $"nobody can reach tier {unreached + 1}: up to there it takes {points} points, and a won level brings {Vosk.Season.WinExp}");
        foreach (var reward in season.tiers.SelectMany(static tier => new[] { tier.free_reward, tier.pass_reward }))
            if (data.Find(reward.proto_id) is not { Record: ProtoEquipment } gift)
                continue;
            else if (!IsForPlayer(gift))
                data.Fault(entry, "tiers", $"{gift.Name} is nothing for the player");
            else if (reward.amount > 1)
                data.Fault(entry, "tiers", $"nobody needs {reward.amount} of {gift.Name}");
    }

    /// <summary>What is left out would be seen as an empty line, or not at all.</summary>
    static void Needs(DesignData data, DesignData.Entry entry, string what, params string[] fields)
    {
        if (string.Join(", ", fields.Where(field => !entry.Node.Children.ContainsKey(field))) is { Length: > 0 } missing)
            data.Fault(entry, "", $"{what} needs its {missing}");
    }

    /// <summary>Of a sheet that gives itself the game would never stop drawing; and of one that draws nothing, rows with a weight never come.</summary>
    static void CheckLoot(DesignData data, DesignData.Entry entry, ConfLootSheet sheet)
    {
        if (sheet.amount == 0 && sheet.items.Exists(static row => row.weight > 0))
            data.Fault(entry, "amount", "rows with a weight are drawn, and \"amount\" says how many of them: here it is 0, so none ever comes");
        var open = new Stack<ConfLootSheet>([sheet]);
        var seen = new HashSet<ConfLootSheet>();
        while (open.TryPop(out var next))
            foreach (var inner in next.items.Select(row => data.Find(row.item)?.Record).OfType<ConfLootSheet>())
                if (inner == sheet)
                {
                    data.Fault(entry, "items", $"{entry.Name} gives itself again, and that has no end");
                    return;
                }
                else if (seen.Add(inner))
                    open.Push(inner);
    }

    /// <summary>A helmet in the place of a weapon would disarm the player.</summary>
    static void CheckSlots(DesignData data, DesignData.Entry entry, ProtoEquipment equipment)
    {
        foreach (var slot in equipment.equipment_slot)
            if ((slot is EnumUnitEquipmentSlot.WEAPON_1 or EnumUnitEquipmentSlot.WEAPON_2 or EnumUnitEquipmentSlot.MELEE_WEAPON) != equipment is ProtoWeapon)
                data.Fault(entry, "equipment_slot", $"{slot} is {(equipment is ProtoWeapon ? "no" : "a")} slot for weapons");
    }

    /// <summary>The last row of level_stats serves all levels above it: whoever pays for one of those gets nothing.</summary>
    static void CheckLevels(DesignData data, DesignData.Entry entry, ProtoEquipment equipment)
    {
        int rows = equipment is ProtoWeapon weapon ? weapon.level_stats.Count : ((ProtoOutfitEquipment)equipment).level_stats.Count;
        long last = data.Entries.Select(static other => other.Record).OfType<ConfGradesInfo>().SelectMany(static info => info.grades_info).Max(static row => row.grade_level + (long?)row.max_craft_level) ?? 0;
        if (equipment.upgrade_resource > 0 && rows > 0 && rows <= last)
            data.Fault(entry, "level_stats", $"it can be improved up to level {last}, and would be no better from level {rows} on: it needs more rows");
    }

    /// <summary>Nobody pays for a weapon that gets worse, and nothing is free but the first row.</summary>
    static void CheckImprovements(DesignData data, DesignData.Entry entry, ConfItemStats kind)
    {
        foreach (var (before, row) in kind.levels.Zip(kind.levels.Skip(1)))
        {
            if (row.price.Count == 0)
                data.Fault(entry, "levels", $"level {row.level} needs its price");
            else if (before.price.Count > 0 && row.price[0].amount < before.price[0].amount)
                data.Fault(entry, "levels", $"level {row.level} would cost {row.price[0].amount}, and the one before {before.price[0].amount}");
            foreach (var stat in row.stats)
                if (before.stats.Find(known => known.type == stat.type) is { } known && (stat.type == EnumStatType.RELOAD ? stat.value > known.value : stat.value < known.value))
                    data.Fault(entry, "levels", FormattableString.Invariant($"level {row.level} would be worse than the one before: {stat.type} goes from {known.value} to {stat.value}"));
        }
    }

    /// <summary>What is left out is 0, and nobody could fire it, or would hurt anybody.</summary>
    static void CheckWeapon(DesignData data, DesignData.Entry entry, ProtoWeapon weapon)
    {
        var does = weapon.tech_stats;
        (string Name, float Value)[] needed = [("shot_duration", does.shot_duration), ("duration_reload", does.duration_reload), ("magazine", does.magazine), ("shot_bullet", does.shot_bullet)];
        if (string.Join(", ", needed.Where(static field => field.Value == 0).Select(static field => field.Name)) is { Length: > 0 } missing)
            data.Fault(entry, "tech_stats", $"a weapon of the player needs its {missing}");
        if (weapon.level_stats.Zip(weapon.level_stats.Skip(1)).FirstOrDefault(static pair => pair.Second.damage_max < pair.First.damage_max).Second is { } worse)
            data.Fault(entry, "level_stats", FormattableString.Invariant($"the weapon would get worse with its level: from {weapon.level_stats[weapon.level_stats.IndexOf(worse) - 1].damage_max} to {worse.damage_max}"));
        Needs(data, entry, "a weapon of the player", "name", "icon", "prefab", "type", "equipment_slot", "upgrade_resource", "level_stats", "shoot_sfx");
    }

    /// <summary>The bosses wait in the order of the locations, and the last level of each says that he is there.</summary>
    static void CheckBosses(DesignData data)
    {
        int levels = data.Entries.Count(static entry => entry.Record is ConfLevel { is_boss: true });
        foreach (var entry in data.Entries)
            if (entry.Record is ConfBosses { bosses: var bosses } && bosses.Count != levels)
                data.Fault(entry, "bosses", $"here are {bosses.Count} bosses, and {levels} levels have \"is_boss: true\"");
    }

    /// <summary>A star that counts the fallen wants no more than come.</summary>
    public static void CheckStars(DesignData data, DesignData.Entry entry, int enemies)
    {
        var level = (ConfLevel)entry.Record;
        (uint Goal, uint Value, string Star)[] stars = [(level.star_1_goal, level.star_1_value, "star_1"), (level.star_2_goal, level.star_2_value, "star_2"), (level.star_3_goal, level.star_3_value, "star_3")];
        foreach (var (goal, value, star) in stars)
            if (data.Find(goal)?.Record is not ConfTask task)
                continue;
            else if (task.type == EnumGoalsType.LOCATION_COLLECT_STAR)
                data.Fault(entry, $"{star}_goal", "nobody can win this star: stars count for the quest of a location, and not in a level");
            else if (task.description.Length == 0)
                data.Fault(data.Find(goal)!, "", "stars of levels ask for this: it needs its description");
            else if (Array.Exists(stars, other => other.Star != star && (other.Goal, other.Value) == (goal, value)))
                data.Fault(entry, $"{star}_goal", "two stars of this level ask for the same");
            else if (MostOf(task.type, enemies) is { } most && value > most)
                data.Fault(entry, $"{star}_value", $"nobody can win this star: it asks for {value}, and there are at most {most}");
    }

    static int? MostOf(EnumGoalsType type, int enemies) => type switch
    {
        EnumGoalsType.KILL_ENEMY or EnumGoalsType.KILL_ENEMY_HEADSHOT => enemies,
        EnumGoalsType.HEALTH => 1,                  // counted once, at the end
        EnumGoalsType.ACCURACY => 100,
        _ => null,
    };

    static void CheckQuest(DesignData data, DesignData.Entry entry, ConfQuest quest)
    {
        var places = data.Entries.FindAll(place => place.Record is ConfLocation { quest_id: var id } && id == entry.Id);
        if (places is [var first, var second, ..])
            data.Fault(second, "quest_id", $"{first.Name} has this quest already, and it can be won only once");
        if (quest.stage_2_task == quest.stage_1_task && quest.stage_2_value <= quest.stage_1_value)
            data.Fault(entry, "stage_2_value", $"both stages count from the same beginning: the second one needs more than {quest.stage_1_value}");
        (uint Task, uint Value, List<uint> Of, string Stage)[] stages = [(quest.stage_1_task, quest.stage_1_value, quest.stage_1_proto_ids, "stage_1"),
            (quest.stage_2_task, quest.stage_2_value, quest.stage_2_proto_ids, "stage_2")];
        foreach (var (task, value, of, stage) in stages)
            if (data.Find(task)?.Record is not ConfTask { type: EnumGoalsType.LOCATION_COLLECT_STAR })
                continue;
            else if (places is [var home] && of.Count > 0 && !of.Contains(home.Id))
                data.Fault(entry, $"{stage}_proto_ids", $"this quest belongs to {home.Name}, and the stars of that do not count here");
            else if (of.Sum(id => data.Find(id)?.Record is ConfLocation place ? (int)(place.finish_level_index + 1 - place.start_level_index) * StarsOfLevel : 0) is > 0 and var most && value > most)
                data.Fault(entry, $"{stage}_value", $"nobody can collect {value} stars there: it has {most}");
    }

    /// <summary>Who comes into a level can be hit and falls, or nobody could ever win it.</summary>
    static void CheckBodies(DesignData data)
    {
        foreach (var entry in data.Entries)
            if (entry.Record is ProtoCharacter { default_equip: var parts, equipment_slots: var slots } && parts.Select(data.Find).FirstOrDefault(part =>
                    part?.Record is ProtoEquipment { equipment_slot: { Count: > 0 } places } && !places.Exists(place => slots.Exists(slot => slot.name == place))) is { } lost)
                data.Fault(entry, "equipment_slots", $"{lost.Name} has no place there: it wants {string.Join(" or ", ((ProtoEquipment)lost.Record).equipment_slot)}");
            else if (entry.Record is ProtoCharacter character && character.equipment_slots.Exists(slot => slot.name == EnumUnitEquipmentSlot.WEAPON_1)
                && !character.default_equip.Exists(id => id == 0 || data.Find(id)?.Record is ProtoWeapon))       // 0: one that could not be read
                data.Fault(entry, "default_equip", $"{entry.Name} has a slot for a weapon, and no weapon to hold");
            else if (entry is { Name: not "@characters/player", Record: ProtoCharacter other } && other.default_equip.Select(data.Find).FirstOrDefault(static worn => worn?.Record is ProtoWeapon { script.fn.Length: > 0, capacity: 0 }) is { } weapon)
                data.Fault(entry, "default_equip", $"{weapon.Name} fires only for the player: for others it needs its \"capacity\", \"fireRate\" and \"reloadTime\"");
            else if (entry.Record is ProtoCharacter { default_equip: var worn } && worn.Select(data.Find).FirstOrDefault(static worn => worn?.Record is ProtoWeapon { level_stats.Count: 0 }) is { } harmless)
                data.Fault(harmless, "", $"{harmless.Name} hurts nobody: it needs its level_stats");
            else if (entry.Record is ProtoCharacter { default_equip: var held } && held.Select(data.Find).FirstOrDefault(static held => held is { Record: ProtoWeapon { script.fn.Length: > 0 }, Node: var node } && !node.Children.ContainsKey("shoot_sfx")) is { } silent)
                data.Fault(silent, "", $"nobody hears {silent.Name}: it needs its shoot_sfx");
            else if (data.IsWhole && entry.Record is ProtoCharacter { default_equip: { Count: > 0 } whole } && !whole.Exists(id => data.Find(id)?.Record is ProtoUnit))
                data.Fault(entry, "default_equip", $"{entry.Name} has no body: one of these has to be a ProtoUnit");
        foreach (uint id in data.Entries.Select(entry => entry.Record).OfType<ProtoCharacter>().SelectMany(character => character.default_equip).Distinct())
            if (data.Find(id) is { Record: ProtoUnit unit } body)
            {
                Needs(data, body, body.Name, "name", "icon", "prefab", "script");
                if (unit.damageResolver.fn.Length == 0)
                    data.Fault(body, "", $"nothing can hurt {body.Name}: it needs \"damageResolver: damage.Resolve\"");
                if (unit.maxHp <= 0 && !unit.level_stats.Exists(static row => row.hp > 0))
                    data.Fault(body, "", $"{body.Name} has no health: it needs its maxHp");
                if (unit.class_stats.loot_sheet == 0)
                    data.Fault(body, "class_stats", $"{body.Name} needs the loot_sheet of its class_stats; \"@loot/none\" drops nothing");
                if (!unit.states.Exists(state => state.name == "dead"))
                    data.Fault(body, "states", $"{body.Name} goes on when it has fallen: its states need \"{{name: dead, script: unit.Dead}}\"");
            }
    }

    /// <summary>The market improves a kind of weapon and shows what that is for each: the row of the kind, and upgrades_delta.</summary>
    static void CheckMarket(DesignData data)
    {
        var kinds = data.Entries.Select(entry => entry.Record).OfType<ConfItemStats>().Where(kind => kind.levels.Count > 0).DistinctBy(kind => kind.type).ToDictionary(kind => kind.type, kind => kind.levels[0].stats);
        foreach (uint id in data.Entries.Select(entry => entry.Record).OfType<ConfMarketOffer>().Select(offer => offer.offer.proto_id).Distinct())
            if (data.Find(id) is { Record: ProtoWeapon { level_stats: [var row, ..], tech_stats: var does } weapon } entry && kinds.TryGetValue(weapon.type, out var shown))
            {
                var wanted = shown.ConvertAll(stat => (stat.type, Value: stat.type switch
                {
                    EnumStatType.DAMAGE => (row.damage_min + row.damage_max) / 2,
                    EnumStatType.RELOAD => does.duration_reload,
                    _ => 1 / (does.shot_duration + (does.magazine == 1 ? does.duration_reload : 0)),
                }, stat.value));
                if (wanted.Exists(stat => MathF.Abs((stat.value + (weapon.upgrades_delta.Find(delta => delta.type == stat.type)?.value ?? 0)) / stat.Value - 1) > 0.05f))
                    data.Fault(entry, "upgrades_delta", $"the market would show what {weapon.type} does at first, and not this one; it needs \"upgrades_delta: ["
                        + string.Join(", ", wanted.Select(stat => FormattableString.Invariant($"{{type: {stat.type}, value: {stat.Value - stat.value:0.##}}}"))) + "]\"");
            }
    }
}
