using Korvel.Autogen;
using Korvel.Config;
using Korvel.Engine;

namespace Korvel.Vosk.Tests;

/// <summary>A small game without windows: three locations with two levels each.</summary>
sealed class ModelHost : IDisposable
{
    public const uint Money = (uint)EnumStock.MONEY, Experience = Character.EXP_CONFIG, Energy = (uint)EnumStock.ENERGY;
    public const uint Pistol = 1, Rifle = 2, Helmet = 3, Body = 4, Relic = 5, Stone = 6, ChestId = 7, Loot = 8, Nested = 9, Endless = 10, StarReward = 11, Token = 12;
    public const uint Affix = 20, Task = 30, StarTask = 31, Quest = 40, Level = 100, Location = 200;

    readonly Host _host = new(new() { Content = new MemoryContent(), Storage = new Storage(Directory.CreateTempSubdirectory("model").FullName) });
    readonly PackedBundleWriter _writer = new();

    public ModelHost(params uint[] withoutIds)
    {
        Add(Money, "@stocks/money", new ProtoStock());
        Add(Energy, "@stocks/energy", new ProtoStock());
        Add(Experience, "", new ProtoStock());
        Add(Token, "@stocks/token", new ProtoStock());
        Add(Item.RESERVED_SLOT_ID, "", new ProtoItem());
        Add(Pistol, "@weapons/pistol", Weapon(10, 20));
        Add(Rifle, "@weapons/rifle", Weapon(20, 40));
        Add(Helmet, "@equipment/helmet", new ProtoOutfitEquipment { equipment_slot = [EnumUnitEquipmentSlot.HEAD], upgrade_resource = Token, level_stats = [new() { hp = 100 }] });
        Add(Body, "@units/player", new ProtoUnit { equipment_slot = [EnumUnitEquipmentSlot.SKIN] });
        Add(Relic, "@items/relic", new ProtoOutfitEquipment { equipment_slot = [EnumUnitEquipmentSlot.ACCESSORY], upgrade_resource = Token, is_unique = true });
        Add(Stone, "@items/stone", new ProtoItem { slot_max = 10 });
        Add(ChestId, "@loot/chest", new ConfLootChest());
        Add(Loot, "@loot/level", new ConfLootSheet
        {
            amount = 2,
            items =
            [
                Row(Money, 0, 5, 5), Row(Stone, 1, 1, 1), Row(Helmet, 3, 1, 1), Row(ChestId, 0, 1, 1),
                new() { type = EnumLootType.LOOT_SHEET, item = Nested, drop_chance = 100 },
                new() { item = Rifle, drop_chance = 0 }, Row(Rifle, 0, 1, 1, needs: 2), Row(Energy, 0, 7, 7, needs: 1),
            ],
        });
        Add(Nested, "", new ConfLootSheet { items = [Row(Experience, 0, 3, 3)] });
        Add(Endless, "", new ConfLootSheet { items = [new() { type = EnumLootType.LOOT_SHEET, item = Endless, drop_chance = 100 }] });
        Add(StarReward, "", new ConfLootSheet { items = [Row(Money, 0, 10, 1000)] });
        Add(Affix, "", new ConfAffix { type = EnumModifier.MULTIPLIER_DAMAGE, affixes_info = [new() { value = 0.5f }, new() { value = 1 }] });
        Add(Task, "", new ConfTask { type = EnumGoalsType.KILL_ENEMY, result_type = EnumTaskResultType.VALUE_WITH_TARGET });
        Add(StarTask, "", new ConfTask { type = EnumGoalsType.LOCATION_COLLECT_STAR });
        Add(50, "@item_info/grades_info", new ConfGradesInfo { grades_info = [new() { quality = EnumItemQuality.RARE, grade_level = 1, max_craft_level = 5 }] });
        Add(51, "@item_info/upgrades_info", new ConfUpgradesInfo { upgrade_cost = [new() { level = 1, cost_weapon_money = 30, cost_weapon_resource = 2, cost_cloth_money = 20, cost_accessory_money = 10 }] });
        Add(52, "@player/player_info", new ConfPlayerInfo
        {
            player_info = new() { hp = 100, hp_cover = 50 },
            scale_info = [Scale(1, 30, 100), Scale(2, 40, 300), Scale(3, 50, 600)],
        });
        Add(53, "@game_bosses", new ConfBosses { bosses = [new() { name = "a" }, new() { name = "b" }, new() { name = "c" }] });
        Add(56, "", new ConfMarketOffer { offer = new() { proto_id = Pistol, amount = 1 }, price = new() { proto_id = Money, amount = 5 } });
        Add(54, "@levels/game_levels_0", new ConfGameLevels { locations = [.. new[] { Location, Location + 1, Location + 2 }.Except(withoutIds)] });
        Add(55, "@characters/player", new ProtoCharacter
        {
            equipment_slots = [.. new[] { EnumUnitEquipmentSlot.SKIN, EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2,
                EnumUnitEquipmentSlot.HEAD, EnumUnitEquipmentSlot.ACCESSORY }.Select(slot => new ConfEquipmentSlot { name = slot })],
            default_equip = [Body, Pistol],
        });
        for (uint i = 0; i < 6; i++)
            Add(Level + i, "", new ConfLevel { level_id = 10 - i, units_level = 1, star_1_goal = Task, star_1_value = 4, star_1_reward = 10, star_2_goal = Task, star_3_goal = Task });
        for (uint i = 0; i < 3; i++)
        {
            Add(Location + i, "", new ConfLocation { quest_id = Quest + i, start_level_index = i * 2, finish_level_index = i * 2 + 1, hidden_levels = i == 0 ? [5] : [] });
            Add(Quest + i, "", new ConfQuest
            {
                stage_1_task = StarTask, stage_1_value = 2, stage_1_proto_ids = [Location + i], stage_1_reward = StarReward,
                stage_2_task = StarTask, stage_2_value = 4, stage_2_proto_ids = [Location + i], stage_2_reward = StarReward,
            });
        }
        G.Configs = new(AutogenBundle.createById, AutogenBundle.id2type);
        G.Configs.Load(_writer.Write());
        G.Character = new();
        G.Character.Inventory.Init(20, 20, 3, null);
        WorldNavigator.Init([.. Enumerable.Range(0, 6).Select(i => G.Configs.Find<ConfLevel>(Level + (uint)i)).OfType<ConfLevel>()]);
        WorldNavigator.SetConfig(G.Configs.Get<ConfGameLevels>("@levels/game_levels_0"));

        void Add(uint id, string name, ConfBase record)
        {
            (record.id, record.strid) = (id, name);
            if (!withoutIds.Contains(id))
                _writer.Add(id, name, record);
        }
    }

