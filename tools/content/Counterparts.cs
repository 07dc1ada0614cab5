using Korvel.Autogen;
using Korvel.Engine;

namespace Korvel.Content;

/// <summary>What stands in two places and finds itself by its name: misspelt in one of them, both are right and nothing happens.</summary>
static class Counterparts
{
    const string Operations = "templates/UI/Pages/Operations.yaml";

    /// <param name="named">Whatever the code names, and files of the content outside themselves.</param>
    public static void Check(DesignData data, Quill.Program scripts, HashSet<string> named)
    {
        // A script may keep the name in a variable, so any text will do.
        var texts = scripts.Texts.Select(text => text.Text).ToHashSet();
        var entered = scripts.Texts.Where(text => text.Function == "State_Set").Select(text => text.Text).ToList();
        foreach (var state in data.States.Where(state => !texts.Contains(state.Name)))
            data.Fault(state, $"no script ever goes into the state \"{state.Name}\"" + Spelling.Near(state.Name, entered));

        // Into a state that he lacks nobody goes: he would stay where he is, and his level never end.
        foreach (var entry in data.Entries)
            if (entry.Record is ProtoUnit unit && unit.states.Select(static state => state.script.fn).Append(unit.script.fn).ToHashSet() is var own
                && scripts.Texts.Find(text => text is { Function: "State_Set", Text: not "dead" } && (own.Contains(text.Within) || scripts.Calls.Any(call => call.Function == text.Within && own.Contains(call.By)))
                    && !unit.states.Exists(state => state.name == text.Text)) is { Text: not null } lacking)
                data.Fault(entry, "states", $"{lacking.Within} sends {entry.Name} into the state \"{lacking.Text}\", which he lacks");

        // Whoever attacks has his turn until he goes into another state or breaks; with one who never does, nobody else has one.
        foreach (var entry in scripts.Problems.Count > 0 ? [] : data.Entries)
            if (entry.Record is ProtoUnit attacker && attacker.states.Find(static state => state.name == "fire")?.script.fn is { Length: > 0 } attack
                && !scripts.Reaches([attack], "State_Set") && !scripts.Reaches([attack], "damage.End"))
                data.Fault(entry, "states", $"his turn never ends: {attack} never comes to State_Set");

        // A weapon that does not fire by a script of its own hurts whom the script of its holder strikes: by its name, or as damage.Of has it.
        foreach (var parts in data.All<ProtoCharacter>().Select(character => character.default_equip.Select(data.Find).OfType<DesignData.Entry>().ToList()))
            if (parts.Find(part => part.Record is ProtoWeapon { script.fn.Length: 0, level_stats: [{ damage_max: > 0 }, ..] } && !texts.Contains(part.Name)) is { } idle
                && !scripts.Reaches(parts.Select(static part => part.Record).OfType<ProtoUnit>().SelectMany(static unit => unit.states).Select(static state => state.script.fn), "damage.Of"))
                data.Fault(idle, "level_stats", $"this hurts nobody: no script strikes with {idle.Name}");

        foreach (var entry in data.Entries.Where(entry => entry.Record is ConfBooster && !texts.Contains(entry.Name)))
            data.Fault(entry, "strid", $"no script names {entry.Name}, so it has no button in a fight; scripts/boosters.quill lists all of them");

        foreach (var entry in data.Entries)
            if (entry.Record is ConfSpecialOperation { scene: var scene } && Resources.Content.Has($"scenes/{scene}.yaml")
                && !Resources.Content.ReadText($"scenes/{scene}.yaml").Contains("Spawner", StringComparison.Ordinal))
                data.Fault(entry, "scene", $"nobody would come: scenes/{scene}.yaml has no spawner; it needs objects with \"use: Levels/Spawner\"");

        string cards = Resources.Content.Has(Operations) ? Resources.Content.ReadText(Operations) : "";
        foreach (var entry in data.Entries)
            if (entry.Record is ConfSpecialOperation { name.Length: > 0 } operation)
            {
                if (!cards.Contains($"\"{entry.Name}\"", StringComparison.Ordinal))
                    data.Fault(entry, "strid", $"{entry.Name} has no card in {Operations}, so nobody can play it");
                if (!Localization.Has(operation.name + "/Rule"))
                    data.Fault(entry, "name", $"there is no term \"{operation.name}/Rule\", which the player reads while he plays it");
            }
            else if (entry.Record is ProtoUnit { name.Length: > 0 } unit && unit.name != "Characters/Player" && !Localization.Has(unit.name + "/Hint"))
                data.Fault(entry, "name", $"there is no term \"{unit.name}/Hint\", which tells whoever has lost to {entry.Name} what to do");
            else if (entry.Record is ProtoAbility { description.Length: > 0 } taught && !Localization.Has("Teach/" + taught.description))
                data.Fault(entry, "description", $"there is no term \"Teach/{taught.description}\", which says in the first fight what it does");

        foreach (var entry in data.Entries)
            if (entry.Record is ConfTask { type: not EnumGoalsType.LOCATION_COLLECT_STAR and var type } && !scripts.Calls.Any(call => call.Function == $"MakeTaskEvent({type})"))
                data.Fault(entry, "type", $"no script says MakeTaskEvent({type}), so this is never counted");

        new Playable(data).CheckGifts([.. texts, .. named]);

        // What is counted outside of levels, by those who fight there, counts in each of them.
        string[] plays = [.. data.Entries.Select(static entry => PlayedBy(entry.Record)).Where(scripts.Functions.ContainsKey)];
        var fighters = data.OutsideNames.Where(static name => name.Kind == "script").Select(static name => name.Name).Except(plays).ToList();
        foreach (var entry in scripts.Problems.Count > 0 ? [] : data.Entries)
            if (PlayedBy(entry.Record) is var script && plays.Contains(script) && !scripts.Reaches([script], "IsVictoryTag_Ensure"))
                data.Fault(entry, "script", $"nobody can win this: {script} never comes to IsVictoryTag_Ensure, which level.End calls");
            else if (entry.Record is ConfLevel level)
                foreach (var (goal, star) in new[] { (level.star_1_goal, "star_1_goal"), (level.star_2_goal, "star_2_goal"), (level.star_3_goal, "star_3_goal") })
                    if (data.Find(goal)?.Record is ConfTask { type: not EnumGoalsType.LOCATION_COLLECT_STAR and var type } && !scripts.Reaches([script, .. fighters], $"MakeTaskEvent({type})"))
                        data.Fault(entry, star, $"nobody can win this star: {script} never comes to MakeTaskEvent({type}), which level.End calls");

        var rules = data.All<ConfAbility>().Select(rule => rule.name).ToHashSet();
        foreach (var entry in data.Entries)
            if (entry.Record is ProtoAbility ability && !rules.Contains(ability.name))
                data.Fault(entry, "name", $"no ConfAbility has the name \"{ability.name}\", by which this one would find what it does"
                    + Spelling.Near(ability.name, rules));
        foreach (var twins in data.Entries.Where(entry => entry.Record is ProtoAbility).GroupBy(entry => ((ProtoAbility)entry.Record).name).Where(twins => twins.Count() > 1))
            data.Fault(twins.Last(), "name", $"{twins.First().Name} has this name too, so both would do the same");
    }

    static string PlayedBy(ConfBase record) => record switch { ConfLevel level => level.script.fn, ConfSpecialOperation operation => operation.script.fn, _ => "" };
}
