using Korvel.Autogen;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>Plays levels several times, to check that all their stars can be won.</summary>
static class Stars
{
    const float Longest = 300;

    public static int Run(int[] levels, int runs)
    {
        bool canBeHad = true;
        Console.WriteLine("level  task and target of each star: least and most in won fights");
        foreach (int level in levels)
        {
            var fights = Games.Play(runs, (folder, seed) => Fight(folder, level, seed)).Where(static fight => fight != null).Select(static fight => fight!).ToList();
            Console.Write($"{level,5}  {fights.Count,2} of {runs} won  ");
            for (int star = 0; fights.Count > 0 && star < 3; star++)
            {
                var had = fights.ConvertAll(fight => fight[star]);
                var task = had[0];
                uint most = had.Max(static one => one.Reached), least = had.Min(static one => one.Reached);
                bool mustAlwaysBeWon = task.Type == EnumGoalsType.KILL_ENEMY;         // all enemies are defeated in every victory
                bool isSound = !mustAlwaysBeWon || least >= task.Target;
                canBeHad &= most >= task.Target && isSound;
                string fault = isSound ? "" : " <-- not always";
                Console.Write($"  {task.Type} {task.Target}: {least} to {most}{(most < task.Target ? " <-- NEVER" : fault)}");
            }
            Console.WriteLine();
        }
        return canBeHad ? 0 : 1;
    }

    /// <summary>Plays a level. Returns the tasks of its three stars, or null after a defeat.</summary>
    static (EnumGoalsType Type, uint Target, uint Reached)[]? Fight(string folder, int level, int seed)
    {
        using var driver = new GameDriver(folder, seed);
        var counted = new Dictionary<EnumGoalsType, uint>();
        driver.Begin(level);
        GameEventsService.OnEventSent += (type, amount, _) => counted[type] = counted.GetValueOrDefault(type) + amount;
        var person = new HumanBot(driver, seed) { Switches = true, ShootsAtHeads = true };
        for (float seconds = 0; !GameDriver.Sees("WinWindow"); seconds += GameDriver.Frame)
        {
            if (seconds > Longest || GameDriver.Sees("LoseWindow"))
                return null;
            if (GameDriver.Sees("ReviveWindow"))
                GameEventsService.MakeEvent("Revive_Accept");
            if (GameDriver.Sees("PlayerWindow") && GameDriver.Unit is { IsAlive: true } unit)
            {
                if (unit.Get<ecs.Health>() is { IsAlive: true } health && health.Current < health.Max * 0.7f)
                    unit.Get<ecs.Health>().Current = health.Max * 0.9f;
                UseAbilities(unit);
                person.Fight();
            }
            driver.Step();
        }
        var conf = WorldNavigator.Levels[level - 1];
        return [Task(conf.star_1_goal, conf.star_1_value), Task(conf.star_2_goal, conf.star_2_value), Task(conf.star_3_goal, conf.star_3_value)];

        (EnumGoalsType, uint, uint) Task(uint goal, uint value)
        {
            var what = G.Configs.Get<ConfTask>(goal).type;
            return (what, value, counted.GetValueOrDefault(what));
        }
    }

    static void UseAbilities(Entity unit)
    {
        if (GameDriver.State(unit) is not ("cover" or "fire") || !GameDriver.Sees("BoostersWindow") || GameDriver.Enemies.Count == 0)
            return;
        if (GameDriver.ReadyAbilities is [var ready, ..])
            GameDriver.Use(ready);
    }
}