    static ConfLootItem Row(uint item, uint weight, uint least, uint most, uint needs = 0) => new()
    {
        item = item, weight = weight, drop_chance = 100, amount_min = least, amount_max = most,
        needs = needs > 0 ? EnumNeedsType.LEVEL_LVL_EFFECTIVE : EnumNeedsType.NONE, needs_value_min = needs,
    };

    static ProtoWeapon Weapon(float least, float most) => new()
    {
        upgrade_resource = Token,
        equipment_slot = [EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2],
        tech_stats = new() { shot_duration = 0.5f, magazine = 10.9f, duration_reload = 2, shot_crit_chance = 0.1f, shot_bullet = 1 },
        level_stats = [new() { damage_min = least, damage_max = most }],
    };

    static ConfPlayerScale Scale(uint level, uint energy, ulong experience) =>
        new() { level = level, energy_limit = energy, energy_recover = 6, exp_required = experience };

    /// <summary>Loads the sections of a saved game in the same order as the real game.</summary>
    public static void Load(DataGame data)
    {
        G.LMemory.Load(data);
        Save.Progress.Load(data);
        Save.Chests.Load(data);
        G.Quests.Load(data);
        G.Character.Load(data);
    }

    /// <summary>Returns a copy of the game's current state. Writes nothing to the disk.</summary>
    public static DataGame Saved()
    {
        var data = new DataGame();
        G.LMemory.Save(data);
        Save.Progress.Save(data);
        Save.Chests.Save(data);
        G.Quests.Save(data);
        G.Character.Save(data);
        var copy = new DataGame();
        data.CloneTo(ref copy);
        return copy;
    }

    public static string Text(DataGame data)
    {
        data.energy = default;
        data.items.RemoveAll(item => item.amount == 0);     // the game saves items that are used up, but does not load them
        data.items = data.items.ConvertAll(item => item with { id = Math.Min(item.id, Item.Uid(21)) });     // the ids of currencies (21 and above) can change during loading, so tests must not compare them
        var writer = new sheaf.MsgPackDataWriter();
        sheaf.MetaIO.Write(data, writer, sheaf.MetaSyncOpts.NONE);
        return Convert.ToHexString(writer.Written);
    }

    public void Dispose() => _host.Dispose();
}
