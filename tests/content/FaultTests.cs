namespace Korvel.Content.Tests;

/// <summary>Tests the messages for all kinds of mistakes in the content. Each expected message begins with the line number.</summary>
public class FaultTests
{
    /// <summary>Function bodies with one mistake each. Line 1 of each script is "func Main() {", so the body begins in line 2.</summary>
    static readonly (string Body, string Expected)[] Bodies =
    [
        ("var x = nothing", "2 there is no variable or function \"nothing\""),
        ("nothing = 1", "2 there is no variable \"nothing\""),
        ("var a = 1\nvar a = 2", "3 \"a\" is declared twice"),
        ("var a", "2 \"a\" needs a type or a value"),
        ("var a: Thing", "2 there is no type \"Thing\""),
        ("var a = [:]", "2 an empty map does not say what is in it; give the variable a type: var ages: [string]int = [:]"),
        ("var a = 1.2.3", "2 1.2.3 is no number"),
        ("var a = \"abc\\", "2 the text has no closing quote"),
        ("var a = 1 +* 2", "2 a value was expected, not \"*\""),
        ("if a b { Wait(1) }\nWait(1)", "2 { was expected, not \"b\""),

        ("var n: int = \"text\"", "2 int was expected, not string"),
        ("var n = 1\nn = \"text\"", "3 int was expected, not string"),
        ("var a, b = \"x\"", "2 2 values were expected, but this gives 1"),
        ("var l = [1]\nvar x = l[\"a\"]", "3 int was expected, not string"),
        ("var m = [\"a\": 1]\nm[5] = 1", "3 string was expected, not int"),
        ("var n = 1\nn[0] = 3", "3 int has no elements"),
        ("var a = -\"abc\"", "2 -string has no meaning"),
        ("var a = \"a\" == 1", "2 string == int has no meaning"),
        ("var a = \"x\" * 2", "2 string * int has no meaning"),
        ("Camera_Activate(EnumLevelType.BOSS)", "2 EnumCameraType was expected, not EnumLevelType"),
        ("GetUnits(EVIL, DEAD)", "2 there is no variable \"DEAD\", and EnumGetUnitsAliveFilter has no such member; it has ANY, ALIVE, DIED"),
        ("var e: Entity = 5", "2 Entity was expected, not int"),
        ("if 1 { }", "2 a condition was expected, not int"),
        ("for x in 5 { }", "2 a list or a map was expected, not int"),
        ("for x, y in [5] { }", "2 only a map gives two variables: a key and its value"),
        ("var t = \"a\" + [1]", "2 []int cannot be joined to a text"),
        ("WaitGameEvent(\"x\", func(a: []any) { yield })", "2 func ([]any) was expected, not coro func ([]any)"),

        ("var l = new ConfLevel\nl.nme = 1", "3 ConfLevel has no field \"nme\"; did you mean \"name\"?"),
        ("TRS_tfm(GetPlayer()).position.y = 1", "2 this changes a copy of the Vector3; change it in a variable and set it as a whole"),
        ("Wait(1, 2)", "2 Wait takes 1 argument, not 2"),
        ("Nothing(1)", "2 there is no function \"Nothing\""),
        ("start(func() { })", "2 there is no function \"start\"; did you mean \"Start\"?"),
        ("var who = \"@cuter\"\nwho = \"@\" + who", "2 there is no record \"@cuter\"; did you mean \"@cutter\"?"),
        ("State_Set(GetPlayer(), \"fier\")", "2 there is no state \"fier\"; did you mean \"fire\"?"),
        ("if State_name(GetPlayer()) == \"fiire\" { Wait(1) }", "2 there is no state \"fiire\"; did you mean \"fire\"?"),
        ("var n = 1\nn(2)", "3 int cannot be called"),
        ("var n = Wait(1)", "2 this gives no value"),
        ("var n = 1\nn == 2", "3 this changes nothing"),
        ("return 1", "2 the function has no result; write its type after the arguments"),
        ("break", "2 break is in no loop"),
        ("return\nWait(1)", "3 this is never reached, because the line before it always leaves"),
        ("var i = 0\nwhile i < 3 { var k = i }", "3 this loop never ends: it does not wait, and nothing in it can change its condition"),
        ("var i = 0\nwhile i < 3 { GetPlayer() }", "3 this loop never ends: it does not wait, and nothing in it can change its condition"),
        ("for i in 3..0 { GetPlayer() }", "2 a range counts up and does not include its end: there is nothing from 3 to 0"),
        ("while Health_IsAlive(GetPlayer()) { }", "2 this loop never ends: it does not wait, and nothing in it can change its condition"),
        ("var end = Time() + 1\nwhile Time() < end { GetPlayer() }", "3 this loop never ends: it does not wait, and nothing in it can change its condition"),
        ("var asks = func(): bool { return true }\nwhile asks() { }", "3 this loop never ends: it does not wait, and nothing in it can change its condition"),
        ("while true { var n = 1 }", "2 this loop never ends and never waits: it needs a yield, a Wait or a break"),
        ("while true { Wait(0) }", "2 Wait(0) does not wait; use yield to wait for the next frame"),
        ("Wait(600)", "2 Wait takes seconds, and for 600 of them the game would seem to be frozen"),
        ("paral { }", "2 a group without branches never ends"),

        ("defer { return }", "2 deferred code cannot return"),
        ("defer {\nyield }", "3 deferred code cannot wait"),
        ("defer {\nWait(1) }", "3 deferred code cannot wait"),
        ("while true { yield; defer { break } }", "2 break is in no loop; deferred code cannot leave the one around it"),
        ("defer { defer { } }", "2 deferred code cannot defer more"),

        ("var f = func(): int { if Rand() > 1 { return 1 } }", "2 the function can end without returning a value"),
        (string.Join('\n', Enumerable.Range(0, 64).Select(i => $"var v{i} = 1")), "1 the function has more than 63 variables at once"),
        ("var x = " + string.Concat(Enumerable.Repeat("\"a\" + (", 40)) + "1" + new string(')', 40), "2 this expression is too long; put a part of it into a variable"),
        ("var x = 1\n" + string.Join('\n', Enumerable.Repeat("x = x + x * x - x", 3000)), "1 the function is too long: 38 KB of code, and jumps reach 32 KB; divide it"),
    ];

