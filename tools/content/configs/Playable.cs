using Korvel.Autogen;
using YamlDotNet.RepresentationModel;
using static System.FormattableString;
using Entry = Korvel.Content.DesignData.Entry;

namespace Korvel.Content;

/// <summary>
/// What reads well and still spoils the game: a star that nobody can win, an enemy whom nothing hurts. What a single field may be stands
/// with it in records.schema; here is what records have to be for each other.
/// </summary>
public sealed class Playable(DesignData data)
{
    const int StarsOfLevel = 3;

    readonly int _levels = data.All<ConfLevel>().Count();

    public void Check()
    {
        data.Each<ConfLevel>((at, level) => CheckCost(at, level.energy_cost));
        data.Each<ConfSpecialOperation>((at, operation) => CheckCost(at, operation.energy_cost));
        data.Each<ConfLevel>((at, level) => CheckReward(at, "reward_loot_table", level.reward_loot_table));
        data.Each<ConfLootChest>((at, chest) => CheckReward(at, "loot_sheet", chest.loot_sheet));
        data.Each<ConfLootSheet>(CheckLoot);
        data.Each<ConfLevelReward>(CheckLevelReward);
        data.Each<ConfQuest>(CheckQuest);
        data.Each<ConfBattlePass>(CheckSeason);
        data.Each<ConfBosses>(CheckBosses);
        data.Each<ConfMarket>(CheckMarket);
        data.Each<ConfMarketOffer>(CheckOffer);
        data.Each<ConfItemStats>(CheckImprovements);
        data.Each<ConfAffix>(CheckAffix);
        data.Each<ConfEquipmentOutfitTiersInfo>(CheckSeries);
        data.Each<ProtoOutfitEquipment>(CheckClothes);
        data.Each<ProtoWeapon>(CheckWeapon);
        data.Each<ProtoCharacter>(CheckCharacter);
        CheckOrder();
        CheckStocks();
    }

    /// <summary>Others are held by enemies, or lie ready in a level.</summary>
    public static bool IsPlayers(ProtoWeapon weapon) => weapon.script.fn == "weapon.Player";

    void CheckCost(Entry at, uint cost)
    {
        if (data.All<ConfPlayerInfo>().SelectMany(static info => info.scale_info).FirstOrDefault() is { energy_limit: var most } && cost > most)
            data.Fault(at, "energy_cost", $"nobody can pay {cost}: a new player has at most {most} energy");
    }

    void CheckReward(Entry at, string field, uint sheet)
    {
        if (data.Find(sheet) is { Record: ConfLootSheet { items.Count: 0 } } empty)
            data.Fault(at, field, $"whoever wins gets nothing: {empty.Name} is empty");
    }

    /// <summary>Of a sheet that gives itself the game would never stop drawing; and of one that draws nothing, rows with a weight never come.</summary>
    void CheckLoot(Entry at, ConfLootSheet sheet)
    {
        if (sheet.amount == 0 && sheet.items.Exists(static row => row.weight > 0))
            data.Fault(at, "amount", "rows with a weight are drawn, and \"amount\" says how many of them: here it is 0, so none ever comes");
        var inner = new List<ConfLootSheet> { sheet };
        for (int i = 0; i < inner.Count; i++)
            foreach (var next in inner[i].items.Select(row => data.Find(row.item)?.Record).OfType<ConfLootSheet>())
                if (next == sheet)
                    data.Fault(at, "items", $"{at.Name} gives itself again, and that has no end");
                else if (!inner.Contains(next))
                    inner.Add(next);
    }

    /// <summary>These rewards follow each other.</summary>
    void CheckLevelReward(Entry at, ConfLevelReward reward)
    {
        var before = data.All<ConfLevelReward>().TakeWhile(other => other != reward);
        int last = before.Append(reward).Where(static each => each.progress_per_level > 0).Sum(static each => (int)MathF.Ceiling(1 / each.progress_per_level));
        if (last > _levels)
            data.Fault(at, "progress_per_level", $"level {last} would bring the last part, and there are {_levels}");
    }

