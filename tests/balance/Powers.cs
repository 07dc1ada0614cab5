using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>Measures how much upgrades help to win a level.</summary>
static class Powers
{
    /// <summary>An ordinary player takes this many times as much damage as the bot.</summary>
    const float Ordinary = 1.5f;

    public static int Run(int[] levels, int runs)
    {
        Console.WriteLine("level   power   asked   won   by an ordinary player");
        foreach (int level in levels)
            foreach (uint more in new uint[] { 0, 2, 4 })
            {
                uint asked = 0;
                var fights = Games.Play(runs, (folder, seed) => Strengths.Play(Begin, folder, level, seed));
                Console.WriteLine($"{level,5}{fights[0].Power,8}{asked,8}{Share(1),4} %{Share(Ordinary),8} %");

                GameDriver Begin(string folder, int number, int seed)
                {
                    var driver = new GameDriver(folder, seed) { Prepare = () => Improve(more) };
                    driver.Begin(number);
                    asked = WorldNavigator.Levels[number - 1].target_power;
                    return driver;
                }

                int Share(float hurt) => fights.Count(fight => fight.LostHealth * hurt < 1) * 100 / runs;
            }
        return 0;
    }

    /// <summary>Upgrades all weapons and clothes that the player has equipped.</summary>
    static void Improve(uint steps)
    {
        foreach (var slot in G.Character.Equipment.Slots)
            if (slot.Occupied && slot.GetProtoEquipment() is ProtoWeapon or ProtoOutfitEquipment)
                slot.Item.SetCraftLevel(slot.Item.CraftLevel + steps);
    }
}