    /// <summary>Whole files with one mistake each, from all folders of the content.</summary>
    static readonly (string File, string Text, string Expected)[] Files =
    [
        ("scripts/Wait.quill", "func Main() { }", "1 the game itself uses the name \"Wait\"; give the module another one"),
        ("scripts/itself.quill", "import itself", "1 a module cannot import itself"),
        ("scripts/stranger.quill", "import nobody", "1 there is no module \"nobody\""),
        ("scripts/shy.quill", "func Main() { body0.Main() }", "1 import body0 to use what it has"),
        ("scripts/twice.quill", "var a = 1\nfunc a() { }", "2 \"a\" is declared twice"),
        ("scripts/ways.quill", "\nfunc Main(n: int): int {\n  if n > 1 { return 1 }\n}", "2 Main can end without returning a value"),
        ("scripts/circle.quill", "func Main() {\n  Wait(1)\n  Main()\n}", "3 this never ends: Main gets here every time, and this call leads back to it"),
        ("scripts/whir.quill", "func Main() { Sound_PlayOneShot(\"whir\") }", "1 whir is a looping sound, but a sound that ends by itself is needed here"),
        ("scripts/pair.quill", "var a, b = \"x\"", "1 module variables get their initial values one by one"),
        ("scripts/map.quill", "var m = [:]", "1 an empty map does not say what is in it; give the variable a type: var ages: [string]int = [:]"),
        ("scripts/early.quill", "var m = Rand()", "1 the initial value of a module variable has to be a plain value, a list or map of them, or new"),
        ("scripts/many.quill", string.Join('\n', Enumerable.Range(0, 129).Select(i => $"var v{i} = 1")), "1 129 variables, including those of imported modules, are too many: a module has room for 128"),
        ("scripts/names.quill", "func Main() { GetWindow(\"NobodysWindow\") }", "1 there is no window \"NobodysWindow\""),
        ("scripts/hint.quill", "func Main() { GetTutorialWindow().ShowTextTutorial(\"Teach/Nothing\") }", "1 there is no text \"Teach/Nothing\""),
        ("scripts/effect.quill", "func Main() {\n  GetFromPool(\"Objects/Nothing\") }", "2 there is no template \"Objects/Nothing\""),
        ("scripts/variable.quill", "func Main() {\n  var effect = \"Objects/Nothing\" }", "2 there is no template \"Objects/Nothing\""),
        ("scripts/event.quill", "func Main() { WaitGameEvent(\"Weapon_EnterCombta\", func(a: []any) { }) }", "1 there is no event \"Weapon_EnterCombta\"; did you mean \"Weapon_EnterCombat\"?"),
        ("scripts/child.quill", "func Main() { FindTrs(\"PlayerStart\").FindChild(\"PlayerStart/Close\") }", "1 there is no object \"PlayerStart/Close\": objects are found by their own name, without a path"),
        ("scripts/picture.quill", "func Main() { Card(\"UI/Icons/fcae\") }\nfunc Card(icon: string) { }", "1 there is no icon \"UI/Icons/fcae\""),
        ("scripts/words.quill", "func Main(): string { return \"Jump/Hnit\" }", "1 there is no text \"Jump/Hnit\""),
        ("scripts/remote.quill", "func Main() { if GetRemoteBoolValue(\"MeleEnabled\") { Wait(1) } }", "1 there is no remote value \"MeleEnabled\" in the table of src/game/services/remote/RemoteConfigs.cs"),
        ("scripts/mine.txt", "func Main() { }", "0 this file is never read: files in scripts end in .quill"),
        ("scene/Hill.yaml", "", "0 this file is never read: there is no kind of content \"scene\"; did you mean \"scenes\"?"),
        ("scripts/open.quill", "func Main() {\n  Wait(1)", "2 a closing } is missing before the end of file"),

        ("configs/tab.yaml", "class: ProtoWeapon\ntech_stats:\n\tmagazine: 8", "3 a line begins with spaces, never with a tab"),
        ("configs/bracket.yaml", "class: ProtoWeapon\ntype: [PISTOL\nid: 70", "2 this [ is never closed"),
        ("configs/key.yaml", "class: ProtoWeapon\nid: 71\n[type]: PISTOL", "3 the name of a field was expected"),
        ("configs/double.yaml", "class: ProtoWeapon\nid: 72\ntype: PISTOL\ntype: PISTOL", "4 Duplicate key type"),
        ("configs/comma.yaml", "class: ProtoWeapon\nid: 73\nfeedback_power: 1,5", "3 feedback_power takes a number, not \"1,5\""),
        ("configs/nan.yaml", "class: ProtoWeapon\nid: 74\nfeedback_power: NaN", "3 feedback_power takes a number, not \"NaN\""),
        ("configs/huge.yaml", "class: ProtoWeapon\nid: 75\nslot_max: 99999999999", "3 slot_max takes a whole number, not below 0, not \"99999999999\""),
        ("configs/empty_gun.yaml", "class: ProtoWeapon\nid: 90\ntech_stats: {magazine: 0}", "3 magazine is 0, but has to be 1 to 200"),
        ("configs/point.yaml", "class: ProtoWeapon\nid: 128\ntech_stats: {magazine: 2.4}", "3 magazine is 2.4, but has to be whole"),
        ("configs/mask.yaml", "class: ProtoStock\nid: 131\nname: Jump\nicon: UI/Icons/mask", "4 @hood has this icon, too: is one of them a copy?"),
        ("configs/hood.yaml", "class: ProtoStock\nid: 132\nname: Leap\nicon: UI/Icons/mask", "4 @mask has this icon, too: is one of them a copy?"),
        ("configs/glove.yaml", "class: ProtoWeapon\nid: 133\nicon: UI/Icons/face\nbutton_icon: UI/Icons/mask", "4 its button shows UI/Icons/mask, but other places show UI/Icons/face"),
        ("configs/steep.yaml", "class: ConfGameProgression\nid: 129\neasy:\n- {hp_mult: 0.25}\n- {hp_mult: 0.25}\n- {hp_mult: 2.5}\n- {hp_mult: 0.3}\n- {hp_mult: 0.3}\n- {hp_mult: 0.7}\n- {hp_mult: 1.5}", "6 hp_mult is 2.5 here, but in the rows around it never above 0.3: is a decimal point missing, or is the unit wrong?"),
        ("configs/percent.yaml", "class: ProtoWeapon\nid: 91\ntech_stats: {shot_crit_chance: 20}", "3 shot_crit_chance is 20, but has to be 0 to 1"),
        ("configs/bounds.yaml", "class: ProtoWeapon\nid: 92\nlevel_stats: [{damage_min: 9, damage_max: 5}]", "3 damage_max is 5, but has to be damage_min or more"),
        ("configs/sceneless.yaml", "class: ConfSpecialOperation\nid: 93\ncoins: 1\nrequire_level: states.Opened\nscript: states.Fire", "1 a ConfSpecialOperation needs its scene"),
        ("configs/ghost.yaml", "- {strid: body, class: ProtoUnit, name: Jump, icon: UI/Icons/face, prefab: Body, script: states.Fall, id: 94, maxHp: 1, class_stats: {movement_speed: 4, loot_sheet: \"@none\"}, states: [{name: done, script: states.Fall}]}\n- {strid: who, class: ProtoCharacter, default_equip: [\"@ghost/body\"]}", "1 nothing can hurt @ghost/body: it needs \"damageResolver: damage.Resolve\""),
        ("configs/unarmed.yaml", "class: ProtoCharacter\nequipment_slots: [{name: WEAPON_1}]", "1 @unarmed has a slot for a weapon, but no weapon"),
        ("configs/sale.yaml", "- {strid: gun, class: ProtoWeapon, id: 95, script: weapon.Player, name: Jump, icon: UI/Icons/face, prefab: Gun, type: BOW, shoot_sfx: storm, equipment_slot: [WEAPON_1], upgrade_resource: \"@blunt/coin\", tech_stats: {shot_duration: 1, duration_reload: 2, shot_bullet: 1, magazine: 1}, level_stats: [{damage_min: 8, damage_max: 10}]}\n- {strid: offer, class: ConfMarketOffer, type: IN_APP, offer: {proto_id: \"@sale/gun\", amount: 1}}\n- {strid: kind, class: ConfItemStats, id: 97, type: BOW, levels: [{stats: [{type: DAMAGE, value: 5}, {type: RELOAD, value: 2}]}]}", "1 the market would show the values of a usual BOW instead of this one's; it needs \"upgrades_delta: [{type: DAMAGE, value: 4}, {type: RELOAD, value: 0}]\""),
        ("configs/armed.yaml", "- {strid: gun, class: ProtoWeapon, id: 98, script: states.Fire}\n- {strid: who, class: ProtoCharacter, default_equip: [\"@armed/gun\"]}", "2 only the player can fire @armed/gun: others need a weapon with \"script: weapon.Enemy\", \"capacity\", \"fireRate\" and \"reloadTime\""),
        ("configs/hat.yaml", "class: ProtoOutfitEquipment\nid: 99\nequipment_slot: [WEAPON_1]\nlevel_stats: [{hp: 5}]\nname: Jump\nicon: UI/Icons/face\nprefab: Gun\nupgrade_resource: \"@blunt/coin\"", "3 WEAPON_1 is a slot for weapons"),
        ("configs/bosses.yaml", "class: ConfBosses\nbosses: [{name: Jump, description: Jump, icon: UI/Icons/face, age: \"41\", difficulty: Jump}]", "2 there are 1 bosses here, but 0 levels with \"is_boss: true\""),
        ("configs/profile.yaml", "class: ConfPlayerInfo\nscale_info: [{level: 1, energy_limit: 9, energy_recover: 1, exp_required: 90, loot_sheet: \"@none\"}, {level: 2, energy_limit: 9, energy_recover: 1, exp_required: 80, loot_sheet: \"@none\"}]", "2 exp_required is 80, but has to be above 90, the value of the row before"),
        ("configs/tired.yaml", "class: ConfPlayerInfo\nscale_info: [{level: 1, energy_limit: 35, energy_recover: 1, exp_required: 90, loot_sheet: \"@none\"}, {level: 2, energy_limit: 3, energy_recover: 1, exp_required: 100, loot_sheet: \"@none\"}]", "2 energy_limit is 3, but has to be 35 or more, the value of the row before"),
        ("configs/evening.yaml", "class: ConfGameNotifications\ntime: 8pm", "2 time takes a time of day, such as \"20:00\", not \"8pm\""),
        ("configs/shop.yaml", "- {strid: offer, class: ConfMarketOffer, type: IN_APP}\n- strid: all\n  class: ConfMarket\n  sections: [{name: Jump, icon: UI/Icons/face, items: [{class: ConfMarketSectionOfferItem, offer: \"@shop/offer\"}, {class: ConfMarketSectionOfferItem, offer: \"@shop/offer\"}]}]", "4 @shop/offer is offered twice"),
        ("configs/errand.yaml", "class: ConfQuest\nid: 102\nstage_1_value: 6\nstage_2_value: 5\nstage_1_task: \"@goal\"\nstage_2_task: \"@goal\"\nstage_1_reward: \"@none\"\nstage_2_reward: \"@none\"\ntitle: Jump", "4 both stages count the same task from the start, so the second one needs more than 6"),
        ("configs/uncounted.yaml", "class: ConfTask\ntype: HEALTH\nid: 115\nicon: UI/Icons/face\ndescription: Jump", "2 no script calls MakeTaskEvent(HEALTH), so this task is never counted"),
        ("configs/abroad.yaml", "class: ConfQuest\nid: 105\nstage_1_task: \"@stars\"\nstage_1_value: 1\nstage_1_proto_ids: [\"@slope\"]\nstage_1_reward: \"@none\"\nstage_2_task: \"@goal\"\nstage_2_value: 2\nstage_2_reward: \"@none\"\ntitle: Jump", "5 this quest belongs to @flat, whose stars do not count here"),
        ("configs/pocket.yaml", "{class: ConfBooster, name: Jump, icon_button: UI/Icons/face, id: 108, script: states.Fall}", "1 no script names @pocket, so it has no button in a fight; scripts/boosters.quill lists all boosters"),
        ("configs/charm.yaml", "class: ConfAffix\nid: 109\ntype: HP_BOOST\nvalue_type: MULTIPLIER\naffixes_info: [{value: 0.03}, {value: 3}]", "5 a MULTIPLIER of 3 means 300 %; for 3 %, write 0.03"),
        ("configs/unloaded.yaml", "{class: ProtoWeapon, id: 110, name: Leap, icon: UI/Icons/face, prefab: Gun, type: BOW, shoot_sfx: storm, equipment_slot: [WEAPON_1], upgrade_resource: \"@blunt/coin\",\nscript: weapon.Player,\nlevel_stats: [{damage_max: 9}],\ntech_stats: {shot_duration: 1, duration_reload: 1, shot_bullet: 1}}", "4 a weapon of the player needs its magazine"),
        ("configs/half.yaml", "class: ConfLootSheet\nitems:\n- {drop_chance: 100, amount_min: 4}", "3 amount_max is left out, which means 0, but has to be amount_min or more"),
        ("configs/unpaid.yaml", "class: ConfMarketOffer\nprice: {amount: 5}", "2 a ConfPrice needs its proto_id"),
        ("configs/blunt.yaml", "- {strid: coin, class: ProtoStock, id: 114}\n- strid: kind\n  class: ConfItemStats\n  id: 112\n  levels: [{stats: [{type: DAMAGE, value: 22.6}]}, {level: 1, stats: [{type: DAMAGE, value: 2.36}], price: [{proto_id: \"@blunt/coin\", amount: 5}]}]", "5 level 1 would be worse than the level before it: DAMAGE goes from 22.6 to 2.36"),
        ("configs/dying.yaml", "- {strid: body, class: ProtoUnit, name: Jump, icon: UI/Icons/face, prefab: Body, script: states.Fall, id: 113, damageResolver: damage.Resolve, class_stats: {movement_speed: 4, loot_sheet: \"@none\"}, states: [{name: done, script: states.Fall}]}\n- {strid: who, class: ProtoCharacter, default_equip: [\"@dying/body\"]}", "1 @dying/body has no health: it needs its maxHp"),
        ("scripts/taught.quill", "func Main() {\n  if Save_IsTutorialCompleted(\"Jmup\") { Wait(1) }\n  if Save_IsTutorialCompleted(\"Jump\") { Wait(1) }\n  Save_SetTutorialCompleted(\"Jump\") }", "2 there is no tutorial \"Jmup\" anywhere else; did you mean \"Jump\"?"),
        ("assets/SoundPack.yaml", "class: SoundPack\nClips:\n- {name: storm, clip: \"@hum\"}\n- {name: whir, clip: \"@hum\", loop: true}", "3 scripts stop storm, but it ends by itself: it needs \"loop: true\""),
        ("texts/yy/marks.txt", "Five = <colr=#ff0000>5</color>", "1 there is no tag <colr>; the tags are color, /color, link, /link, br, sprite"),
        ("texts/yy/colors.txt", "Eight = <color=pinkish>8</color>", "1 there is no color \"pinkish\""),
        ("texts/yy/icons.txt", "Nine = <sprite=fcae> 9", "1 there is no icon \"fcae\""),
        ("templates/part.yaml", "use: Objects/Blast\nchildren:\n- {name: Smoke2}\n- {name: Smkoe1}", "4 the template has no part \"Smkoe1\" to change; did you mean \"Smoke1\"?"),
        ("daylight/below.txt", "cellar\n  like day\n  sun-from 0 -1 0", "3 'sun-from': the sun would shine from below; the second number has to be above 0"),
        ("configs/circle.yaml", "class: ConfLootSheet\nitems: [{type: LOOT_SHEET, item: \"@circle\", drop_chance: 100}]", "2 @circle contains itself, so drawing from it would never end"),
        ("configs/undrawn.yaml", "class: ConfLootSheet\nitems: [{drop_chance: 100, weight: 5}]", "1 rows with a weight are never drawn, because \"amount\", which says how many of them to draw, is 0"),
        ("configs/lonely.yaml", "{class: ConfSpecialOperation, id: 125, coins: 1, require_level: states.Opened, script: states.Fire, scene: Levels/Hill, name: Jump}", "1 @lonely has no card in templates/UI/Pages/Operations.yaml, so it cannot be played"),
        ("configs/club.yaml", "class: ProtoWeapon\nid: 123\nprefab: Body", "3 Body is no weapon: its template needs \"use: Weapons/Weapon\""),
        ("configs/worn.yaml", "{class: ProtoWeapon, id: 124, script: weapon.Player, name: Jump/Rule, icon: UI/Icons/face, prefab: Gun, type: BOW, shoot_sfx: storm, equipment_slot: [WEAPON_1], upgrade_resource: \"@blunt/coin\",\ntech_stats: {shot_duration: 1, duration_reload: 1, shot_bullet: 1, magazine: 1},\nlevel_stats: [{damage_max: 23}, {damage_max: 2.5}]}", "3 damage_max is 2.5, but has to be 23 or more, the value of the row before"),
        ("configs/idle.yaml", "- {strid: who, class: ProtoCharacter, default_equip: [\"@idle/gun\"]}\n- {strid: gun, class: ProtoWeapon, id: 138, level_stats: [{damage_max: 5}]}", "2 this damage is never used: no script of the unit names @idle/gun or calls damage.Of"),
        ("configs/stuck.yaml", "class: ProtoUnit\nid: 120\nstates: [{name: done, script: states.Fire}]", "3 states.Take sets the state \"fire\", which @stuck does not have"),
        ("configs/nowhere.yaml", "class: ConfMarketOffer\noffer: {proto_id: \"@pocket\", amount: 1}\ntype: DEFAULT", "1 the player can never get this: it has no price, and no level gives it"),
        ("configs/late.yaml", "class: ConfLevelReward\nitem: \"@hat\"\nprogress_per_level: 0.25", "3 the reward would be complete after level 4, but there are only 2 levels"),
        ("configs/season.yaml", "class: ConfBattlePass\nid: 121\ntiers: [{exp_required: 50, free_reward: {proto_id: \"@hat\", amount: 60}}]\nname: Jump\nui: {}", "3 the player needs only one @hat, not 60"),
        ("configs/endless.yaml", "class: ConfBattlePass\nid: 126\ntiers: [{exp_required: 60000, free_reward: {proto_id: \"@blunt/coin\", amount: 1}}]\nname: Jump\nui: {}", "3 exp_required is 60000, but has to be 1 to 1000"),
        ("configs/peaceful.yaml", "{class: ConfSpecialOperation, id: 127, coins: 1, require_level: states.Opened, script: states.Fire,\nscene: Levels/Peace}", "2 no enemies would come: scenes/Levels/Peace.yaml has no spawner; it needs objects with \"use: Levels/Spawner\""),
        ("places/slope.txt", "road color=ffffff\n  level 0 0 0\n  bend 1 0 0\n  level 9 0 0", "4 'level': this level is off the map, where it cannot be tapped: X has to be -3 to 3, and Z -5 to 5"),
        ("configs/winter.yaml", "class: ConfBattlePass\nid: 122\nname: Jump\nui: {}", "1 the season @winter never begins; add it to the list of configs/game_battle_passes.yaml"),
        ("configs/leap.yaml", "class: ConfItemStats\nid: 100\nlevels: [{level: 1}]", "3 level is 1, but has to be 0: rows count from 0"),
        ("configs/worse.yaml", "class: ProtoWeapon\nid: 101\nlevel_stats: {first: {damage_min: 8}, growth: 0.9, levels: 3}", "3 level_stats takes a list: [...], or rows that grow evenly: {first: {...}, growth: 1.1, levels: 16}"),
        ("configs/bullet.yaml", "class: ProtoWeapon\nid: 76\n# Objects/Nothing\nbullet_prefab: Objects/Nothing", "4 there is no template \"Objects/Nothing\""),
        ("configs/wall.yaml", "class: ProtoWeapon\nid: 77\nwall_hit_vfx: Objects/Nothing", "3 there is no template \"Objects/Nothing\""),
        ("configs/muzzle.yaml", "class: ProtoWeapon\nid: 78\nshoot_vfx: Objects/Nothing", "3 there is no template \"Objects/Nothing\""),
        ("configs/bar.yaml", "class: ProtoUnit\nid: 79\nhpPrefab: UI/Bars/Nothing", "3 there is no template \"UI/Bars/Nothing\""),
        ("configs/state.yaml", "class: ProtoUnit\nid: 84\nstates: [{name: frie, script: states.Fall}]", "3 no script ever sets the state \"frie\"; did you mean \"fire\"?"),
        ("configs/call.yaml", "class: ProtoUnit\nid: 85\ndamageResolver: states.Fire", "3 states.Fire is a func (Entity), but it is called here as a func(Entity, Entity, DamageData)"),
        ("configs/wait.yaml", "class: ConfSpecialOperation\nid: 86\nrequire_level: states.Opens\nscript: states.Fire\nscene: Levels/Hill\ncoins: 1", "3 states.Opens is a coro func int(), but it is called here as a func int()"),
        ("configs/ability.yaml", "class: ProtoAbility\nid: 87\nname: Jump\nlevel_stats: []", "3 there is no ConfAbility with the name \"Jump\", which would say what this ability does; did you mean \"Jumps\"?"),
        ("configs/empty.yaml", "", "0 a record, or a list of records, was expected"),
        ("configs/slope.yaml", "class: ConfLocation\nmap_path: Slope\nid: 80\nquest_id: \"@quests\"\nlevels: [\"@hill\"]\nname: Jump", "5 each level needs a point on the map: the location has 1, but the road in places/slope.txt has 2 lines \"level X Y Z\""),
        ("configs/hill.yaml", "class: ConfLevel\nid: 81\nprefab: Levels/Hill\ndifficulty: {}\nenemies: [\"@cutter\"]\nname: Jump\nscript: states.Fire\nstar_1_goal: \"@goal\"\nstar_2_goal: \"@goal\"\nstar_3_goal: \"@goal\"\nreward_loot_table: \"@some\"\nstar_2_value: 2\nstar_3_value: 3\nstar_1_reward: 1\nstar_2_reward: 1\nstar_3_reward: 1\nreward_chest_points: 1\ntarget_power: 1", "5 @heavy comes in scenes/Levels/Hill.yaml but is not listed here"),
        ("configs/dale.yaml", "class: ConfLevel\nid: 82\nprefab: Levels/Hill\ndifficulty: {}\nenemies: [\"@cutter\", \"@heavy\", \"@wasp\"]\nname: Leap\nscript: states.Fire\nstar_1_goal: \"@goal\"\nstar_2_goal: \"@goal\"\nstar_3_goal: \"@goal\"\nreward_loot_table: \"@some\"\nstar_2_value: 2\nstar_3_value: 3\nstar_1_reward: 1\nstar_2_reward: 1\nstar_3_reward: 1\nreward_chest_points: 1\ntarget_power: 1", "5 @wasp does not come in scenes/Levels/Hill.yaml"),

        ("texts/xx.txt", "One = 1\nTwo = 2\nOne = 3", "3 this term has a text already: \"1\""),

        ("texts/yy/latin.txt", "Three = 3\uFFFD", "1 this letter is in another encoding; save the file as UTF-8"),
        ("texts/yy/letters.txt", "Four = \u0142", "1 \"\u0142\" would be drawn as '?'; add it to Font.Letters in src/engine/canvas"),
        ("texts/yy/empty.txt", "Six =", "1 Six has no text"),
        ("texts/yy/filled.txt", "Seven = {CUONT}", "1 {CUONT} is never replaced by a value; did you mean \"COUNT\"?"),
        ("texts/yy/record.txt", "Ten = {@blunt/coin.id} of {@blunt/coin.most}", "1 {@blunt/coin.most} is never replaced by a value"),
        ("texts/yy/left_out.txt", "Eleven = {@blunt/coin.max}", "1 {@blunt/coin.max} is never replaced by a value"),
        ("texts/yy/values.txt", "Jump = {COUNT}", "1 Jump has {COUNT}, but no values in en"),

        ("templates/flat.yaml", "children:\n- {name: Thin, rect: {size: [9, 0]}, components: [Button, Panel: {IsTarget: true}]}", "2 the button \"Thin\" cannot be tapped: it has no size"),
        ("templates/UI/Windows/Trap.yaml", "rect: {anchor: [0, 0, 1, 1], size: [0, 0]}\nchildren:\n- {name: Leave, rect: {position: [0, -640], size: [9, 9]}, components: [Button, Panel: {IsTarget: true}]}",
            "3 the button \"Leave\" is outside the screen on some devices; \"wide: {..}\" in its rect sets its place on screens that are wider than high"),
        ("templates/twins.yaml", "components:\n- SimpleConfirmationWindow: {_closeButton: $Yes, _yesButton: $Yes, _noButton: $No, _priceText: $Price}\nchildren:\n"
            + "- {name: Yes, rect: {size: [9, 9]}, components: [Button, Panel: {IsTarget: true}]}\n- {name: No, rect: {size: [9, 9]}, components: [Button, Panel: {IsTarget: true}]}\n- {name: Price, components: [Label]}",
            "2 _closeButton and _yesButton are the same button, \"Yes\", but it can do only one thing"),
        ("templates/turned.yaml", "rect: {anchor: [1, 0, 0, 1]}", "1 an anchor goes from left and bottom to right and top"),
        ("templates/dead.yaml", "children:\n- {name: Press, components: [Button]}", "2 the button \"Press\" cannot be tapped: a Panel or Image on it needs \"IsTarget: true\""),
        ("templates/whole.yaml", "components:\n- ShootableAC: {_health: 5}", "2 ShootableAC needs its _cols, and _health above 0, or no shot can break it"),
        ("templates/Slope.yaml", "components:\n- MapView: {_model: slope, _select: $Next}\nchildren:\n- {name: Next, components: [MapSelectView]}", "2 MapView needs its _marker"),
        ("templates/bracket.yaml", "name: A\nposition: [0, 1, 2\nscale: 2", "2 this [ is never closed"),
        ("templates/key.yaml", "name: A\n[name]: B", "2 a single value was expected"),
        ("templates/component.yaml", "components:\n- Nothing", "2 there is no component \"Nothing\""),
        ("templates/field.yaml", "components:\n- Renderer: {Shap: crate}", "2 Renderer has no field \"Shap\""),
        ("templates/comma.yaml", "components:\n- Renderer:\n    Coarse: 1,5", "3 \"1,5\" is no Int32"),
        ("templates/style.yaml", "components:\n- Panel: {Style: crad}", "2 PanelKind has no \"crad\"; it has Plain, Plate, Chosen, Card, Button, Cell, Grade"),
        ("templates/place.yaml", "position: [0, 1, 2,5]", "1 3 numbers were expected"),
        ("templates/term.yaml", "name: Unknown\ncomponents:\n- Localize: {Term: Unknown}", "3 there is no text \"Unknown\""),
        ("scenes/Levels/Unit.yaml", "children:\n- name: \"@units/nobody\"\n  components:\n  - UnitObject: {_alias: \"@units/nobody\"}", "4 there is no ProtoUnit \"@units/nobody\""),
        ("scenes/Levels/Wave.yaml", "children:\n- {name: Spawner0A, components: [ConvertToEntity, SpawnerAC], children: [{name: Lul}]}", "2 no script looks for \"Lul\" below a spawner; did you mean \"Lull\"?"),
        ("scenes/Levels/Pair.yaml", "children:\n- {name: Door, components: [Dor: {_speed: 2}]}", "2 there is no component \"Dor\""),
        ("scenes/Levels/Unarmed.yaml", "children:\n- {name: Units, components: [UnitEntityCreator]}\n- {name: Guard, components: [UnitObject: {_weaponAlias: \"@armed/gun\"}]}", "3 Guard gets its _weaponAlias only with \"_needSpawnWeapon: true\""),
        ("scenes/Levels/Nowhere.yaml", "name: Nowhere\ncomponents:\n- Place: {File: nowhere}", "3 there is no place \"nowhere\""),
        ("scenes/Levels/Dark.yaml", "components:\n- Daylight: {Light: never}", "2 there is no light \"never\""),
        ("templates/shape.yaml", "components:\n- Renderer: {Shape: nothing}", "2 there is no shape \"nothing\""),
        ("templates/color.yaml", "components:\n- Renderer: {Shape: lidded, Colors: {lid: wood}}", "2 there is no color \"wood\""),
        ("templates/text.yaml", "components:\n- Label:\n    Shade: pinkish", "3 there is no color \"pinkish\""),
        ("templates/effect.yaml", "components:\n- ParticleSystem: {Effect: nothing}", "2 there is no effect \"nothing\""),
        ("templates/figure.yaml", "components:\n- FigureBody: {Look: nobody}", "2 there is no figure \"nobody\""),

        ("templates/pose.yaml", "components:\n- UnitModelController: {_hidingPose: nothing}", "2 there is no pose \"nothing\""),

        ("colors/hash.txt", "rusted #8f4f30", "1 'rusted': a color needs six digits, RRGGBB, without a #, which begins a comment"),
        ("colors/digits.txt", "rusty 8f4f3", "1 'rusty': '8f4f3' is no color (RRGGBB)"),
        ("shapes/word.txt", "word\n  box 0 0 zero  1 1 1", "2 'box': 'zero' is no number"),
        ("shapes/comma.txt", "comma\n  box 0 0 1,5  1 1 1", "2 'box': '1,5' is no number"),
        ("shapes/short.txt", "short\n  box 0 0 1  1 1", "2 'box': value 6 is missing"),
        ("shapes/prop.txt", "prop\n  at 0 0 0\n    nothing 0 0 0", "3 'nothing': there is no such shape"),
        ("shapes/inner.txt", "inner\n  inner 0 0 0", "2 'inner': this shape is drawn inside itself, which has no end"),
        ("shapes/paint.txt", "paint-it\n  paint woood", "2 'paint': 'woood' is no color"),
        ("shapes/ring.txt", "ring\n  loft 8\n    0 1 1\n    1 1", "4 '1': value 2 is missing"),
        ("places/quote.txt", "lidded 0 0 0 lid=ffffff\n  \"", "2 a line begins with a word, not with \"\"\""),
        ("shapes/taken.txt", "taken\ntaken", "2 'taken': this name is used already, in shapes/taken.txt:1"),
        ("places/prop.txt", "lidded 0 0 0  lid=ffffff\nnothing 1 0 0", "2 'nothing': there is no such shape"),
        ("places/colorless.txt", "lidded 0 0 0", "1 'lidded': shapes/lidded.txt:2: 'paint': 'lid' is no color"),
        ("places/misspelt.txt", "lidded 0 0 0 lid=pinkish", "1 'lidded': 'pinkish' is no color"),
        ("places/similar.txt", "lidded 0 0 0 li=greenish lid=pinkish", "1 'lidded': 'pinkish' is no color"),
        ("places/darker.txt", "shaded 0 0 0 lid=pinkish", "1 'shaded': 'pinkish' is no color"),
        ("daylight/point.txt", "glare\n  like day\n  fog 80 .74 .66", "3 'fog': light has to be 0 to 20, not 80"),
        ("daylight/like.txt", "late\n  like never", "2 'like': there is no light \"never\""),
        ("daylight/won.txt", "won\n  like day\n  victory never", "3 'victory': there is no light \"never\""),
        ("daylight/circle.txt", "dusk\n  like dusk", "1 'dusk': it is like \"dusk\", which is like this one"),
        ("poses/circle.txt", "bent like=bent", "1 'bent': it is like \"bent\", which is like this one"),
        ("figures/naked.txt", "naked\n  colors coat=ffffff\n  wears nothing", "3 'wears': there is no shape \"nothing\""),
        ("figures/hat.txt", "hatted\n  colors coat=ffffff\n  wears lidded\n  hat lidded", "4 'hat': a figure has no such line"),
        ("figures/pale.txt", "pale\n  wears lidded\n  colors coat=ffffff", "3 'colors': shapes/lidded.txt:2: 'paint': 'lid' is no color"),
        ("figures/twice.txt", "doubled\n  colors lid=ffffff\n  wears lidded\n  wears lidded", "4 'wears': a figure has this line only once"),
        ("daylight/sun.txt", "noon\n  like day\n  sun 1 1 1", "3 'sun': a light has no such line"),
        ("poses/deep.txt", "squat\n  hips 0 .5 0  0 0 0\n    head-turn 9 0 0", "3 'head-turn': this line is never read, because it is indented below 'hips'"),
        ("poses/tail.txt", "wagging\n  tail 0 0 0", "2 'tail': a pose has no such part"),
        ("effects/size.txt", "boom\n  glow 1 x ffffff", "2 'glow': 'x' is no number"),
        ("effects/sprite.txt", "bang\n  glov 1 1 ffffff", "2 'glov': there is no such sprite"),
        ("sounds.txt", "bling seconds=1\n  tone sin 100", "2 'tone': there is no tone 'sin'"),
        ("effects/many.txt", "cloud\n  glow 1 1 ffffff many=3300000", "2 'glow': 'many' has to be 1 to 2000, and 'life' above 0 and at most 60 seconds"),
        ("sounds/after.txt", "gong seconds=1\n  tone sine 100 at=2", "2 'tone': this is never heard: the sound ends before it begins"),
        ("sounds/volume.txt", "blast seconds=1 volume=50\n  tone sine 100", "1 'blast': volume has to be 0.001 to 1, not 50"),
        ("sounds/far.txt", "din seconds=1\n  tone sine 100 drive=.1\n  tone sine 100 drive=.2\n  tone sine 100 drive=.3\n  tone sine 100 drive=40", "5 drive is 40 here, but nowhere else above .3: is a decimal point missing, or is the unit wrong?"),
        ("places/switch.txt", "lidded 0 0 0 lid=ffffff solid=on", "1 'lidded': 'solid' is yes or no, not 'on'"),
        ("figures/broad.txt", "broad width=88\n  wears lidded\n  colors lid=ffffff", "1 'broad': width has to be 0.5 to 2, not 88"),
        ("moves/slow.txt", "sink\n  0 every\n  68 every", "3 '68': the time has to be 0 to 20, not 68"),
        ("effects/long.txt", "haze seconds=2600\n  glow 1 1 ffffff", "1 'haze': an effect lasts at most 60 seconds"),
        ("effects/life.txt", "puff\n  glow 1 1 ffffff lif=3", "2 'glow': 'lif' has no effect here"),
        ("sounds/loud.txt", "click seconds=1\n  tone sine 100 volme=3", "2 'tone': 'volme' has no effect here"),
        ("shapes/option.txt", "optional\n  lidded 0 0 0 lid=ffffff colr=ffffff", "2 'lidded': 'colr' has no effect here"),
        ("sounds/play.txt", "song beats=4\n  play drum 1 x", "2 'play': there is no instrument 'drum'"),
        ("shaders/name.frag", "out vec4 color;\nvoid main()\n{\n  color = vec4(colour, 1);\n}", "4 there is no \"colour\""),
        ("shaders/line.frag", "out vec4 color;\nvoid main()\n{\n  float a = 1.0\n  color = vec4(a);\n}", "4 something is missing after \"1.0\", perhaps a semicolon"),
        ("shaders/open.frag", "out vec4 color;\nvoid main()\n{\n  color = vec4(1, (2 + 3;\n}", "4 this ( is never closed"),
        ("shaders/pair.frag", "in vec2 point;\nin vec2 uv;\nout vec4 color;\nvoid main() { color = vec4(point, uv); }", "2 shaders/pair.vert has no output \"uv\""),
        ("shaders/alone.frag", "void main() { }", "1 it needs a shaders/alone.vert"),
        ("moves/pose.txt", "fall-over\n  0 every\n  1 nothing", "3 '1': there is no pose \"nothing\""),
        ("moves/pace.txt", "rise\n  0 every\n  1 every quick", "3 '1': 'quick' is no pace; there are soft, flow, fast, fall, even, over"),
        ("moves/order.txt", "turn-back\n  0 every\n  2 every\n  1 every", "4 '1': this moment is before the one above it"),
        ("icons/blank.txt", "blank 100 0 0", "1 'blank': the icon would be empty: the lines below it have to say what is drawn"),
        ("icons/portrait.txt", "nobody 100 portrait=nobody", "1 'nobody': there is no figure \"nobody\""),
    ];

