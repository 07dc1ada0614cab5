using Korvel.Autogen;
using YamlDotNet.RepresentationModel;
using static System.FormattableString;
using Entry = Korvel.Content.DesignData.Entry;

namespace Korvel.Content;

/// <summary>Finds mistakes in the design data, such as a star that cannot be won. The rules for single fields are in records.schema.</summary>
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

    public static bool IsPlayers(ProtoWeapon weapon) => weapon.script.fn == "weapon.Player";

    void CheckCost(Entry at, uint cost)
    {
        if (data.All<ConfPlayerInfo>().SelectMany(static info => info.scale_info).FirstOrDefault() is { energy_limit: var most } && cost > most)
            data.Fault(at, "energy_cost", $"{cost} energy is too much: a new player has at most {most}");
    }

    void CheckReward(Entry at, string field, uint sheet)
    {
        if (data.Find(sheet) is { Record: ConfLootSheet { items.Count: 0 } } empty)
            data.Fault(at, field, $"this would give nothing: {empty.Name} is empty");
    }

    /// <summary>Checks that a loot table does not contain itself, and that the player can get all rewards in it.</summary>
    void CheckLoot(Entry at, ConfLootSheet sheet)
    {
        if (sheet.amount == 0 && sheet.items.Exists(static row => row.weight > 0))
            data.Fault(at, "amount", "rows with a weight are never drawn, because \"amount\", which says how many of them to draw, is 0");
        var inner = new List<ConfLootSheet> { sheet };
        for (int i = 0; i < inner.Count; i++)
            foreach (var next in inner[i].items.Select(row => data.Find(row.item)?.Record).OfType<ConfLootSheet>())
                if (next == sheet)
                    data.Fault(at, "items", $"{at.Name} contains itself, so drawing from it would never end");
                else if (!inner.Contains(next))
                    inner.Add(next);
    }

    /// <summary>Checks that the campaign has enough levels to earn this reward.</summary>
    void CheckLevelReward(Entry at, ConfLevelReward reward)
    {
        var before = data.All<ConfLevelReward>().TakeWhile(other => other != reward);
        int last = before.Append(reward).Where(static each => each.progress_per_level > 0).Sum(static each => (int)MathF.Ceiling(1 / each.progress_per_level));
        if (last > _levels)
            data.Fault(at, "progress_per_level", $"the reward would be complete after level {last}, but there are only {_levels} levels");
    }

    void CheckQuest(Entry at, ConfQuest quest)
    {
        var places = data.Entries.FindAll(place => place.Record is ConfLocation { quest_id: var id } && id == at.Id);
        if (places is [var first, var second, ..])
            data.Fault(second, "quest_id", $"{first.Name} has the same quest, but it can be completed only once");
        if (quest.stage_2_task == quest.stage_1_task && quest.stage_2_value <= quest.stage_1_value)
            data.Fault(at, "stage_2_value", $"both stages count the same task from the start, so the second one needs more than {quest.stage_1_value}");
        CheckStage("stage_1", quest.stage_1_task, quest.stage_1_value, quest.stage_1_proto_ids);
        CheckStage("stage_2", quest.stage_2_task, quest.stage_2_value, quest.stage_2_proto_ids);

        void CheckStage(string stage, uint task, uint value, List<uint> of)
        {
            if (data.Find(task)?.Record is not ConfTask { type: EnumGoalsType.LOCATION_COLLECT_STAR })
                return;
            long most = of.Select(id => data.Find(id)?.Record).OfType<ConfLocation>().Sum(static place => (place.finish_level_index + 1L - place.start_level_index) * StarsOfLevel);
            if (places is [var home] && of.Count > 0 && !of.Contains(home.Id))
                data.Fault(at, $"{stage}_proto_ids", $"this quest belongs to {home.Name}, whose stars do not count here");
            else if (most > 0 && value > most)
                data.Fault(at, $"{stage}_value", $"{value} stars are impossible, because there are only {most}");
        }
    }

    void CheckSeason(Entry at, ConfBattlePass season)
    {
        var listed = data.All<ConfGameBattlePasses>().SelectMany(static list => list.all).SelectMany(static each => each.variants);
        if (!data.IsBroken("@game_battle_passes") && !listed.Contains(at.Id))
            data.Fault(at, "", $"the season {at.Name} never begins; add it to the list of configs/game_battle_passes.yaml");
        foreach (var reward in season.tiers.SelectMany(static tier => new[] { tier.free_reward, tier.pass_reward }))
            if (data.Find(reward.proto_id) is { Record: ProtoEquipment } gift)
                if (!IsForPlayer(gift))
                    data.Fault(at, "tiers", $"the player cannot use {gift.Name}");
                else if (reward.amount > 1)
                    data.Fault(at, "tiers", $"the player needs only one {gift.Name}, not {reward.amount}");
    }

    void CheckBosses(Entry at, ConfBosses bosses)
    {
        int levels = data.All<ConfLevel>().Count(static level => level.is_boss);
        if (bosses.bosses.Count != levels)
            data.Fault(at, "bosses", $"there are {bosses.bosses.Count} bosses here, but {levels} levels with \"is_boss: true\"");
    }

    void CheckMarket(Entry at, ConfMarket market)
    {
        if (OffersOf(market).GroupBy(static offer => offer).FirstOrDefault(static same => same.Count() > 1) is { } twice)
            data.Fault(at, "sections", $"{data.Find(twice.Key)?.Name} is offered twice");
    }

    static IEnumerable<uint> OffersOf(ConfMarket market) =>
        market.sections.SelectMany(static section => section.items).OfType<ConfMarketSectionOfferItem>().Select(static item => item.offer);

    /// <summary>Checks that the player can buy an item of the market, or get it by playing.</summary>
    void CheckOffer(Entry at, ConfMarketOffer offer)
    {
        uint item = offer.offer.proto_id;
        string? name = data.Find(item)?.Name;
        bool isFree = offer.price.amount == 0;
        bool hasToBeGiven = isFree && offer.type is EnumMarketItemType.DEFAULT or EnumMarketItemType.CAMPAIGN;
        if (!IsForPlayer(data.Find(item)))
            data.Fault(at, "offer", $"the player cannot use {name}");
        else if (hasToBeGiven && !IsGivenByLevel(item) && !IsGivenAtStart(item))
            data.Fault(at, "price", "the player can never get this: it has no price, and no level gives it");
        else if (!isFree && data.Find(offer.price.proto_id) is { Record: ProtoItem } paid)
            data.Fault(at, "price", $"{paid.Name} is no currency");
        else if (offer.type == EnumMarketItemType.BATTLE_PASS && !IsGivenBySeason(item))
            data.Fault(at, "type", $"the player can never get this: no season gives {name}");
        else if (!data.IsBroken("@market/main") && !data.All<ConfMarket>().SelectMany(OffersOf).Contains(at.Id))
            data.Fault(at, "", $"no section of configs/market/main.yaml has {at.Name}");
    }

    // The next three methods also return true if a file cannot be read, because it may contain the item.

    bool IsGivenByLevel(uint item) => data.IsBroken("@level_rewards") || data.All<ConfLevelReward>().Any(reward => reward.item == item);

    bool IsGivenAtStart(uint item) => data.IsBroken("@characters/player")
        || data.All<ProtoCharacter>().Any(player => player.strid == "@characters/player" && player.default_equip.Contains(item));

    bool IsGivenBySeason(uint item) => !data.IsWhole
        || data.All<ConfBattlePass>().SelectMany(static season => season.tiers).Any(tier => tier.pass_reward.proto_id == item || tier.free_reward.proto_id == item);

    /// <summary>Checks that each upgrade has a price, is not cheaper than the previous upgrade, and makes no stat worse.</summary>
    void CheckImprovements(Entry at, ConfItemStats kind)
    {
        foreach (var (before, row) in kind.levels.Zip(kind.levels.Skip(1)))
        {
            if (row.price.Count == 0)
                data.Fault(at, "levels", $"level {row.level} needs its price");
            else if (before.price.Count > 0 && row.price[0].amount < before.price[0].amount)
                data.Fault(at, "levels", $"level {row.level} would cost {row.price[0].amount}, less than the level before it, which costs {before.price[0].amount}");
            foreach (var stat in row.stats)
                if (before.stats.Find(known => known.type == stat.type) is { } known && IsWorse(stat, known))
                    data.Fault(at, "levels", Invariant($"level {row.level} would be worse than the level before it: {stat.type} goes from {known.value} to {stat.value}"));
        }
    }

    static bool IsWorse(ConfStatValue stat, ConfStatValue before) =>
        stat.type == EnumStatType.RELOAD ? stat.value > before.value : stat.value < before.value;

    void CheckAffix(Entry at, ConfAffix affix)
    {
        if (affix.value_type == EnumValueType.MULTIPLIER && affix.affixes_info.Find(static row => row.value is < 0 or > 1) is { } row)
            data.Fault(at, "affixes_info", Invariant($"a MULTIPLIER of {row.value} means {row.value * 100} %; for 3 %, write 0.03"));
    }

    void CheckSeries(Entry at, ConfEquipmentOutfitTiersInfo series)
    {
        foreach (var kind in series.equipments_info)
            foreach (var thing in kind.tiers_info.Select(tier => data.Find(tier.proto)))
                if (thing?.Record is ProtoItem item && !item.equipment_slot.Contains(kind.equipment_type))
                    data.Fault(at, "equipments_info", $"{thing.Name} does not fit {kind.equipment_type}; see its equipment_slot");
    }

    void CheckClothes(Entry at, ProtoOutfitEquipment clothes)
    {
        CheckEquipment(at, clothes, clothes.level_stats.Count);
        Needs(at, "a piece of clothing", "", "name icon prefab equipment_slot upgrade_resource");
    }

    void CheckWeapon(Entry at, ProtoWeapon weapon)
    {
        CheckEquipment(at, weapon, weapon.level_stats.Count);
        if (!IsPlayers(weapon))
            return;
        Needs(at, "a weapon of the player", "tech_stats", "shot_duration duration_reload magazine shot_bullet");
        Needs(at, "a weapon of the player", "", "name icon prefab type equipment_slot upgrade_resource level_stats shoot_sfx");
        var firstOfName = data.Entries.Find(other => other.Record is ProtoWeapon first && IsPlayers(first) && first.name == weapon.name)!;
        if (weapon.name.Length > 0 && firstOfName.File != at.File)
            data.Fault(at, "name", $"{firstOfName.Name} has the same name");
        CheckShown(at, weapon);
    }

    /// <summary>Checks that an item fits its equipment slots, and that it has a row of values for each upgrade level.</summary>
    void CheckEquipment(Entry at, ProtoEquipment equipment, int rows)
    {
        bool isWeapon = equipment is ProtoWeapon;
        foreach (var slot in equipment.equipment_slot)
        {
            bool isForWeapons = slot is EnumUnitEquipmentSlot.WEAPON_1 or EnumUnitEquipmentSlot.WEAPON_2 or EnumUnitEquipmentSlot.MELEE_WEAPON;
            if (isForWeapons != isWeapon)
                data.Fault(at, "equipment_slot", $"{slot} is {(isWeapon ? "no" : "a")} slot for weapons");
        }
        long last = data.All<ConfGradesInfo>().SelectMany(static info => info.grades_info).Max(static row => row.grade_level + (long?)row.max_craft_level) ?? 0;
        if (equipment.upgrade_resource > 0 && rows > 0 && rows <= last)
            data.Fault(at, "level_stats", $"it can be upgraded to level {last}, but has only {rows} rows, so the last upgrades would do nothing");
    }

    /// <summary>Checks that the market shows a weapon's real stats. The market adds "upgrades_delta" to the usual stats of the weapon's type.</summary>
    void CheckShown(Entry at, ProtoWeapon weapon)
    {
        const float Tolerance = 0.05f;
        bool isOffered = data.All<ConfMarketOffer>().Any(offer => offer.offer.proto_id == at.Id);
        var kind = data.All<ConfItemStats>().FirstOrDefault(kind => kind.type == weapon.type && kind.levels.Count > 0);
        if (!isOffered || kind == null || weapon.level_stats is not [var row, ..])
            return;
        if (!kind.levels[0].stats.Exists(IsShownWrong))
            return;
        var deltas = kind.levels[0].stats.Select(stat => Invariant($"{{type: {stat.type}, value: {Real(stat.type) - stat.value:0.##}}}"));
        data.Fault(at, "upgrades_delta", $"the market would show the values of a usual {weapon.type} instead of this one's; "
            + $"it needs \"upgrades_delta: [{string.Join(", ", deltas)}]\"");

        bool IsShownWrong(ConfStatValue stat)
        {
            float delta = weapon.upgrades_delta.Find(delta => delta.type == stat.type)?.value ?? 0;
            return MathF.Abs((stat.value + delta) / Real(stat.type) - 1) > Tolerance;
        }

        float Real(EnumStatType type) => type switch
        {
            EnumStatType.DAMAGE => (row.damage_min + row.damage_max) / 2,
            EnumStatType.RELOAD => weapon.tech_stats.duration_reload,
            _ => 1 / SecondsOfShot(weapon.tech_stats),
        };
    }

    /// <summary>Returns the seconds from one shot to the next. A weapon with a single bullet reloads after each shot.</summary>
    static float SecondsOfShot(ConfWeaponClass stats) => stats.shot_duration + (stats.magazine == 1 ? stats.duration_reload : 0);

    /// <summary>Checks that a character has a body, a weapon, and slots for its equipment.</summary>
    void CheckCharacter(Entry at, ProtoCharacter character)
    {
        var parts = character.default_equip.Select(data.Find).OfType<Entry>().ToList();
        var weapons = parts.FindAll(static part => part.Record is ProtoWeapon);
        var bodies = parts.FindAll(static part => part.Record is ProtoUnit);
        var withoutSlot = parts.Find(part => part.Record is ProtoEquipment { equipment_slot: { Count: > 0 } slots } && !slots.Exists(HasSlot));
        var onlyForPlayer = at.Name == "@characters/player" ? null
            : weapons.Find(static weapon => weapon.Record is ProtoWeapon { script.fn.Length: > 0, capacity: 0 });
        if (withoutSlot != null)
            data.Fault(at, "equipment_slots", $"{withoutSlot.Name} has no slot there: it needs {string.Join(" or ", ((ProtoEquipment)withoutSlot.Record).equipment_slot)}");
        else if (HasSlot(EnumUnitEquipmentSlot.WEAPON_1) && weapons.Count == 0)
            data.Fault(at, "default_equip", $"{at.Name} has a slot for a weapon, but no weapon");
        else if (onlyForPlayer != null)
            data.Fault(at, "default_equip", $"only the player can fire {onlyForPlayer.Name}: others need a weapon with \"script: weapon.Enemy\", \"capacity\", \"fireRate\" and \"reloadTime\"");
        else if (bodies.Count == 0 && parts.Count > 0 && data.IsWhole)
            data.Fault(at, "default_equip", $"{at.Name} has no body: one of these has to be a ProtoUnit");
        else
            foreach (var weapon in weapons)
                Needs(weapon, weapon.Name, "", ((ProtoWeapon)weapon.Record).script.fn.Length > 0 ? "level_stats shoot_sfx" : "level_stats");
        bodies.ForEach(CheckBody);

        bool HasSlot(EnumUnitEquipmentSlot name) => character.equipment_slots.Exists(slot => slot.name == name);
    }

    /// <summary>Checks that a unit can be defeated.</summary>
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
        if (!unit.states.Exists(static state => state.name == "done"))
            data.Fault(body, "states", $"{body.Name} would continue after it has fallen: its states need \"{{name: done, script: unit.Stop}}\"");
    }

    /// <summary>Reports levels that have the same name as an earlier level, or are easier than the previous level.</summary>
    void CheckOrder()
    {
        var inOrder = data.Entries.Where(static entry => entry.Record is ConfLevel { level_id: > 0 }).OrderBy(static entry => ((ConfLevel)entry.Record).level_id).ToList();
        foreach (var (before, at) in inOrder.Zip(inOrder.Skip(1)))
        {
            var (easier, level) = ((ConfLevel)before.Record, (ConfLevel)at.Record);
            if (inOrder.Find(other => ((ConfLevel)other.Record).name == level.name) is { } twin && twin != at)
                data.Fault(at, "name", $"{twin.Name} has the same name");
            // The level after a boss may ask for less power.
            if (level.target_power < easier.target_power && !easier.is_boss)
                data.Fault(at, "target_power", $"levels get harder, but {before.Name}, the level before it, already asks for {easier.target_power}");
            if (level.units_level < easier.units_level)
                data.Fault(at, "units_level", $"levels get harder, but {before.Name}, the level before it, already has units of level {easier.units_level}");
        }
    }

    void CheckStocks()
    {
        if (data.IsWhole && data.Entries.Find(static entry => entry.Type.Type == typeof(ProtoStock)) is { } stocks)
            foreach (var stock in Enum.GetValues<EnumStock>().Where(stock => stock != EnumStock.NONE && data.Find((uint)stock) == null))
                data.Fault(stocks, "", $"players would lose all their {stock}: saved games refer to it by the id {(uint)stock}, which no record has");
    }

    /// <summary>Checks that each star of a level can be won, and that no two stars ask for the same thing.</summary>
    public void CheckStars(Entry at, int enemies)
    {
        var level = (ConfLevel)at.Record;
        (uint Goal, uint Value, string Star)[] stars =
            [(level.star_1_goal, level.star_1_value, "star_1"), (level.star_2_goal, level.star_2_value, "star_2"), (level.star_3_goal, level.star_3_value, "star_3")];
        foreach (var (goal, value, star) in stars)
            if (data.Find(goal) is not { Record: ConfTask task } asked)
                continue;
            else if (task.type == EnumGoalsType.LOCATION_COLLECT_STAR)
                data.Fault(at, $"{star}_goal", "this star cannot be won: collecting stars counts for quests, not in a level");
            else if (task.description.Length == 0)
                data.Fault(asked, "", "stars of levels ask for this task, so it needs its description");
            else if (Array.Exists(stars, other => other.Star != star && (other.Goal, other.Value) == (goal, value)))
                data.Fault(at, $"{star}_goal", "two stars of this level ask for the same thing");
            else if (MostOf(task.type) is { } most && value > most)
                data.Fault(at, $"{star}_value", $"this star cannot be won: it asks for {value}, but {most} is the most that is possible");

        int? MostOf(EnumGoalsType type) => type switch
        {
            EnumGoalsType.KILL_ENEMY or EnumGoalsType.KILL_ENEMY_HEADSHOT => enemies,
            EnumGoalsType.HEALTH or EnumGoalsType.ACCURACY => 100,
            EnumGoalsType.USED_ABILITY => 10,       // more uses in one level are unlikely
            _ => null,
        };
    }

    /// <summary>Reports items that the player can never get, and other records that are never used.</summary>
    /// <param name="texts">Strings in scripts and code. A string that ends in "_" or "/" stands for all records whose names begin with it.</param>
    public void CheckGifts(ICollection<string> texts)
    {
        if (!data.IsWhole)
            return;
        foreach (var entry in data.Entries.Where(entry => !data.IsNamed(entry.Id)))
            if (entry.Record is ProtoAbility)
                data.Fault(entry, "", $"the player can never get {entry.Name}: no clothes in configs/outfits have \"ability: {entry.Name}\"");
            else if (!texts.Any(text => RefersTo(text, entry.Name)))
                ReportUnused(entry);

        static bool RefersTo(string text, string name)
        {
            bool isBeginning = text is ['@', .., '_' or '/'];       // such as "@loot/profile_", to which a script adds a number
            return isBeginning ? name.StartsWith(text, StringComparison.Ordinal) : name == text;
        }
    }

    void ReportUnused(Entry entry)
    {
        bool isFoundByPath = entry.Name.Split('/')[^1] is "tier_2" or "tier_3";      // rewards find such records by replacing "tier_1" in a name
        if (entry.Record is ProtoOutfitEquipment or ProtoWeapon && IsForPlayer(entry) && !isFoundByPath)
            data.Fault(entry, "", $"the player can never get {entry.Name}: no offer in configs/market, no loot, season or level reward refers to it");
        else if (entry.Record is ProtoCharacter or ProtoUnit or ConfAffix or ConfLootSheet or ConfItemStats or ConfStat or ConfTask or ConfScriptLevelGoal or ConfShootable)
            data.Fault(entry, "", $"{entry.Name} is never used: no other record, scene, template or script refers to it");
    }

    static bool IsForPlayer(Entry? gift) => gift?.Record switch
    {
        ProtoUnit => false,
        ProtoWeapon weapon => IsPlayers(weapon),
        _ => true,
    };

    /// <summary>Reports the fields that a record needs but leaves out.</summary>
    /// <param name="part">The nested record that needs the fields, such as "tech_stats". Empty for the record itself.</param>
    void Needs(Entry at, string what, string part, string fields)
    {
        var node = part.Length == 0 ? at.Node : at.Node.Field(part) as YamlMappingNode;
        var missing = fields.Split(' ').Where(field => node?.Children.ContainsKey(field) != true).ToList();
        if (missing.Count > 0)
            data.Fault(at, part, $"{what} needs its {string.Join(", ", missing)}");
    }
}