    void CheckQuest(Entry at, ConfQuest quest)
    {
        var places = data.Entries.FindAll(place => place.Record is ConfLocation { quest_id: var id } && id == at.Id);
        if (places is [var first, var second, ..])
            data.Fault(second, "quest_id", $"{first.Name} has this quest already, and it can be won only once");
        if (quest.stage_2_task == quest.stage_1_task && quest.stage_2_value <= quest.stage_1_value)
            data.Fault(at, "stage_2_value", $"both stages count from the same beginning: the second one needs more than {quest.stage_1_value}");
        CheckStage("stage_1", quest.stage_1_task, quest.stage_1_value, quest.stage_1_proto_ids);
        CheckStage("stage_2", quest.stage_2_task, quest.stage_2_value, quest.stage_2_proto_ids);

        void CheckStage(string stage, uint task, uint value, List<uint> of)
        {
            if (data.Find(task)?.Record is not ConfTask { type: EnumGoalsType.LOCATION_COLLECT_STAR })
                return;
            long most = of.Select(id => data.Find(id)?.Record).OfType<ConfLocation>().Sum(static place => (place.finish_level_index + 1L - place.start_level_index) * StarsOfLevel);
            if (places is [var home] && of.Count > 0 && !of.Contains(home.Id))
                data.Fault(at, $"{stage}_proto_ids", $"this quest belongs to {home.Name}, and the stars of that do not count here");
            else if (most > 0 && value > most)
                data.Fault(at, $"{stage}_value", $"nobody can collect {value} stars there: it has {most}");
        }
    }

    void CheckSeason(Entry at, ConfBattlePass season)
    {
        if (!data.IsBroken("@game_battle_passes") && !data.All<ConfGameBattlePasses>().Any(all => all.all.Exists(one => one.variants.Contains(at.Id))))
            data.Fault(at, "", $"{at.Name} never comes; add it to the list of configs/game_battle_passes.yaml");
        foreach (var reward in season.tiers.SelectMany(static tier => new[] { tier.free_reward, tier.pass_reward }))
            if (data.Find(reward.proto_id) is { Record: ProtoEquipment } gift)
                if (!IsForPlayer(gift))
                    data.Fault(at, "tiers", $"{gift.Name} is nothing for the player");
                else if (reward.amount > 1)
                    data.Fault(at, "tiers", $"nobody needs {reward.amount} of {gift.Name}");
    }

    /// <summary>They wait in the order of the locations, and the last level of each says that he is there.</summary>
    void CheckBosses(Entry at, ConfBosses bosses)
    {
        if (data.All<ConfLevel>().Count(static level => level.is_boss) is var levels && bosses.bosses.Count != levels)
            data.Fault(at, "bosses", $"here are {bosses.bosses.Count} bosses, and {levels} levels have \"is_boss: true\"");
    }

    void CheckMarket(Entry at, ConfMarket market)
    {
        if (OffersOf(market).GroupBy(static offer => offer).FirstOrDefault(static same => same.Count() > 1) is { } twice)
            data.Fault(at, "sections", $"{data.Find(twice.Key)?.Name} is offered twice");
    }

    static IEnumerable<uint> OffersOf(ConfMarket market) =>
        market.sections.SelectMany(static section => section.items).OfType<ConfMarketSectionOfferItem>().Select(static item => item.offer);

    /// <summary>What is not for sale is won, or the player has it from the beginning.</summary>
    void CheckOffer(Entry at, ConfMarketOffer offer)
    {
        uint thing = offer.offer.proto_id;
        string? name = data.Find(thing)?.Name;
        if (!IsForPlayer(data.Find(thing)))
            data.Fault(at, "offer", $"{name} is nothing for the player");
        else if (offer is { type: EnumMarketItemType.DEFAULT or EnumMarketItemType.CAMPAIGN, price.amount: 0 } && !IsGiven())
            data.Fault(at, "price", "nobody can come by it: it has no price, and no level brings it");
        else if (offer.price.amount > 0 && data.Find(offer.price.proto_id) is { Record: ProtoItem } paid)
            data.Fault(at, "price", $"nobody pays with {paid.Name}");
        else if (offer.type == EnumMarketItemType.BATTLE_PASS && data.IsWhole
            && !data.All<ConfBattlePass>().Any(season => season.tiers.Exists(tier => tier.pass_reward.proto_id == thing || tier.free_reward.proto_id == thing)))
            data.Fault(at, "type", $"nobody can come by it: no season gives {name}");
        else if (!data.IsBroken("@market/main") && !data.All<ConfMarket>().SelectMany(OffersOf).Contains(at.Id))
            data.Fault(at, "", $"no section of configs/market/main.yaml has {at.Name}");

        bool IsGiven() => data.IsBroken("@level_rewards") || data.All<ConfLevelReward>().Any(reward => reward.item == thing)
            || data.IsBroken("@characters/player") || data.All<ProtoCharacter>().Any(player => player.strid == "@characters/player" && player.default_equip.Contains(thing));
    }

