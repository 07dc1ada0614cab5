using Korvel.Engine;
using Korvel.Vosk.Core;
using Korvel.Vosk.Remote;

namespace Korvel.Vosk.Tests;

/// <summary>Plays whole campaigns. Saves the game before each level, so that the command "trial" can play that level again.</summary>
static class Life
{
    /// <summary>After this many defeats in the same level, the player is healed all the time, so that he wins.</summary>
    const int MostDefeats = 11;

    const float LongestLevel = 420;

    /// <summary>Seconds between the end of a fight and the next fight, after a victory and after a defeat.</summary>
    const float AfterWin = 28, AfterLoss = 12;

    /// <param name="isOver">True to skip the campaign, and continue with the saved games of an earlier run.</param>
    public static int Run(Buyer buyer, int people, string folder, bool isOver = false)
    {
        Directory.CreateDirectory(folder);
        var all = Games.Play(people, (game, seed) =>
        {
            string name = Path.Combine(folder, $"{buyer}-{seed}");
            var rows = new Person(buyer, seed, name).Play(game, isOver);
            File.WriteAllLines(name + (isOver ? "-evenings.tsv" : ".tsv"), [Row.Columns, .. rows.Select(static row => row.ToLine())]);
            return rows;
        }).SelectMany(static rows => rows);
        Console.WriteLine("after          minute  tries   coins in    out   left    parts in    out   left   damage  health  power    bag   best weapon");
        foreach (var same in all.GroupBy(static row => row.After).OrderBy(static rows => rows.Min(static row => row.Minute)))
            Console.WriteLine($"{same.Key,-13}{same.Average(static row => row.Minute),8:0}{same.Average(static row => row.Tries),7:0.0}"
                + $"{same.Average(static row => row.CoinsIn),11:0}{same.Average(static row => row.CoinsOut),7:0}{same.Average(static row => row.Coins),7:0}"
                + $"{same.Average(static row => row.TokensIn),12:0}{same.Average(static row => row.TokensOut),7:0}{same.Average(static row => row.Tokens),7:0}"
                + $"{same.Average(static row => row.Damage),9:0}{same.Average(static row => row.Health),8:0}{same.Average(static row => row.Power),7:0}{same.Average(static row => row.Bag),7:0}   {string.Join(", ", same.Select(static row => row.Weapon).Distinct())}");
        return 0;
    }

    /// <summary>Copies a player's data folder, except for the files that <see cref="Journey.Begin"/> creates again.</summary>
    public static void Copy(string from, string to)
    {
        if (Directory.Exists(to))
            Directory.Delete(to, recursive: true);
        foreach (string file in Directory.GetFiles(from, "*", SearchOption.AllDirectories).Where(static file => Path.GetFileName(file) is not ("running" or FileRemoteService.FileName)))
        {
            string target = Path.Combine(to, Path.GetRelativePath(from, file));
            Directory.CreateDirectory(Path.GetDirectoryName(target)!);
            File.Copy(file, target);
        }
    }

    /// <summary>A line of the printed table: what the player has earned and spent since the previous line, and what he has now.</summary>
    sealed record Row(string After, float Minute, int Tries, long CoinsIn, long CoinsOut, long Coins, long TokensIn, long TokensOut, long Tokens,
        int Damage, int Health, int Power, int Bag, string Weapon, string Bought, string Worn)
    {
        public const string Columns = "after\tminute\ttries\tcoins in\tout\tleft\tparts in\tout\tleft\tdamage\thealth\tpower\tbag\tweapon\tbought\tworn";

        public string ToLine() => string.Join('\t', After, Minute.ToString("0.0"), Tries, CoinsIn, CoinsOut, Coins, TokensIn, TokensOut, Tokens, Damage, Health, Power, Bag, Weapon, Bought, Worn);
    }

    sealed class Person(Buyer buyer, int seed, string saves)
    {
        readonly List<Row> _rows = [];
        readonly Random _chance = new(seed);
        GameDriver _driver = null!;
        Purse _purse = null!;
        float _minutes;
        double _energyRest;
        long _earnedCoins, _spentCoins, _earnedTokens, _spentTokens;

        string AfterCampaign => Path.Combine(saves, "evenings");

        /// <param name="folder">The data folder of the running game.</param>
        public List<Row> Play(string folder, bool isOver)
        {
            try
            {
                if (isOver)
                    Copy(AfterCampaign, folder);
                using var driver = _driver = Journey.Begin(folder, seed);
                _purse = new(buyer, seed);
                if (!isOver)
                    PlayCampaign(folder);
                (_earnedCoins, _earnedTokens) = (_purse.EarnedCoins, _purse.EarnedTokens);
                var evenings = new Evenings(seed);
                for (int evening = Evenings.First; evening <= Evenings.Last; evening++)
                {
                    _minutes += evenings.Play(evening);
                    Note($"evening {evening}", 0, _purse.Spend(evening));
                }
            }
            catch (Exception failure) when (failure is TimeoutException or InvalidOperationException)
            {
                Console.Error.WriteLine($"{buyer} {seed} ended after {_rows.LastOrDefault()?.After}: {failure.Message}");
            }
            return _rows;
        }

