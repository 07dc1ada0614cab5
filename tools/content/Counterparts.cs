using Korvel.Autogen;
using Korvel.Engine;
using Entry = Korvel.Content.DesignData.Entry;

namespace Korvel.Content;

/// <summary>Checks names that have to be the same in two files.</summary>
sealed class Counterparts(DesignData data, Quill.Program scripts)
{
    const string OperationCards = "templates/UI/Pages/Operations.yaml", Player = "Characters/Player";

    /// <summary>Every string in the scripts. A name that is among them counts as used.</summary>
    readonly HashSet<string> _texts = [.. scripts.Texts.Select(static text => text.Text)];

    /// <param name="named">All names that C# code and content files refer to.</param>
    public void Check(HashSet<string> named)
    {
        CheckStatesAreEntered();
        data.Each<ProtoUnit>(CheckStatesExist);
        data.Each<ProtoCharacter>(CheckDamageIsUsed);
        data.Each<ConfBooster>(CheckBooster);
        data.Each<ConfSpecialOperation>(CheckOperation);
        data.Each<ConfSpecialOperation>((at, operation) => NeedsTerm(at, "name", operation.name, "{0}/Rule", "is shown during the operation"));
        data.Each<ProtoUnit>((at, unit) => NeedsTerm(at, "name", unit.name == Player ? "" : unit.name, "{0}/Hint", $"gives advice to players who have lost to {at.Name}"));
        data.Each<ProtoAbility>((at, ability) => NeedsTerm(at, "description", ability.description, "Teach/{0}", "explains the ability in the first fight"));
        data.Each<ConfTask>(CheckTaskIsCounted);
        if (scripts.Problems.Count == 0)        // the calls in a script that does not compile are unknown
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
                data.Fault(state, $"no script ever sets the state \"{state.Name}\"" + Spelling.Near(state.Name, entered));
    }

    /// <summary>Reports calls of State_Set with a state that the unit does not have.</summary>
    void CheckStatesExist(Entry at, ProtoUnit unit)
    {
        var own = unit.states.Select(static state => state.script.fn).Append(unit.script.fn).ToHashSet();
        var calledByOwn = scripts.Calls.Where(call => own.Contains(call.By)).Select(static call => call.Function);
        var functions = own.Concat(calledByOwn).ToHashSet();
        var states = unit.states.Select(static state => state.name).Append("done").ToList();
        var wrong = scripts.Texts.Find(text => text.Function == "State_Set" && functions.Contains(text.Within) && !states.Contains(text.Text));
        if (wrong.Text != null)
            data.Fault(at, "states", $"{wrong.Within} sets the state \"{wrong.Text}\", which {at.Name} does not have");
    }

    /// <summary>Checks that a unit's attack ends, because other enemies wait until then.</summary>
    void CheckTurnEnds(Entry at, ProtoUnit unit)
    {
        string attack = unit.states.Find(static state => state.name == "fire")?.script.fn ?? "";
        if (attack.Length > 0 && !scripts.Reaches([attack], "State_Set") && !scripts.Reaches([attack], "damage.End"))
            data.Fault(at, "states", $"its attack never ends: {attack} never calls State_Set");
    }

    /// <summary>Reports weapons that can hurt nobody, because no script reads their damage.</summary>
    void CheckDamageIsUsed(Entry at, ProtoCharacter character)
    {
        var parts = character.default_equip.Select(data.Find).OfType<Entry>().ToList();
        var unnamed = parts.Find(part => part.Record is ProtoWeapon { script.fn.Length: 0, level_stats: [{ damage_max: > 0 }, ..] } && !_texts.Contains(part.Name));
        var holders = parts.Select(static part => part.Record).OfType<ProtoUnit>();
        if (unnamed != null && !scripts.Reaches(holders.SelectMany(static unit => unit.states).Select(static state => state.script.fn), "damage.Of"))
            data.Fault(unnamed, "level_stats", $"this damage is never used: no script of the unit names {unnamed.Name} or calls damage.Of");
    }