    /// <summary>Nobody pays for a weapon that gets worse, and nothing is free but the first row.</summary>
    void CheckImprovements(Entry at, ConfItemStats kind)
    {
        foreach (var (before, row) in kind.levels.Zip(kind.levels.Skip(1)))
        {
            if (row.price.Count == 0)
                data.Fault(at, "levels", $"level {row.level} needs its price");
            else if (before.price.Count > 0 && row.price[0].amount < before.price[0].amount)
                data.Fault(at, "levels", $"level {row.level} would cost {row.price[0].amount}, and the one before {before.price[0].amount}");
            foreach (var stat in row.stats)
                if (before.stats.Find(known => known.type == stat.type) is { } known && IsWorse(stat, known))
                    data.Fault(at, "levels", Invariant($"level {row.level} would be worse than the one before: {stat.type} goes from {known.value} to {stat.value}"));
        }
    }

    static bool IsWorse(ConfStatValue stat, ConfStatValue before) =>
        stat.type == EnumStatType.RELOAD ? stat.value > before.value : stat.value < before.value;

    void CheckAffix(Entry at, ConfAffix affix)
    {
        if (affix.value_type == EnumValueType.MULTIPLIER && affix.affixes_info.Find(static row => row.value is < 0 or > 1) is { } row)
            data.Fault(at, "affixes_info", Invariant($"of a MULTIPLIER 0.03 stands for 3 %, and {row.value} for {row.value * 100} %"));
    }

    void CheckSeries(Entry at, ConfEquipmentOutfitTiersInfo series)
    {
        foreach (var kind in series.equipments_info)
            foreach (var thing in kind.tiers_info.Select(tier => data.Find(tier.proto)))
                if (thing?.Record is ProtoItem item && !item.equipment_slot.Contains(kind.equipment_type))
                    data.Fault(at, "equipments_info", $"{thing.Name} is nothing for {kind.equipment_type}: its equipment_slot says where it is worn");
    }

    void CheckClothes(Entry at, ProtoOutfitEquipment clothes)
    {
        CheckEquipment(at, clothes, clothes.level_stats.Count);
        Needs(at, "something to wear", "", "name icon prefab equipment_slot upgrade_resource");
    }

    void CheckWeapon(Entry at, ProtoWeapon weapon)
    {
        CheckEquipment(at, weapon, weapon.level_stats.Count);
        if (!IsPlayers(weapon))
            return;
        // What is left out is 0, and nobody could fire it, or would hurt anybody.
        Needs(at, "a weapon of the player", "tech_stats", "shot_duration duration_reload magazine shot_bullet");
        Needs(at, "a weapon of the player", "", "name icon prefab type equipment_slot upgrade_resource level_stats shoot_sfx");
        if (data.Entries.Find(other => other.Record is ProtoWeapon first && IsPlayers(first) && first.name == weapon.name) is { } twin && twin.File != at.File && weapon.name.Length > 0)
            data.Fault(at, "name", $"{twin.Name} is called so, too");
        CheckShown(at, weapon);
    }

    /// <summary>A helmet in the place of a weapon would disarm the player; and whoever pays for a level above the last row gets nothing.</summary>
    void CheckEquipment(Entry at, ProtoEquipment equipment, int rows)
    {
        foreach (var slot in equipment.equipment_slot)
            if ((slot is EnumUnitEquipmentSlot.WEAPON_1 or EnumUnitEquipmentSlot.WEAPON_2 or EnumUnitEquipmentSlot.MELEE_WEAPON) != equipment is ProtoWeapon)
                data.Fault(at, "equipment_slot", $"{slot} is {(equipment is ProtoWeapon ? "no" : "a")} slot for weapons");
        long last = data.All<ConfGradesInfo>().SelectMany(static info => info.grades_info).Max(static row => row.grade_level + (long?)row.max_craft_level) ?? 0;
        if (equipment.upgrade_resource > 0 && rows > 0 && rows <= last)
            data.Fault(at, "level_stats", $"it can be improved up to level {last}, and would be no better from level {rows} on: it needs more rows");
    }