        void PlayCampaign(string folder)
        {
            for (int level = 1; level <= WorldNavigator.Levels.Count; level++)
            {
                Keep(Path.Combine(saves, $"{level}"));
                int tries = Win(level);
                if (level == 5)
                    Journey.BeginSeason();
                if (buyer != Buyer.Never)
                    Journey.PlayOperation(_driver, level, FightOperation);
                Note($"level {level}", tries, _purse.Spend(level));
                Journey.GoHome(_driver);
            }
            Keep(AfterCampaign);

            void Keep(string where)
            {
                G.SaveGameState();
                Copy(folder, where);
            }
        }

        void Note(string after, int tries, string bought)
        {
            var weapon = Purse.BestWeapon;
            var worn = Purse.Worn.Select(static slot => $"{Purse.Name(slot.Item)}+{slot.Item.GetEffectiveLevel()}");
            _rows.Add(new(after, _minutes, tries, _purse.EarnedCoins - _earnedCoins, _purse.SpentCoins - _spentCoins, Purse.Coins,
                _purse.EarnedTokens - _earnedTokens, _purse.SpentTokens - _spentTokens, Purse.Tokens, Purse.BestDamage, G.Character.GetTotalHealth(), G.Character.GetTotalPower(), G.Character.Inventory.CountBusySlots(),
                $"{Purse.Name(weapon)}+{weapon.GetEffectiveLevel()}", bought, string.Join(',', worn)));
            _earnedCoins = _purse.EarnedCoins;
            _spentCoins = _purse.SpentCoins;
            _earnedTokens = _purse.EarnedTokens;
            _spentTokens = _purse.SpentTokens;
            Console.Error.WriteLine($"{buyer} {seed}, {after}: {tries} tries, {_minutes:0} min");
        }

        /// <summary>Plays a level until it is won, and returns the number of tries.</summary>
        int Win(int level)
        {
            for (int tries = 1; ; tries++)
            {
                WaitForEnergy(WorldNavigator.Levels[level - 1].energy_cost);
                Journey.BeginLevel(_driver, level);
                bool isWon = Fight(level, canFall: tries <= MostDefeats);
                Pass(isWon ? AfterWin : AfterLoss);
                if (buyer == Buyer.Never)
                    _driver.FollowLesson();             // this buyer buys only what a lesson tells him to buy
                Journey.GoHome(_driver);
                if (buyer == Buyer.Never)
                    _driver.FollowLesson();
                if (isWon)
                    return tries;
                if (tries % 2 == 0)
                    _purse.Spend(level);
            }
        }

        bool Fight(int level, bool canFall)
        {
            var hands = new HumanBot(_driver, _chance.Next()) { Switches = true };
            float seconds = 0;
            for (; !GameDriver.Sees("WinWindow") && !GameDriver.Sees("LoseWindow"); seconds += GameDriver.Frame)
            {
                if (seconds > LongestLevel)
                    throw new TimeoutException($"level {level} does not end");
                if (GameDriver.Sees("ReviveWindow"))
                    Journey.TryTouch(_driver, "ReviveWindow", "No");
                else if (GameDriver.Sees("PlayerWindow") && GameDriver.Unit.IsAlive)
                {
                    hands.Fight();
                    if ((int)(seconds * 60) % 300 == 0 && buyer != Buyer.Never && GameDriver.Unit.Get<ecs.Health>().Normalize < 0.7f)
                        Journey.UseAbility(_driver);
                    if (!canFall)
                        Journey.Mend();
                }
                else if (_driver.IsDown)
                    _driver.Hide();
                _driver.Step();
            }
            if (_driver.IsDown)
                _driver.Hide();
            Pass(seconds);
            return GameDriver.Sees("WinWindow");
        }

        void FightOperation(Func<bool> isOn)
        {
            var hands = new HumanBot(_driver, seed, isCurious: false);
            float seconds = 0;
            for (; isOn() && seconds < LongestLevel; seconds += GameDriver.Frame)
            {
                hands.Fight();
                _driver.Step();
                Journey.Mend();
            }
            if (_driver.IsDown)
                _driver.Hide();
            Pass(seconds + AfterLoss);
        }

        /// <summary>Adds simulated time, and gives the player the energy that he gets back in this time.</summary>
        void Pass(float seconds)
        {
            _minutes += seconds / 60;
            _energyRest += seconds / EnergyHelper.GetEnergyRegenInterval();
            uint whole = (uint)_energyRest;
            _energyRest -= whole;
            G.Character.EnergyRegeneration.AddEnergy(whole);
            G.Character.EnergyRegeneration.TimerStartTime = DateTime.UtcNow;      // real time must not give the player energy
        }

        void WaitForEnergy(uint needed)
        {
            while (EnergyHelper.GetCurrentEnergy() < needed)
                Pass(EnergyHelper.GetEnergyRegenInterval());
        }
    }
}
