using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>Checks how often the better of two items also has the higher "power".</summary>
static class Pairs
{
    /// <summary>An item has to be this many times as good as another for players to notice.</summary>
    const double Felt = 1.05;

    /// <param name="saves">A folder with saved games from the command "life".</param>
    public static int Run(string saves)
    {
        Console.WriteLine("before    weapons   right     clothes   right");
        var sums = new (int All, int Right)[2];
        string[] people = [.. Directory.GetDirectories(saves).Order(StringComparer.Ordinal)];
        var moments = Enumerable.Range(1, 27).Select(static level => $"{level}").Append("evenings").Where(moment => people.All(person => Directory.Exists(Path.Combine(person, moment))));
        foreach (string moment in moments)
        {
            var counts = Games.Play(people.Length, (folder, seed) =>
            {
                Life.Copy(Path.Combine(people[seed - 1], moment), folder);
                using var driver = Journey.Begin(folder, seed);
                return (Count(static item => item.Weapon != null), Count(static item => item.OutfitEquipment != null));
            });
            (int All, int Right)[] now = [Sum(counts.Select(static pair => pair.Item1)), Sum(counts.Select(static pair => pair.Item2))];
            Console.WriteLine($"{moment,-9}{Text(now[0])}{Text(now[1])}");
            sums = [Sum([sums[0], now[0]]), Sum([sums[1], now[1]])];
        }
        Console.WriteLine($"{"all",-9}{Text(sums[0])}{Text(sums[1])}");
        return 0;
    }

    static (int All, int Right) Count(Func<Item, bool> isOfKind)
    {
        int all = 0, right = 0;
        var things = G.Character.Inventory.GetAllItems().Concat(G.Character.Equipment.Slots.Select(static slot => slot.Item)).Where(isOfKind).ToList();
        for (int i = 0; i < things.Count; i++)
            for (int j = 0; j < i; j++)
                if (things[i].Equipment!.equipment_slot[0] == things[j].Equipment!.equipment_slot[0])
                {
                    var (better, other) = Worth(things[i]) > Worth(things[j]) ? (things[i], things[j]) : (things[j], things[i]);
                    if (Worth(better) <= Worth(other) * Felt)
                        continue;
                    all++;
                    right += better.CalculatePower() > other.CalculatePower() ? 1 : 0;
                }
        return (all, right);
    }

    static double Worth(Item item) =>
        item.Weapon != null ? StatsHelper.GetWeaponFigures(item).Dps : StatsHelper.GetOutfitHealth(item) + item.TryGetAffixValue(EnumModifier.HP_BOOST);

    static (int All, int Right) Sum(IEnumerable<(int All, int Right)> parts) => parts.Aggregate(static (sum, part) => (sum.All + part.All, sum.Right + part.Right));

    static string Text((int All, int Right) count) => $"{count.All,8}{(count.All == 0 ? "" : $"{count.Right * 100.0 / count.All:0.0} %"),9}   ";
}