    /// <summary>Correct files, to which the files with mistakes refer.</summary>
    static readonly (string File, string Text)[] Others =
    [
        ("shapes/lidded.txt", "lidded\n  paint lid\n  box 0 0 0  1 1 1"),
        ("shapes/shaded.txt", "shaded\n  paint lid*0.7\n  box 0 0 0  1 1 1"),
        ("poses.txt", "every\n"),
        ("configs/campaign.yaml", "class: ConfGameLevels\nlocations: [\"@slope\", \"@flat\"]"),
        ("configs/offered.yaml", "{class: ConfMarket, sections: [{name: Jump, icon: UI/Icons/face, items: [" + string.Join(", ", new[] { "unpaid", "sale/offer", "nowhere" }.Select(static offer => $"{{class: ConfMarketSectionOfferItem, offer: \"@{offer}\"}}")) + "]}]}"),
        ("templates/Gun.yaml", "components: [Weapon: {_reloadClip: {Seconds: 1}}, WeaponModelController]"),
        ("templates/Body.yaml", "components: [UnitModelController]"),
        ("icons/mask.txt", "mask 100 0 0\n  lidded 0 0 0 lid=ffffff"),
        ("icons/face.txt", "face 100 0 0\n  lidded 0 0 0 lid=ffffff"),
        ("templates/Levels/PlayerCover.yaml", "name: PlayerCover"),
        ("configs/seasons.yaml", "{class: ConfGameBattlePasses, all: [{variants: [\"@season\", \"@endless\"]}]}"),
        ("configs/flat.yaml", "{class: ConfLocation, id: 83, name: Jump, map_path: Plain, quest_id: \"@abroad\", levels: [\"@dale\"]}"),
        ("configs/people.yaml", "- {strid: \"@cutter\", class: ProtoCharacter}\n- {strid: \"@heavy\", class: ProtoCharacter}\n- {strid: \"@wasp\", class: ProtoCharacter}"),
        ("configs/fighter.yaml", "{class: ProtoUnit, id: 88, states: [{name: fire, script: states.Fire}]}"),
        ("configs/jump.yaml", "{class: ConfAbility, id: 89, name: Jumps, stamina_cost: 5, script: states.Leap}"),
        ("scripts/states.quill", "func Fire(self: Entity) { Take(self) }\nfunc Take(self: Entity) { State_Set(self, \"fire\") }\nfunc Fall(self: Entity) { State_Set(self, \"done\") }\nfunc Leap(self: Entity, rules: ConfAbility) { }\nfunc Opens(): int { yield; return 1 }\nfunc Opened(): int { return 1 }\nfunc Count() { MakeTaskEvent(ACCURACY, 90); Sound_Stop(\"storm\"); Sound_Stop(\"whir\") }"),
        ("scripts/weapon.quill", "func Player(self: Entity) { }"),
        ("scripts/level.quill", "func Lull(spawner: Entity): bool { return TRS_FindChild(spawner, \"Lull\") != null }"),
        ("scenes/Levels/Lull.yaml", "children:\n- {name: Spawner0A, components: [ConvertToEntity, SpawnerAC], children: [{name: Lull}]}"),
        ("scripts/damage.quill", "func Resolve(a: Entity, b: Entity, data: DamageData) { }"),
        ("configs/none.yaml", "class: ConfLootSheet"),
        ("configs/some.yaml", "class: ConfLootSheet\nitems: [{drop_chance: 100}]"),
        ("texts/yy/name.txt", "Language/yy = y"),
        ("configs/quests.yaml", "{class: ConfQuest, title: Jump, id: 103, stage_1_task: \"@goal\", stage_1_value: 1, stage_1_reward: \"@none\", stage_2_task: \"@goal\", stage_2_value: 2, stage_2_reward: \"@none\"}"),
        ("configs/stars.yaml", "{class: ConfTask, id: 104, icon: UI/Icons/face, description: Jump, type: LOCATION_COLLECT_STAR}"),
        ("sounds/hum.txt", "hum seconds=1\n  tone sine 100"),
        ("configs/goal.yaml", "{class: ConfTask, id: 96, icon: UI/Icons/face, description: Jump, type: ACCURACY}"),
        ("templates/Objects/Blast.yaml", "name: Blast\nchildren:\n- name: Smoke1"),
        ("texts/en.txt", "Language/en = e\nJump = jump\nJump/Hint = duck\nJump/Rule = high\nLeap = leap"),
        ("templates/UI/Plate.yaml", "name: Plate"),
        ("templates/Plain.yaml", "name: Plain"),
        ("templates/Main/Windows.yaml", "rect: {anchor: [0, 0, 1, 1], size: [0, 0]}\ncomponents: [Canvas]"),
        ("scenes/Levels/Peace.yaml", "children:\n- {name: PlayerStart}\n- {name: PlayerCover0, use: Levels/PlayerCover}"),
        ("scenes/Levels/Hill.yaml", """
            children:
            - {name: A, components: [ConvertToEntity, SpawnedStateAuthoringComponent: {_name: "@cutter"}]}
            - {name: B, components: [ConvertToEntity, SpawnedStateAuthoringComponent: {_name: "@heavy"}]}
            - {name: Gate, components: [ConvertToEntity, SpawnerAC]}
            - {name: PlayerStart}
            - {name: PlayerCover0, use: Levels/PlayerCover, position: [0, 0, 4]}
            """),
        ("daylight/day.txt", """
            day
              sun-from 0 1 0
              sun-light 1 1 1
              sky-top 1 1 1
              sky-horizon 1 1 1
              ground 1 1 1
              fog 1 1 1
              fog-to-sun 1 1 1
              fog-reach 1 1 1
              exposure 1
              saturation 1
              shadow-tint 1 1 1
              light-tint 1 1 1
              rim 1
              rim-from 0 1 0
              enemy-rim 1 1 1 1 1
              enemy-sky 1
              fallen-sky 1
              flash 1
              victory day
              sky ffffff ffffff ffffff ffffff
              clouds ffffff ffffff 1
            """),
        .. new[] { "name", "line", "open", "pair" }.Select(name => ($"shaders/{name}.vert", "out vec2 point;\nvoid main() { point = vec2(0); }")),
    ];

