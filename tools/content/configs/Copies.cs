using Korvel.Autogen;

namespace Korvel.Content;

/// <summary>
/// Most records begin as a copy of another, and what is forgotten then exists and fits: the icon, the model, the sound, the loot. While
/// something is being made it may be meant, so it is asked about and stops nothing.
/// </summary>
static class Copies
{
    static readonly string[] Looks = ["icon", "tmp_icon", "prefab", "preview_path", "shoot_sfx"];

    /// <param name="played">Sounds that scripts play once.</param>
    /// <param name="spoken">Whatever the code names.</param>
    public static void Check(DesignData data, HashSet<string> played, HashSet<string> spoken)
    {
        // Enemies share what they hold, and a level may have the scene of another.
        var seen = data.Entries.FindAll(static entry => DesignData.Text(entry.Node, "name") is { Length: > 0 }
            && entry.Record is not ConfLevel && (entry.Record is not ProtoWeapon held || Playable.IsPlayers(held)));
        foreach (string field in Looks)
            foreach (var same in seen.GroupBy(entry => DesignData.Text(entry.Node, field)).Where(static same => same.Key?.Length > 0))
                // What three have is made for all.
                if (same.DistinctBy(static entry => DesignData.Text(entry.Node, "name")).ToList() is [var one, var other])
                {
                    data.Ask(one, field, $"{other.Name} has this {field}, too: is one of them a copy?");
                    data.Ask(other, field, $"{one.Name} has this {field}, too: is one of them a copy?");
                }
        foreach (var entry in data.Entries)
        {
            foreach (string button in new[] { "button_icon", "icon_button" })
                if (DesignData.Text(entry.Node, button) is { } shown && DesignData.Text(entry.Node, "icon") is { } icon && shown != icon)
                    data.Ask(entry, button, $"its button shows {shown}, and everything else {icon}");
            if (entry.Record is ProtoWeapon { shoot_sfx: var shot } weapon && entry.Node.Children.ContainsKey("shoot_sfx")
                && (spoken.Contains(shot) || Playable.IsPlayers(weapon) && played.Contains(shot)))
                data.Ask(entry, "shoot_sfx", $"{shot} is heard when something else happens: is it a shot?");
            if (entry.Record is ConfBosses { bosses: var bosses })
                foreach (var boss in bosses)
                    if (data.All<ProtoUnit>().Where(unit => unit.name == boss.name).Select(static unit => unit.icon).ToList() is { Count: > 0 } icons && !icons.Contains(boss.icon))
                        data.Ask(entry, "bosses", $"{boss.name} has {boss.icon} here, and {icons[0]} in a fight");
        }
        foreach (var twins in data.Entries.Where(static entry => entry.Record is ConfMarketOffer).GroupBy(static entry => ((ConfMarketOffer)entry.Record).offer.proto_id))
            if (twins.Skip(1).FirstOrDefault() is { } twin && data.Find(twins.Key) is { Record: ProtoEquipment } thing)
                data.Ask(twin, "offer", $"{twins.First().Name} offers {thing.Name}, too");
        foreach (var givers in data.Entries.Select(static entry => (Entry: entry, Loot: LootOf(entry.Record))).Where(static giver => giver.Loot.Table > 0).GroupBy(static giver => giver.Loot.Table))
            if (givers.DistinctBy(static giver => giver.Entry.Type).ToList() is [var one, var other, ..])
            {
                data.Ask(one.Entry, one.Loot.Field, $"{other.Entry.Name} gives the same, and is a {other.Entry.Type.Name}");
                data.Ask(other.Entry, other.Loot.Field, $"{one.Entry.Name} gives the same, and is a {one.Entry.Type.Name}");
            }
    }

    static (string Field, uint Table) LootOf(ConfBase record) => record switch
    {
        ConfLevel level => ("reward_loot_table", level.reward_loot_table),
        ConfLootChest chest => ("loot_sheet", chest.loot_sheet),
        ProtoUnit unit => ("class_stats", unit.class_stats.loot_sheet),
        _ => default,
    };
}
