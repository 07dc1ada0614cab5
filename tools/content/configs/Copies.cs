using Korvel.Autogen;
using Entry = Korvel.Content.DesignData.Entry;

namespace Korvel.Content;

/// <summary>Warns if a record probably still has the icon, template, sound or loot of the record that it was copied from.</summary>
static class Copies
{
    static readonly string[] Looks = ["icon", "tmp_icon", "prefab", "preview_path", "shoot_sfx"];

    /// <param name="played">The sounds that scripts play with Sound_PlayOneShot.</param>
    /// <param name="spoken">All string literals in the game's C# code.</param>
    public static void Check(DesignData data, HashSet<string> played, HashSet<string> spoken)
    {
        CheckLooks(data);
        foreach (var entry in data.Entries)
            CheckButton(data, entry);
        data.Each<ProtoWeapon>((at, weapon) =>
        {
            bool isPlayedByScripts = Playable.IsPlayers(weapon) && played.Contains(weapon.shoot_sfx);
            bool isHeardElsewhere = isPlayedByScripts || spoken.Contains(weapon.shoot_sfx);
            if (isHeardElsewhere && at.Node.Field("shoot_sfx") != null)
                data.Ask(at, "shoot_sfx", $"{weapon.shoot_sfx} is also played for something else: is it the right sound for a shot?");
        });
        data.Each<ConfBosses>((at, bosses) => CheckBosses(data, at, bosses));
        CheckOffers(data);
        CheckLoot(data);
    }

    /// <summary>Warns if exactly two records share an icon, a template or a sound. Three or more probably share it on purpose.</summary>
    static void CheckLooks(DesignData data)
    {
        var seen = data.Entries.FindAll(static entry => entry.Node.Text("name").Length > 0 && !MayShare(entry.Record));
        foreach (string field in Looks)
            foreach (var same in seen.GroupBy(entry => entry.Node.Text(field)).Where(static same => same.Key.Length > 0))
                if (same.DistinctBy(static entry => entry.Node.Text("name")).ToList() is [var one, var other])
                    AskBoth(data, (one, field), (other, field), it => $"{it.Name} has this {field}, too: is one of them a copy?");

        static bool MayShare(ConfBase record) => record switch
        {
            ConfLevel => true,
            ProtoWeapon weapon => !Playable.IsPlayers(weapon),
            _ => false,
        };
    }

    static void CheckButton(DesignData data, Entry at)
    {
        string icon = at.Node.Text("icon");
        foreach (string button in new[] { "button_icon", "icon_button" })
            if (icon.Length > 0 && at.Node.Text(button) is { Length: > 0 } shown && shown != icon)
                data.Ask(at, button, $"its button shows {shown}, but other places show {icon}");
    }

    static void CheckBosses(DesignData data, Entry at, ConfBosses bosses)
    {
        foreach (var boss in bosses.bosses)
        {
            var icons = data.All<ProtoUnit>().Where(unit => unit.name == boss.name).Select(static unit => unit.icon).ToList();
            if (icons.Count > 0 && !icons.Contains(boss.icon))
                data.Ask(at, "bosses", $"{boss.name} has {boss.icon} here, but {icons[0]} in a fight");
        }
    }

    static void CheckOffers(DesignData data)
    {
        var known = new Dictionary<uint, Entry>();
        data.Each<ConfMarketOffer>((at, offer) =>
        {
            uint thing = offer.offer.proto_id;
            if (!known.TryAdd(thing, at) && data.Find(thing) is { Record: ProtoEquipment } equipment)
                data.Ask(at, "offer", $"{known[thing].Name} offers {equipment.Name}, too");
        });
    }

    /// <summary>Warns if records of different classes, such as a level and a chest, give the same loot.</summary>
    static void CheckLoot(DesignData data)
    {
        foreach (var givers in data.Entries.GroupBy(static entry => LootOf(entry.Record).Table).Where(static givers => givers.Key > 0))
            if (givers.DistinctBy(static giver => giver.Type).ToList() is [var one, var other, ..])
                AskBoth(data, (one, LootOf(one.Record).Field), (other, LootOf(other.Record).Field), it => $"{it.Name} gives the same loot, although it is a {it.Type.Name}");
    }

    /// <summary>Adds a warning to both records, because either may be the copy.</summary>
    static void AskBoth(DesignData data, (Entry At, string Field) one, (Entry At, string Field) other, Func<Entry, string> say)
    {
        data.Ask(one.At, one.Field, say(other.At));
        data.Ask(other.At, other.Field, say(one.At));
    }

    static (string Field, uint Table) LootOf(ConfBase record) => record switch
    {
        ConfLevel level => ("reward_loot_table", level.reward_loot_table),
        ConfLootChest chest => ("loot_sheet", chest.loot_sheet),
        ProtoUnit unit => ("class_stats", unit.class_stats.loot_sheet),
        _ => default,
    };
}
