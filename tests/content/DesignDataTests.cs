using Korvel.Autogen;
using Korvel.Config;

namespace Korvel.Content.Tests;

public class DesignDataTests
{
    static DesignData Read(Problems problems, params (string Path, string Text)[] files) => new(files, problems);

    static Configs Load(DesignData data)
    {
        var configs = new Configs(AutogenBundle.createById, AutogenBundle.id2type);
        configs.Load(data.Pack());
        return configs;
    }

    [Fact]
    public void The_game_loads_records_as_they_are_written_in_YAML()
    {
        var problems = new Problems();
        var configs = Load(Read(problems,
            ("configs/weapons/pistol.yaml", """
                class: ProtoWeapon
                type: PISTOL
                script: weapon.Player
                equipment_slot: [WEAPON_1, MELEE_WEAPON]
                upgrade_resource: "@stocks/money"
                add_transform: {t: [1, 2.5, -3]}
                tech_stats: {magazine: 8}
                level_stats: [{damage_min: 18, damage_max: 24}, {damage_min: 20, damage_max: 27}]
                """),
            ("configs/stocks.yaml", """
                - {strid: money, class: ProtoStock, id: 166039439}
                - {strid: "@elsewhere", class: ConfMarket, sections: [{name: Guns, icon: gun, items: [{class: ConfMarketSectionTitleItem, title: Guns}]}]}
                """)));
        Assert.Empty(problems.All);

        var pistol = configs.Get<ProtoWeapon>("@weapons/pistol");
        Assert.Equal((EnumItemType.PISTOL, "weapon", "weapon.Player"), (pistol.type, pistol.script.module, pistol.script.fn));
        Assert.Equal([EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.MELEE_WEAPON], pistol.equipment_slot);
        Assert.Equal("@weapons/pistol".ToCrc32(), pistol.id);
        Assert.Equal(166039439u, pistol.upgrade_resource);
        Assert.Equal((2.5f, 1f), (pistol.add_transform.t.y, pistol.add_transform.s.x));    // the file sets no scale (s), so it is 1
        Assert.Equal((8, 0.35f), (pistol.tech_stats.magazine, pistol.feedback_power));
        Assert.Equal([18, 20], pistol.level_stats.Select(row => row.damage_min));
        Assert.Equal("@stocks/money", configs.Get<ProtoStock>(166039439).strid);
        Assert.Equal("Guns", ((ConfMarketSectionTitleItem)configs.Get<ConfMarket>("@elsewhere").sections[0].items[0]).title);
    }

    [Theory]
    [InlineData("class: ProtoWeapn", 1, "there are no records of the class \"ProtoWeapn\"; did you mean \"ProtoWeapon\"?")]
    [InlineData("name: x", 1, "a record needs its class: \"class: ...\"")]
    [InlineData("class: ProtoWeapon\ntipe: PISTOL", 2, "ProtoWeapon has no field \"tipe\"; did you mean \"type\"?")]
    [InlineData("class: ProtoWeapon\ntype: PISTOLE", 2, "EnumItemType has no \"PISTOLE\"; did you mean \"PISTOL\"?")]
    [InlineData("class: ConfMarketOffer\ntype: 3", 2, "EnumMarketItemType has no \"3\"; it has DEFAULT, BATTLE_PASS, IN_APP, CAMPAIGN")]
    [InlineData("class: ProtoWeapon\nslot_max: -1", 2, "slot_max takes a whole number, not below 0, not \"-1\"")]
    [InlineData("class: ProtoWeapon\ncolor_marks: RED", 2, "color_marks takes a list: [...]")]
    [InlineData("class: ProtoWeapon\nlevel_stats: {first: {damage_min: 8}, grows: 1.1, levels: 3}", 2, "level_stats takes a list: [...], or rows that grow evenly: {first: {...}, growth: 1.1, levels: 16}")]
    [InlineData("class: ProtoWeapon\ntech_stats: 8", 2, "tech_stats takes the fields of a ConfWeaponClass: {...}")]
    [InlineData("class: ProtoWeapon\nupgrade_resource: \"@stocks/mony\"", 2, "there is no record \"@stocks/mony\"; did you mean \"@stocks/money\"?")]
    [InlineData("class: ProtoWeapon\naffixes: [\"@stocks/money\"]", 2, "@stocks/money is a ProtoStock, not a ConfAffix")]
    [InlineData("class: ConfLootSheet\nitems:\n- {type: TAG_AFFIX, drop_chance: 100, item: \"@stocks/money\"}", 3, "@stocks/money is a ProtoStock, not a ConfAffix")]
    public void Errors_in_records_name_the_line_and_what_was_expected(string text, int line, string expected)
    {
        var problems = new Problems();
        Read(problems, ("configs/stocks.yaml", "- {strid: money, class: ProtoStock, id: 166039439}"), ("configs/test.yaml", text));
        Assert.Equal([new("configs/test.yaml", line, expected)], problems.All);
    }