    void CheckBooster(Entry at, ConfBooster booster)
    {
        if (!_texts.Contains(at.Name))
            data.Fault(at, "strid", $"no script names {at.Name}, so it has no button in a fight; scripts/boosters.quill lists all boosters");
    }

    void CheckOperation(Entry at, ConfSpecialOperation operation)
    {
        string scene = $"scenes/{operation.scene}.yaml";
        if (Resources.Content.Has(scene) && !Has(scene, "Spawner"))
            data.Fault(at, "scene", $"no enemies would come: {scene} has no spawner; it needs objects with \"use: Levels/Spawner\"");
        if (operation.name.Length > 0 && !Has(OperationCards, $"\"{at.Name}\""))
            data.Fault(at, "strid", $"{at.Name} has no card in {OperationCards}, so it cannot be played");

        static bool Has(string file, string text) => Resources.Content.Has(file) && Resources.Content.ReadText(file).Contains(text, StringComparison.Ordinal);
    }

    void NeedsTerm(Entry at, string field, string name, string form, string purpose)
    {
        string term = string.Format(form, name);
        if (name.Length > 0 && !Localization.Has(term))
            data.Fault(at, field, $"the text \"{term}\" is missing, which {purpose}");
    }

    void CheckTaskIsCounted(Entry at, ConfTask task)
    {
        if (task.type != EnumGoalsType.LOCATION_COLLECT_STAR && !scripts.Calls.Any(call => call.Function == CountOf(task)))
            data.Fault(at, "type", $"no script calls {CountOf(task)}, so this task is never counted");
    }

    static string CountOf(ConfTask task) => $"MakeTaskEvent({task.type})";

    void CheckLevelsCanBeWon()
    {
        string[] levelScripts = [.. data.Entries.Select(static entry => PlayedBy(entry.Record)).Where(scripts.Functions.ContainsKey)];
        // A level's star asks for something, such as five head shots. These are often counted by the scripts of enemies, not by the level's own script.
        var otherScripts = data.OutsideNames.Where(static name => name.Kind == "script").Select(static name => name.Name).Except(levelScripts).ToList();
        foreach (var entry in data.Entries)
            if (PlayedBy(entry.Record) is var script && levelScripts.Contains(script) && !scripts.Reaches([script], "IsVictoryTag_Ensure"))
                data.Fault(entry, "script", $"this cannot be won: {script} never calls IsVictoryTag_Ensure, as level.End does");
            else if (entry.Record is ConfLevel level)
                CheckStarsCanBeWon(entry, level, [script, .. otherScripts]);
    }

    void CheckStarsCanBeWon(Entry at, ConfLevel level, string[] running)
    {
        foreach (var (goal, star) in new[] { (level.star_1_goal, "star_1_goal"), (level.star_2_goal, "star_2_goal"), (level.star_3_goal, "star_3_goal") })
            if (data.Find(goal)?.Record is ConfTask { type: not EnumGoalsType.LOCATION_COLLECT_STAR } task && !scripts.Reaches(running, CountOf(task)))
                data.Fault(at, star, $"this star cannot be won: {running[0]} never calls {CountOf(task)}, as level.End does");
    }

    /// <summary>Checks that each ProtoAbility has a ConfAbility of the same name.</summary>
    void CheckAbilityRules()
    {
        var rules = data.All<ConfAbility>().Select(static rule => rule.name).ToHashSet();
        var known = new Dictionary<string, Entry>();
        data.Each<ProtoAbility>((at, ability) =>
        {
            if (!rules.Contains(ability.name))
                data.Fault(at, "name", $"there is no ConfAbility with the name \"{ability.name}\", which would say what this ability does" + Spelling.Near(ability.name, rules));
            if (!known.TryAdd(ability.name, at))
                data.Fault(at, "name", $"{known[ability.name].Name} has the same name, so both would do the same");
        });
    }

    static string PlayedBy(ConfBase record) => record switch { ConfLevel level => level.script.fn, ConfSpecialOperation operation => operation.script.fn, _ => "" };
}
