using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Attacks that drive the player out of his cover. A yellow warning sign tells him when to come out.</summary>
public class CoverAttackTests
{
    [Theory]
    [InlineData("yard_1", false, 1, 1)]
    [InlineData("yard_2", false, 1, 1)]
    [InlineData("yard_3", false, 0, 0.8f)]
    [InlineData("yard_5", false, 0, 0.8f)]
    [InlineData("town_1", false, 0, 0.8f)]
    [InlineData("yard_3", true, 0.7f, 1)]
    [InlineData("town_1", true, 0.7f, 1)]
    public void From_the_third_level_on_a_hiding_player_has_to_come_out_at_the_yellow_sign(string level, bool comesOut, float least, float most)
    {
        using var driver = GameDriver.InFight(level);
        bool hadYellowSign = false;
        for (float seconds = 0; seconds < 32 && GameDriver.Unit.Get<ecs.Health>().IsAlive; seconds += driver.Pace)
        {
            bool isYellow = Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning);
            hadYellowSign |= isYellow;
            if (comesOut && isYellow)
                driver.ComeOut();
            else
                driver.Hide();
            driver.Step();
        }
        Assert.Equal(least < 1, hadYellowSign);
        Assert.InRange(GameDriver.Unit.Get<ecs.Health>().Normalize, least, most);
    }

    [Fact]
    public void Enemies_attack_the_cover_even_if_the_player_left_the_last_level_while_it_announced_its_goal()
    {
        using var driver = new GameDriver();
        driver.Begin("town_5");
        driver.LeaveForMenu();
        driver.PlayOperation("DeadCalm");
        driver.Until("a yellow warning sign", 40, static () => Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning), GameDriver.Heal);
    }

    [Fact]
    public void The_warning_sign_of_a_roller_ends_when_the_roller_falls()
    {
        using var driver = GameDriver.InFight("deep_1");
        static bool HasRollerSign() => Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning && sign.Object.Name.StartsWith("Roller", StringComparison.Ordinal));
        driver.Until("a roller at the player's cover", 180, HasRollerSign, () =>
        {
            GameDriver.Heal();
            if (GameDriver.Enemies.Exists(static enemy => enemy.Get<ecs.UnitView>().Model!.Object.Name.StartsWith("Roller", StringComparison.Ordinal)))
                driver.Hide();                      // otherwise the player would beat this enemy before it reaches his cover
            else
                driver.Fight();
        });
        foreach (var enemy in GameDriver.Enemies)
            GameDriver.Strike(enemy);
        driver.Wait(0.1f);
        Assert.False(HasRollerSign());
    }

    [Fact]
    public void Signs_to_hide_and_to_come_out_never_appear_together()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.Until("an enemy is in cover", 20, static () => GameDriver.Enemies.Exists(static e => GameDriver.State(e) == "cover"));
        var enemy = GameDriver.Enemies.Find(static e => GameDriver.State(e) == "cover");
        int red = 0, yellow = 0;
        for (int attack = 0; attack < 4; attack++)
        {
            if (attack % 2 == 0)
                Begin("laser.Aim", enemy.ToVal(G.VM), Val.NewFlt(G.VM, 0.6), Val.NewFlt(G.VM, 0.4));
            else
                CallOut(seconds: 1);
            float pause = attack == 3 ? 4 : 0.5f;
            for (float seconds = 0; seconds < pause; seconds += driver.Pace)
            {
                GameDriver.Heal();
                driver.Step();
                bool isRed = Scenes.FindAll<GunLaser>().Count > 0, isYellow = Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning);
                Assert.False(isRed && isYellow);
                (red, yellow) = (red + (isRed ? 1 : 0), yellow + (isYellow ? 1 : 0));
            }
        }
        Assert.True(red > 0 && yellow > 0, $"{red} frames with a red sign, {yellow} with a yellow one");
    }

    [Fact]
    public void A_fallen_player_sees_no_warning_signs()
    {
        using var driver = GameDriver.InFight("yard_2");
        static bool HasSign() => Scenes.FindAll<WarningIndicator>().Exists(static sign => sign.IsWarning);
        CallOut(seconds: 3);
        driver.Until("a yellow warning sign", 1, HasSign);
        GameDriver.Strike(GameDriver.Unit);
        driver.Wait(0.1f);
        Assert.False(HasSign());
        CallOut(seconds: 3);                        // a grenade that was thrown before the player fell
        driver.Wait(0.5f);
        Assert.False(HasSign());
    }

    [Fact]
    public void A_grenade_still_hurts_after_its_thrower_has_been_removed()
    {
        using var driver = GameDriver.InFight("yard_2");
        GameDriver.Heal();
        var thrower = GameDriver.Level.NewEntity();
        thrower.Get<ecs.TRS>();
        var gone = thrower.ToVal(G.VM);
        thrower.Destroy();
        Begin("damage.StrikePlayer", gone, Val.NewStr(G.VM, "@weapons/grenadier"), Val.NewFlt(G.VM, 0.25));
        driver.Step();
        driver.Step();
        Assert.InRange(GameDriver.Unit.Get<ecs.Health>().Normalize, 0.5f, 0.9f);
    }

    [Fact]
    public void The_defeat_window_does_not_name_a_grenade_that_lands_beside_the_fallen_player()
    {
        using var driver = GameDriver.InFight("yard_2");
        var at = GameDriver.Unit.Get<ecs.TRS>().pos;
        Begin("grenadier.Land", GameDriver.Enemies[0].ToVal(G.VM), PointVal(at + Vector3.UnitZ * 10), PointVal(at), Val.NewStr(G.VM, "Hiding"));
        driver.Wait(0.5f);
        GameDriver.Strike(GameDriver.Unit);
        driver.Until("the defeat", 30, static () => GameDriver.Sees("LoseWindow"));
        Assert.Equal(Localization.Translate("Lose/Hint"), GameDriver.Text("LoseWindow", "Card/Hint"));
    }

    static void CallOut(float seconds) =>
        Begin("turn.CallOut", Val.NewStr(G.VM, "Objects/Warnings/Ground"), PointVal(GameDriver.Unit.Get<ecs.TRS>().pos), Val.NewFlt(G.VM, seconds));

    static Val PointVal(Vector3 point) => Val.NewObj(G.VM, point, (IType)G.VM.types.ResolveNamedByPath("Vector3")!);

    static void Begin(string function, params Val[] what) =>
        GameDriver.Level.NewEntity().Get<ecs.RunScript>().script = new ConfQuill { module = function.Split('.')[0], fn = function }.Start(what);
}