    static readonly Lazy<ILookup<string, string>> Found = new(() =>
    {
        string content = Directory.CreateTempSubdirectory("vosk").FullName, packed = Directory.CreateTempSubdirectory("vosk").FullName;
        try
        {
            foreach (var (file, text) in All.Select(row => (row.File, row.Text)).Concat(Others))
            {
                Directory.CreateDirectory(Path.GetDirectoryName(Path.Combine(content, file))!);
                File.WriteAllText(Path.Combine(content, file), text);
            }
            return ContentCheck.Run(content, packed).All.ToLookup(problem => problem.File, problem => $"{problem.Line} {problem.Text}");
        }
        finally
        {
            Directory.Delete(content, recursive: true);
            Directory.Delete(packed, recursive: true);
        }
    });

    static IEnumerable<(string File, string Text, string Expected)> All =>
        Bodies.Select((body, i) => ($"scripts/body{i}.quill", $"func Main() {{\n{body.Body}\n}}", body.Expected)).Concat(Files);

    public static TheoryData<string, string, string> Table => [.. All.Select(row => (row.File, row.Text.Length > 200 ? row.Text[..200] : row.Text, row.Expected))];

    [Fact]
    public void Files_without_mistakes_cause_no_messages() => Assert.Empty(Others.SelectMany(other => Found.Value[other.File]));

    [Theory, MemberData(nameof(Table))]
    public void Each_mistake_causes_exactly_one_message(string file, string text, string expected)
    {
        Assert.True(Found.Value[file].SequenceEqual([expected]), $"{text}\n\ncaused: {string.Join("\n        ", Found.Value[file])}");
    }
}