    /// <summary>The market improves a kind of weapon and shows what that is for each: the row of the kind, and upgrades_delta.</summary>
    void CheckShown(Entry at, ProtoWeapon weapon)
    {
        if (weapon.level_stats is not [var row, ..] || !data.All<ConfMarketOffer>().Any(offer => offer.offer.proto_id == at.Id)
            || data.All<ConfItemStats>().FirstOrDefault(kind => kind.type == weapon.type && kind.levels.Count > 0) is not { } kind)
            return;
        var does = weapon.tech_stats;
        var wanted = kind.levels[0].stats.ConvertAll(stat => (stat.type, stat.value, Does: stat.type switch
        {
            EnumStatType.DAMAGE => (row.damage_min + row.damage_max) / 2,
            EnumStatType.RELOAD => does.duration_reload,
            _ => 1 / (does.shot_duration + (does.magazine == 1 ? does.duration_reload : 0)),
        }));
        if (wanted.Exists(stat => MathF.Abs((stat.value + (weapon.upgrades_delta.Find(delta => delta.type == stat.type)?.value ?? 0)) / stat.Does - 1) > 0.05f))
            data.Fault(at, "upgrades_delta", $"the market would show what {weapon.type} does at first, and not this one; it needs \"upgrades_delta: ["
                + string.Join(", ", wanted.Select(stat => Invariant($"{{type: {stat.type}, value: {stat.Does - stat.value:0.##}}}"))) + "]\"");
    }

    /// <summary>Who comes into a level has all that he holds, and a body.</summary>
    void CheckCharacter(Entry at, ProtoCharacter character)
    {
        var parts = character.default_equip.Select(data.Find).OfType<Entry>().ToList();
        var weapons = parts.FindAll(static part => part.Record is ProtoWeapon);
        var bodies = parts.FindAll(static part => part.Record is ProtoUnit);
        if (parts.Find(part => part.Record is ProtoEquipment { equipment_slot: { Count: > 0 } places } && !places.Exists(HasSlot)) is { } lost)
            data.Fault(at, "equipment_slots", $"{lost.Name} has no place there: it wants {string.Join(" or ", ((ProtoEquipment)lost.Record).equipment_slot)}");
        else if (HasSlot(EnumUnitEquipmentSlot.WEAPON_1) && weapons.Count == 0)
            data.Fault(at, "default_equip", $"{at.Name} has a slot for a weapon, and no weapon to hold");
        else if (at.Name != "@characters/player" && weapons.Find(static weapon => weapon.Record is ProtoWeapon { script.fn.Length: > 0, capacity: 0 }) is { } held)
            data.Fault(at, "default_equip", $"{held.Name} fires only for the player: for others it needs its \"capacity\", \"fireRate\" and \"reloadTime\"");
        else if (bodies.Count == 0 && parts.Count > 0 && data.IsWhole)
            data.Fault(at, "default_equip", $"{at.Name} has no body: one of these has to be a ProtoUnit");
        else
            foreach (var weapon in weapons)
                Needs(weapon, weapon.Name, "", ((ProtoWeapon)weapon.Record).script.fn.Length > 0 ? "level_stats shoot_sfx" : "level_stats");
        bodies.ForEach(CheckBody);

        bool HasSlot(EnumUnitEquipmentSlot name) => character.equipment_slots.Exists(slot => slot.name == name);
    }

    /// <summary>Whoever comes into a level can be hit and falls, or nobody could ever win it.</summary>
    void CheckBody(Entry body)
    {
        var unit = (ProtoUnit)body.Record;
        Needs(body, body.Name, "", "name icon prefab script");
        if (unit.damageResolver.fn.Length == 0)
            data.Fault(body, "", $"nothing can hurt {body.Name}: it needs \"damageResolver: damage.Resolve\"");
        if (unit.maxHp <= 0 && !unit.level_stats.Exists(static row => row.hp > 0))
            data.Fault(body, "", $"{body.Name} has no health: it needs its maxHp");
        if (unit.class_stats.loot_sheet == 0)
            data.Fault(body, "class_stats", $"{body.Name} needs the loot_sheet of its class_stats; \"@loot/none\" drops nothing");
        if (!unit.states.Exists(static state => state.name == "dead"))
            data.Fault(body, "states", $"{body.Name} goes on when it has fallen: its states need \"{{name: dead, script: unit.Dead}}\"");
    }

    /// <summary>A level that begins as a copy of another still has its name, or its strength.</summary>
    void CheckOrder()
    {
        var inOrder = data.Entries.Where(static entry => entry.Record is ConfLevel { level_id: > 0 }).OrderBy(static entry => ((ConfLevel)entry.Record).level_id).ToList();
        foreach (var (before, at) in inOrder.Zip(inOrder.Skip(1)))
        {
            var (easier, level) = ((ConfLevel)before.Record, (ConfLevel)at.Record);
            if (inOrder.Find(other => ((ConfLevel)other.Record).name == level.name) is { } twin && twin != at)
                data.Fault(at, "name", $"{twin.Name} is called so, too");
            // Whoever holds a location asks for more than the level behind him: what he leaves makes up for it.
            if (level.target_power < easier.target_power && !easier.is_boss)
                data.Fault(at, "target_power", $"levels get harder: {before.Name}, which comes before, asks for {easier.target_power}");
            if (level.units_level < easier.units_level)
                data.Fault(at, "units_level", $"levels get harder: {before.Name}, which comes before, has {easier.units_level}");
        }
    }

