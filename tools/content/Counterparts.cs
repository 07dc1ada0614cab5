using Korvel.Autogen;
using Korvel.Engine;
using Entry = Korvel.Content.DesignData.Entry;

namespace Korvel.Content;

/// <summary>
/// Things that stand in two places and find each other by name. After a typo in one place both files are still valid, and in the game
/// nothing happens.
/// </summary>
sealed class Counterparts(DesignData data, Quill.Program scripts)
{
    const string OperationCards = "templates/UI/Pages/Operations.yaml", Player = "Characters/Player";

    /// <summary>Every text in the scripts. Scripts may keep a name in a variable, so a name counts as used wherever it stands.</summary>
    readonly HashSet<string> _texts = [.. scripts.Texts.Select(static text => text.Text)];

    /// <param name="named">Names that the game's code and other content files use.</param>
    public void Check(HashSet<string> named)
    {
        CheckStatesAreEntered();
        data.Each<ProtoUnit>(CheckStatesExist);
        data.Each<ProtoCharacter>(CheckDamageIsUsed);
        data.Each<ConfBooster>(CheckBooster);
        data.Each<ConfSpecialOperation>(CheckOperation);
        data.Each<ConfSpecialOperation>((at, operation) => NeedsTerm(at, "name", operation.name, "{0}/Rule", "the player reads while he plays it"));
        data.Each<ProtoUnit>((at, unit) => NeedsTerm(at, "name", unit.name == Player ? "" : unit.name, "{0}/Hint", $"tells whoever has lost to {at.Name} what to do"));
        data.Each<ProtoAbility>((at, ability) => NeedsTerm(at, "description", ability.description, "Teach/{0}", "says in the first fight what it does"));
        data.Each<ConfTask>(CheckTaskIsCounted);
        if (scripts.Problems.Count == 0)        // with a broken script nobody knows what the others come to
        {
            data.Each<ProtoUnit>(CheckTurnEnds);
            CheckLevelsCanBeWon();
        }
        CheckAbilityRules();
        new Playable(data).CheckGifts([.. _texts, .. named]);
    }

    void CheckStatesAreEntered()
    {
        var entered = scripts.Texts.Where(static text => text.Function == "State_Set").Select(static text => text.Text).ToList();
        foreach (var state in data.States)
            if (!_texts.Contains(state.Name))
                data.Fault(state, $"no script ever goes into the state \"{state.Name}\"" + Spelling.Near(state.Name, entered));
    }

    /// <summary>State_Set does nothing for a state that the unit lacks: it would stay where it is, and the level never end.</summary>
    void CheckStatesExist(Entry at, ProtoUnit unit)
    {
        var own = unit.states.Select(static state => state.script.fn).Append(unit.script.fn).ToHashSet();
        var calledByOwn = scripts.Calls.Where(call => own.Contains(call.By)).Select(static call => call.Function);
        var functions = own.Concat(calledByOwn).ToHashSet();
        var wrong = scripts.Texts.Find(text => text is { Function: "State_Set", Text: not "dead" } && functions.Contains(text.Within)
            && !unit.states.Exists(state => state.name == text.Text));
        if (wrong.Text != null)
            data.Fault(at, "states", $"{wrong.Within} sends {at.Name} into the state \"{wrong.Text}\", which he lacks");
    }

    /// <summary>Whoever attacks keeps his turn until he goes into another state or breaks. Until then nobody else may attack.</summary>
    void CheckTurnEnds(Entry at, ProtoUnit unit)
    {
        string attack = unit.states.Find(static state => state.name == "fire")?.script.fn ?? "";
        if (attack.Length > 0 && !scripts.Reaches([attack], "State_Set") && !scripts.Reaches([attack], "damage.End"))
            data.Fault(at, "states", $"his turn never ends: {attack} never comes to State_Set");
    }

    /// <summary>The damage of a weapon without a script counts only when its holder's script asks for it: by the weapon's name, or with damage.Of.</summary>
    void CheckDamageIsUsed(Entry at, ProtoCharacter character)
    {
        var parts = character.default_equip.Select(data.Find).OfType<Entry>().ToList();
        var unnamed = parts.Find(part => part.Record is ProtoWeapon { script.fn.Length: 0, level_stats: [{ damage_max: > 0 }, ..] } && !_texts.Contains(part.Name));
        var holders = parts.Select(static part => part.Record).OfType<ProtoUnit>();
        if (unnamed != null && !scripts.Reaches(holders.SelectMany(static unit => unit.states).Select(static state => state.script.fn), "damage.Of"))
            data.Fault(unnamed, "level_stats", $"this hurts nobody: no script strikes with {unnamed.Name}");
    }