    [Fact]
    public void Two_records_with_the_same_id_are_both_reported()
    {
        var problems = new Problems();
        Read(problems, ("configs/copy.yaml", "class: ProtoWeapon\nid: 81"), ("configs/first.yaml", "class: ProtoWeapon\nid: 81"));
        Assert.Equal([$"configs/copy.yaml {"@copy".ToCrc32()}", $"configs/first.yaml {"@first".ToCrc32()}"],
            problems.All.Select(problem => $"{problem.File} {problem.Text.Split("id: ")[1].Trim('"')}"));
    }

    [Fact]
    public void Levels_are_numbered_in_the_order_of_their_locations()
    {
        var problems = new Problems();
        const string Level = "class: ConfLevel\nenemies: [\"@gunner\"]\ndifficulty: {hp_mult: ";
        var configs = Load(Read(problems,
            ("configs/campaign.yaml", "class: ConfGameLevels\nlocations: [\"@yard\", \"@town\"]"),
            ("configs/gunner.yaml", "class: ProtoCharacter"),
            ("configs/quay.yaml", Level + "3}"), ("configs/ride.yaml", Level + "2}"), ("configs/wall.yaml", Level + "4}"),
            ("configs/town.yaml", "class: ConfLocation\nlevels: [\"@wall\"]"),
            ("configs/yard.yaml", "class: ConfLocation\nlevels: [\"@ride\", \"@quay\"]")));
        Assert.Empty(problems.All);
        Assert.Equal([(0u, 1u), (2u, 2u)], configs.Get<ConfGameLevels>("@campaign").locations.ConvertAll(configs.Get<ConfLocation>).Select(location => (location.start_level_index, location.finish_level_index)));
        foreach (var (name, number) in new[] { ("@ride", 1u), ("@quay", 2u), ("@wall", 3u) })
        {
            var level = configs.Get<ConfLevel>(name);
            Assert.Equal((number, number + 1f), (level.level_id, configs.Get<ConfLevelDifficulty>($"@difficulty/level_{number}").hp_mult));
            Assert.Equal([configs.Get<ProtoCharacter>("@gunner").id], configs.Get<ConfUnitsList>("@levels/units_list").units_datas[(int)level.units_on_level_list_id].units);
        }
    }

    [Fact]
    public void Levels_that_are_in_no_location_or_set_their_own_number_are_reported()
    {
        var problems = new Problems();
        Read(problems,
            ("configs/campaign.yaml", "class: ConfGameLevels\nlocations: [\"@yard\"]"),
            ("configs/gunner.yaml", "class: ProtoCharacter"),
            ("configs/quay.yaml", "class: ConfLevel\nlevel_id: 2\ndifficulty: {hp_mul: 2}\nenemies: [\"@quay\"]"),
            ("configs/ride.yaml", "class: ConfLevel"),
            ("configs/town.yaml", "class: ConfLocation"),
            ("configs/wall.yaml", "class: ConfLevel"),
            ("configs/yard.yaml", "class: ConfLocation\nlevels: [\"@quay\", \"@ride\",\n  \"@quay\"]"));
        Assert.Equal(
        [
            "configs/quay.yaml:2 level_id is calculated from the lists \"levels\" of the locations; leave it out",
            "configs/quay.yaml:3 ConfLevelDifficulty has no field \"hp_mul\"; did you mean \"hp_mult\"?",
            "configs/quay.yaml:4 @quay is a ConfLevel, not a ProtoCharacter",
            "configs/ride.yaml:1 @ride needs a list of ProtoCharacter: \"enemies: [...]\"",
            "configs/ride.yaml:1 a level needs its difficulty: \"difficulty: {hp_mult: 1, damage_mult: 1}\"",
            "configs/town.yaml:1 @town is in no campaign; add it to the list of configs/levels/game_levels_0.yaml",
            "configs/wall.yaml:1 @wall is in no location; add it to the list \"levels\" of one in configs/locations",
            "configs/yard.yaml:3 @quay is in a location already",
        ], problems.All.Select(problem => $"{problem.File}:{problem.Line} {problem.Text}").Order(StringComparer.Ordinal));
    }

    [Fact]
    public void Items_that_players_can_never_get_are_reported()
    {
        const string Weapon = "class: ProtoWeapon\nscript: weapon.Player\n";
        var problems = new Problems();
        var data = Read(problems,
            ("configs/blaster.yaml", Weapon),
            ("configs/body.yaml", "class: ProtoUnit"),
            ("configs/bow.yaml", Weapon),
            ("configs/cap.yaml", "class: ProtoOutfitEquipment"),
            ("configs/spear.yaml", "class: ProtoWeapon"),
            ("configs/prize_3.yaml", "class: ConfLootSheet"),
            ("configs/sheet.yaml", "class: ConfLootSheet\nitems: [{type: EQUIPMENT, item: \"@cap\", drop_chance: 100, amount_min: 1, amount_max: 1}]"));
        new Playable(data).CheckGifts(["@bow", "@prize_"]);
        Assert.Equal(["configs/blaster.yaml:1 the player can never get @blaster: no offer in configs/market, no loot, season or level reward refers to it",
                "configs/body.yaml:1 @body is never used: no other record, scene, template or script refers to it",
                "configs/sheet.yaml:1 @sheet is never used: no other record, scene, template or script refers to it"],
            problems.All.Select(static problem => $"{problem.File}:{problem.Line} {problem.Text}"));
    }

    [Fact]
    public void Rows_that_grow_evenly_can_be_written_as_one_entry()
    {
        var problems = new Problems();
        var configs = Load(Read(problems,
            ("configs/rifle.yaml", "class: ProtoWeapon\nlevel_stats: {first: {damage_min: 8, damage_max: 12.25}, growth: 1.115, levels: 3}"),
            ("configs/vest.yaml", "class: ProtoOutfitEquipment\nlevel_stats: {first: {hp: 14}, growth: 1.18, levels: 4, round: 1}")));
        Assert.Empty(problems.All);
        Assert.Equal([(8f, 12.25f), (8.9f, 13.7f), (9.9f, 15.2f)], configs.Get<ProtoWeapon>("@rifle").level_stats.Select(row => (row.damage_min, row.damage_max)));
        Assert.Equal([14f, 17f, 19f, 23f], configs.Get<ProtoOutfitEquipment>("@vest").level_stats.Select(row => row.hp));
    }

    [Fact]
    public void The_records_and_scripts_of_the_game_have_no_mistakes()
    {
        var problems = new Problems();
        string content = Path.Combine(GameFolder(), "content");
        var data = Read(problems, [.. Packing.Files(content, "configs", "*.yaml")]);
        Assert.NotEmpty(Packing.Compile(content, problems).Modules);
        Assert.Empty(problems.All);
        var configs = Load(data);
        foreach (uint id in configs.GetList().Keys)
            Assert.NotNull(configs.Find<ConfBase>(id));
    }

    static string GameFolder()
    {
        var at = new DirectoryInfo(AppContext.BaseDirectory);
        while (!File.Exists(Path.Combine(at!.FullName, "Vosk.slnx")))
            at = at.Parent;
        return at.FullName;
    }
}