    void CheckStocks()
    {
        if (data.IsWhole && data.Entries.Find(static entry => entry.Type.Type == typeof(ProtoStock)) is { } stocks)
            foreach (var stock in Enum.GetValues<EnumStock>().Where(stock => stock != EnumStock.NONE && data.Find((uint)stock) == null))
                data.Fault(stocks, "", $"players would lose all their {stock}: saved games know it by the id {(uint)stock}, and no record has that");
    }

    /// <summary>A star that counts the fallen wants no more than come.</summary>
    public void CheckStars(Entry at, int enemies)
    {
        var level = (ConfLevel)at.Record;
        (uint Goal, uint Value, string Star)[] stars =
            [(level.star_1_goal, level.star_1_value, "star_1"), (level.star_2_goal, level.star_2_value, "star_2"), (level.star_3_goal, level.star_3_value, "star_3")];
        foreach (var (goal, value, star) in stars)
            if (data.Find(goal) is not { Record: ConfTask task } asked)
                continue;
            else if (task.type == EnumGoalsType.LOCATION_COLLECT_STAR)
                data.Fault(at, $"{star}_goal", "nobody can win this star: stars count for the quest of a location, and not in a level");
            else if (task.description.Length == 0)
                data.Fault(asked, "", "stars of levels ask for this: it needs its description");
            else if (Array.Exists(stars, other => other.Star != star && (other.Goal, other.Value) == (goal, value)))
                data.Fault(at, $"{star}_goal", "two stars of this level ask for the same");
            else if (MostOf(task.type) is { } most && value > most)
                data.Fault(at, $"{star}_value", $"nobody can win this star: it asks for {value}, and there are at most {most}");

        int? MostOf(EnumGoalsType type) => type switch
        {
            EnumGoalsType.KILL_ENEMY or EnumGoalsType.KILL_ENEMY_HEADSHOT => enemies,
            EnumGoalsType.HEALTH or EnumGoalsType.ACCURACY => 100,
            EnumGoalsType.USED_ABILITY => 10,       // each has to be charged
            _ => null,
        };
    }

    /// <summary>What is made, and lies nowhere. Sheets find the other two series of a thing by its path.</summary>
    /// <param name="texts">Of scripts and code, which may give something, too; one that ends in "_" or "/" stands for all names that begin so.</param>
    public void CheckGifts(ICollection<string> texts)
    {
        if (data.IsWhole)
            foreach (var entry in data.Entries.Where(entry => !data.IsNamed(entry.Id)))
                if (entry.Record is ProtoAbility)          // the script of what it does names it, too
                    data.Fault(entry, "", $"nobody can ever have {entry.Name}: no clothes of configs/outfits have \"ability\" {entry.Name}");
                else if (texts.Any(text => text == entry.Name || text is ['@', .., '_' or '/'] && entry.Name.StartsWith(text, StringComparison.Ordinal)))
                    continue;
                else if (entry.Record is ProtoOutfitEquipment or ProtoWeapon && IsForPlayer(entry) && entry.Name.Split('/')[^1] is not ("tier_2" or "tier_3"))
                    data.Fault(entry, "", $"nobody can ever have {entry.Name}: no offer of configs/market, no loot, season or level reward names it");
                else if (entry.Record is ProtoCharacter or ProtoUnit or ConfAffix or ConfLootSheet or ConfItemStats or ConfStat or ConfTask or ConfScriptLevelGoal or ConfShootable)
                    data.Fault(entry, "", $"players never meet {entry.Name}: no other record, scene, template or script names it");
    }

    static bool IsForPlayer(Entry? gift) => gift?.Record is not ProtoUnit && (gift?.Record is not ProtoWeapon weapon || IsPlayers(weapon));

    /// <summary>What is left out would be seen as an empty line, or not at all.</summary>
    /// <param name="part">A field with fields of its own; empty for those of the record itself.</param>
    void Needs(Entry at, string what, string part, string fields)
    {
        var node = part.Length == 0 ? at.Node : at.Node.Children.TryGetValue(part, out var found) ? found as YamlMappingNode : null;
        if (string.Join(", ", fields.Split(' ').Where(field => node?.Children.ContainsKey(field) != true)) is { Length: > 0 } missing)
            data.Fault(at, part, $"{what} needs its {missing}");
    }
}
