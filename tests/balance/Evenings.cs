using Korvel.Autogen;

namespace Korvel.Vosk.Tests;

/// <summary>Simulates the evenings after the campaign: gives the player the rewards of fights without playing them.</summary>
sealed class Evenings(int seed)
{
    /// <summary>The first and the last simulated evening. The player has spent evenings 1 to 3 on the campaign.</summary>
    public const int First = 4, Last = 14;

    /// <summary>Minutes for a whole evening, for a level, for an operation, and for the auto-play of a level.</summary>
    const float Length = 20, Level = 1.8f, Operation = 2.2f, AutoPlay = 0.1f;

    /// <summary>The most levels, and the most operations, that the player wins in one evening.</summary>
    const int MostLevels = 3, MostOperations = 5;

    /// <summary>The chance to win a missing star by playing its level again.</summary>
    const double StarsWon = 0.5;

    readonly Random _chance = new(seed);
    readonly List<ConfSpecialOperation> _operations = [.. new[] { "dead_calm", "long_watch", "hold_the_mast" }.Select(static name => G.Configs.Get<ConfSpecialOperation>("@operations/" + name))];
    int _wins;

    /// <summary>Gives the player the rewards of one evening. Returns the length of the evening in minutes.</summary>
    public float Play(int evening)
    {
        if (evening == 9)
            Journey.BeginSeason();
        var energy = G.Character.EnergyRegeneration;
        energy.AddEnergy(EnergyHelper.GetEnergyDeficit());
        float minutes = 0;
        for (int levels = 0; levels < MostLevels && Starless() is { } level && Pay(level.Conf.energy_cost); levels++, minutes += Level)
            WinAgain(level);
        for (int fights = 0; fights < MostOperations && minutes < Length && Pay(_operations[fights % 3].energy_cost); fights++, minutes += Operation)
            WinOperation(_operations[fights % 3]);
        energy.AddEnergy((uint)(Length * 60 / EnergyHelper.GetEnergyRegenInterval()));
        var last = WorldNavigator.Levels[^1];
        for (; minutes < Length && Pay(last.energy_cost); minutes += AutoPlay)
            LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>(last.reward_loot_table));
        return Length;
    }

    static bool Pay(uint energy)
    {
        if (EnergyHelper.GetCurrentEnergy() < energy)
            return false;
        EnergyHelper.DecreaseCurrentEnergy(energy);
        return true;
    }

    static Progress.Level? Starless() => WorldNavigator.Levels.Select(static level => Save.Progress.GetLevel(WorldNavigator.GetLocationOf(level)!.id, level.id))
        .LastOrDefault(static level => level!.GetStars() < 3);

    void WinAgain(Progress.Level level)
    {
        LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>(level.Conf.reward_loot_table));
        _wins++;
        if (_wins % 4 == 0)                         // the chest of the last location is full after four victories
            LootHelper.GenerateAndAddLootToCharacter(G.Configs.Get<ConfLootSheet>("@loot/deep_chest"));
        G.Season.AddExp(Season.WinExp);
        if (_chance.NextDouble() > StarsWon)
            return;
        uint coins;
        if (!level.StarOne)
            (level.StarOne, coins) = (true, level.Conf.star_1_reward);
        else if (!level.StarTwo)
            (level.StarTwo, coins) = (true, level.Conf.star_2_reward);
        else
            (level.StarThree, coins) = (true, level.Conf.star_3_reward);
        Give(EnumStock.MONEY, coins);
    }

    /// <summary>Gives the smaller reward for winning an operation again. Must match the function Pay in operations.quill.</summary>
    static void WinOperation(ConfSpecialOperation operation)
    {
        Give(EnumStock.MONEY, operation.coins / 4);
        Give(EnumStock.UPGRADE_TOKEN, 1);
        G.Character.Inventory.AddItem(LootSpawn.Create(Character.EXP_CONFIG, 50));
        G.Character.UpdateProfileLevel();
        G.Season.AddExp(Season.OperationExp);
    }

    static void Give(EnumStock stock, uint amount) => G.Character.Inventory.AddItem(LootSpawn.Create((uint)stock, amount));
}