    void CheckBooster(Entry at, ConfBooster booster)
    {
        if (!_texts.Contains(at.Name))
            data.Fault(at, "strid", $"no script names {at.Name}, so it has no button in a fight; scripts/boosters.quill lists all of them");
    }

    void CheckOperation(Entry at, ConfSpecialOperation operation)
    {
        string scene = $"scenes/{operation.scene}.yaml";
        if (Resources.Content.Has(scene) && !Has(scene, "Spawner"))
            data.Fault(at, "scene", $"nobody would come: {scene} has no spawner; it needs objects with \"use: Levels/Spawner\"");
        if (operation.name.Length > 0 && !Has(OperationCards, $"\"{at.Name}\""))
            data.Fault(at, "strid", $"{at.Name} has no card in {OperationCards}, so nobody can play it");

        static bool Has(string file, string text) => Resources.Content.Has(file) && Resources.Content.ReadText(file).Contains(text, StringComparison.Ordinal);
    }

    void NeedsTerm(Entry at, string field, string name, string form, string purpose)
    {
        string term = string.Format(form, name);
        if (name.Length > 0 && !Localization.Has(term))
            data.Fault(at, field, $"there is no term \"{term}\", which {purpose}");
    }

    void CheckTaskIsCounted(Entry at, ConfTask task)
    {
        if (task.type != EnumGoalsType.LOCATION_COLLECT_STAR && !scripts.Calls.Any(call => call.Function == CountOf(task)))
            data.Fault(at, "type", $"no script says {CountOf(task)}, so this is never counted");
    }

    static string CountOf(ConfTask task) => $"MakeTaskEvent({task.type})";

    void CheckLevelsCanBeWon()
    {
        string[] plays = [.. data.Entries.Select(static entry => PlayedBy(entry.Record)).Where(scripts.Functions.ContainsKey)];
        // Everything else that records call, such as scripts of enemies, runs in every level, and what it counts counts there.
        var everywhere = data.OutsideNames.Where(static name => name.Kind == "script").Select(static name => name.Name).Except(plays).ToList();
        foreach (var entry in data.Entries)
            if (PlayedBy(entry.Record) is var script && plays.Contains(script) && !scripts.Reaches([script], "IsVictoryTag_Ensure"))
                data.Fault(entry, "script", $"nobody can win this: {script} never comes to IsVictoryTag_Ensure, which level.End calls");
            else if (entry.Record is ConfLevel level)
                CheckStarsCanBeWon(entry, level, [script, .. everywhere]);
    }

    void CheckStarsCanBeWon(Entry at, ConfLevel level, string[] running)
    {
        foreach (var (goal, star) in new[] { (level.star_1_goal, "star_1_goal"), (level.star_2_goal, "star_2_goal"), (level.star_3_goal, "star_3_goal") })
            if (data.Find(goal)?.Record is ConfTask { type: not EnumGoalsType.LOCATION_COLLECT_STAR } task && !scripts.Reaches(running, CountOf(task)))
                data.Fault(at, star, $"nobody can win this star: {running[0]} never comes to {CountOf(task)}, which level.End calls");
    }

    /// <summary>An ability finds the rules of what it does by its own name.</summary>
    void CheckAbilityRules()
    {
        var rules = data.All<ConfAbility>().Select(static rule => rule.name).ToHashSet();
        var known = new Dictionary<string, Entry>();
        data.Each<ProtoAbility>((at, ability) =>
        {
            if (!rules.Contains(ability.name))
                data.Fault(at, "name", $"no ConfAbility has the name \"{ability.name}\", by which this one would find what it does" + Spelling.Near(ability.name, rules));
            if (!known.TryAdd(ability.name, at))
                data.Fault(at, "name", $"{known[ability.name].Name} has this name too, so both would do the same");
        });
    }

    /// <summary>The function that plays a level or an operation; empty for other records.</summary>
    static string PlayedBy(ConfBase record) => record switch { ConfLevel level => level.script.fn, ConfSpecialOperation operation => operation.script.fn, _ => "" };
}
