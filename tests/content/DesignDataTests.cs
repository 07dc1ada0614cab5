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
    public void Records_reach_the_game_as_they_were_written()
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
                level_stats: [{damage_min: 18}, {damage_min: 20}]
                """),
            ("configs/stocks.yaml", """
                - {strid: money, class: ProtoStock, id: 166039439}
                - {strid: "@elsewhere", class: ConfMarket, sections: [{items: [{class: ConfMarketSectionTitleItem, title: Guns}]}]}
                """)));
        Assert.Empty(problems.All);

        var pistol = configs.Get<ProtoWeapon>("@weapons/pistol");
        Assert.Equal((EnumItemType.PISTOL, "weapon", "weapon.Player"), (pistol.type, pistol.script.module, pistol.script.fn));
        Assert.Equal([EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.MELEE_WEAPON], pistol.equipment_slot);
        Assert.Equal("@weapons/pistol".ToCrc32(), pistol.id);
        Assert.Equal(166039439u, pistol.upgrade_resource);
        Assert.Equal((2.5f, 1f), (pistol.add_transform.t.y, pistol.add_transform.s.x));    // what is not written keeps its default
        Assert.Equal((8, 0.35f), (pistol.tech_stats.magazine, pistol.feedback_power));
        Assert.Equal([18, 20], pistol.level_stats.Select(row => row.damage_min));
        Assert.Equal("@stocks/money", configs.Get<ProtoStock>(166039439).strid);
        Assert.Equal("Guns", ((ConfMarketSectionTitleItem)configs.Get<ConfMarket>("@elsewhere").sections[0].items[0]).title);
    }

    [Theory]
    [InlineData("class: ProtoWeapn", 1, "\"ProtoWeapn\" is no record that can stand alone; did you mean \"ProtoWeapon\"?")]
    [InlineData("name: x", 1, "a record says what it is: \"class: ...\"")]
    [InlineData("class: ProtoWeapon\ntipe: PISTOL", 2, "ProtoWeapon has no field \"tipe\"; did you mean \"type\"?")]
    [InlineData("class: ProtoWeapon\ntype: PISTOLE", 2, "EnumItemType has no \"PISTOLE\"; did you mean \"PISTOL\"?")]
    [InlineData("class: ConfMarketOffer\ntype: 3", 2, "EnumMarketItemType has no \"3\"; it has DEFAULT, BATTLE_PASS, IN_APP, CAMPAIGN")]
    [InlineData("class: ProtoWeapon\nslot_max: -1", 2, "slot_max takes a whole number, not below 0, not \"-1\"")]
    [InlineData("class: ProtoWeapon\ncolor_marks: RED", 2, "color_marks takes a list: [...]")]
    [InlineData("class: ProtoWeapon\ntech_stats: 8", 2, "tech_stats takes the fields of a ConfWeaponClass: {...}")]
    [InlineData("class: ProtoWeapon\nupgrade_resource: \"@stocks/mony\"", 2, "there is no record \"@stocks/mony\"; did you mean \"@stocks/money\"?")]
    [InlineData("class: ProtoWeapon\naffixes: [\"@stocks/money\"]", 2, "@stocks/money is a ProtoStock, not a ConfAffix")]
    [InlineData("class: ProtoWeapon\nid: 166039439", 1, "@test has the number 166039439 of @stocks/money; its own is \"id: 1743392324\"")]
    [InlineData("class: ConfLootSheet\nitems:\n- {type: TAG_AFFIX, item: \"@stocks/money\"}", 3, "@stocks/money is a ProtoStock, not a ConfAffix")]
    public void Faults_name_the_line_and_what_was_wanted(string text, int line, string expected)
    {
        var problems = new Problems();
        Read(problems, ("configs/stocks.yaml", "- {strid: money, class: ProtoStock, id: 166039439}"), ("configs/test.yaml", text));
        Assert.Equal([new("configs/test.yaml", line, expected)], problems.All);
    }

    [Fact]
    public void A_level_that_moves_the_others_shows_what_has_to_follow()
    {
        var problems = new Problems();
        Read(problems,
            ("configs/difficulty.yaml", "- {strid: level_1, class: ConfLevelDifficulty}\n- {strid: level_2, class: ConfLevelDifficulty}"),
            ("configs/levels/list.yaml", "class: ConfUnitsList\nunits_datas: [{}, {}]"),
            ("configs/levels/town_1.yaml", "class: ConfLevel\nlevel_id: 1"),
            ("configs/levels/town_2.yaml", "class: ConfLevel\nunits_on_level_list_id: 2\nlevel_id: 2"),
            ("configs/levels/yard_1.yaml", "class: ConfLevel\nlevel_id: 2"),
            ("configs/town.yaml", "{class: ConfLocation, start_level_index: 0, finish_level_index: 1}"),
            ("configs/yard.yaml", "{class: ConfLocation, start_level_index: 1, finish_level_index: 1}")).CheckCampaign();
        Assert.Equal(
        [
            new("configs/levels/town_2.yaml", 2, "the last row of the list of units is 1"),
            new("configs/levels/town_2.yaml", 3, "position 1 in the list of all levels belongs to @town and @yard"),
            new("configs/levels/yard_1.yaml", 2, "this should be 3: levels are counted from 1 on, and each number is there once"),
            new("configs/levels/yard_1.yaml", 2, "there is no record \"@difficulty/level_3\""),
            new("configs/levels/yard_1.yaml", 2, "position 2 in the list of all levels belongs to no location"),
        ], problems.All);
    }

    [Fact]
    public void The_games_own_records_and_scripts_are_whole()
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
