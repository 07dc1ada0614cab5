using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>The weapon in the player's hands.</summary>
public class ShootingTests
{
    [Fact]
    public void He_is_never_out_of_his_cover_with_a_weapon_that_cannot_fire()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.ComeOut();
        driver.Until("half a magazine", 5, static () => Clip.Current < Clip.Max / 2);
        driver.Hide();
        driver.Until("he reloads", 3, Reloads);
        driver.ComeOut();                           // the finger stays where it is
        for (int magazine = 0; magazine < 2; magazine++)
        {
            driver.Until("the weapon is ready", 5, static () => !Reloads(), static () => Assert.Equal("cover", GameDriver.State(GameDriver.Unit)));
            driver.Until("he is out", 0.1f, static () => GameDriver.State(GameDriver.Unit) == "fire");
            driver.Until("all of it is fired", 6, static () => Clip.Current == 0, GameDriver.Heal);
            driver.Until("he is down and reloads", 0.5f, static () => GameDriver.State(GameDriver.Unit) == "cover" && Reloads());
        }
    }

    [Fact]
    public void A_touch_breaks_off_a_reload_that_nobody_asked_for_while_the_magazine_is_more_than_half_full()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.ComeOut();
        driver.Until("some shots", 5, static () => Clip.Current < Clip.Max - 2);
        driver.Hide();
        driver.Until("he reloads", 3, Reloads);
        driver.ComeOut();
        driver.Until("he is out", 0.2f, static () => GameDriver.State(GameDriver.Unit) == "fire" && !Reloads());
        int left = Clip.Current;
        driver.Until("he fires", 1, () => Clip.Current < left, GameDriver.Heal);
        driver.Hide();
        driver.Press("PlayerWindow", "Reload/Button");
        driver.Until("he is down and reloads as he was told", 1, static () => GameDriver.State(GameDriver.Unit) == "cover" && Reloads());
        driver.ComeOut();
        driver.Until("the magazine is full", 5, static () => Clip.Current == Clip.Max, static () => Assert.Equal("cover", GameDriver.State(GameDriver.Unit)));
    }

    [Fact]
    public void A_touch_breaks_off_that_reload_also_right_after_the_weapon_was_taken_up()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.ComeOut();
        driver.Until("some shots", 5, static () => Clip.Current < Clip.Max - 6);
        driver.Hide();
        for (int pause = 0; pause < 6; pause++)     // the touch comes sooner and later
        {
            Take(EnumUnitEquipmentSlot.WEAPON_1);
            driver.Wait(0.8f);
            Take(EnumUnitEquipmentSlot.WEAPON_2);
            driver.Wait(0.1f + 0.15f * pause);
            driver.ComeOut();
            int left = Clip.Current;
            Assert.InRange(left, Clip.Max / 2 + 1, Clip.Max - 1);
            driver.Until("he is out", 0.3f, static () => GameDriver.State(GameDriver.Unit) == "fire" && !Reloads(), GameDriver.Heal);
            driver.Hide();
            driver.Wait(0.1f);
        }

        static void Take(EnumUnitEquipmentSlot slot) => GameEventsService.MakeEvent("Player_ChangeWeapon", (int)slot);
    }

    static bool Reloads() => GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveInScene;

    [Fact]
    public void In_the_first_level_nobody_ducks_just_as_the_player_comes_out()
    {
        using var driver = GameDriver.InFight("yard_1");
        Entity enemy = default;
        driver.Until("somebody stands", 20, () => (enemy = GameDriver.Enemies.Find(static e => GameDriver.State(e) == "fire")).IsAlive, GameDriver.Heal);
        for (float late = 0; late < 4.5f; late += driver.Pace)      // he has fired, and is about to hide again
            driver.Step();
        Assert.Equal("fire", GameDriver.State(enemy));
        driver.ComeOut();
        float seen = 0;
        driver.Until("he hides", 6, () => GameDriver.State(enemy) != "fire", () =>
        {
            GameDriver.Heal();
            driver.AimAt(GameDriver.Unit.Get<ecs.TRS>().pos + new Vector3(0, 9, 12));
            seen += driver.Pace;
        });
        Assert.InRange(seen, 1.8f, 3);
    }

    /// <summary>It sounds like a shot at a wall, and the star for accuracy does not count it.</summary>
    [Fact]
    public void A_shot_that_does_nothing_to_somebody_is_no_hit()
    {
        using var driver = GameDriver.InFight("yard_2");
        int Hits(bool isProof)
        {
            int left = Clip.Current, before = GameDriver.Unit.Get<ecs.UnitStats>().HitShots;
            driver.Until("some shots", 10, () => Clip.Current < left - 3, () =>
            {
                GameDriver.Heal();
                foreach (var enemy in GameDriver.Enemies)
                    enemy.Get<ecs.Health>().IsImmortal = isProof;
                driver.Fight();
            });
            return GameDriver.Unit.Get<ecs.UnitStats>().HitShots - before;
        }
        Assert.Equal(0, Hits(isProof: true));
        Assert.NotEqual(0, Hits(isProof: false));
    }

    [Fact]
    public void Whoever_has_reloaded_has_his_hands_free()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin(1));
        var weapons = G.Configs.All<ProtoWeapon>().Where(static weapon => weapon.upgrade_resource != 0).ToList();
        Assert.NotEmpty(weapons);
        Assert.All(weapons, static weapon =>
        {
            var held = Resources.Load<SceneObject>(weapon.prefab)!.GetComponent<Demo.Scripts.Runtime.Base.Weapon>()!;
            Assert.True(held.ReloadClip!.Seconds <= weapon.tech_stats.duration_reload, $"{weapon.prefab} moves for {held.ReloadClip.Seconds} s");
        });
    }

    [Fact]
    public void A_flash_stays_at_the_muzzle_while_the_aim_moves()
    {
        using var driver = GameDriver.InFight("yard_1");
        driver.ComeOut();
        driver.Until("a shot", 5, static () => Clip.Current < Clip.Max);
        var aim = GameDriver.Unit.Get<ecs.TRS>().pos + new Vector3(-3, 1.5f, 12);
        float farthest = 0;
        for (int i = 0; i < 60; i++)
        {
            driver.AimAt(aim + new Vector3(0.1f * i, 0, 0));
            driver.Step();
            var muzzle = GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponFirePoint>().Point!.Position;
            foreach (var flash in Host.Current.Store<Effects>().Running)
                if (flash is { Name: "player-shot", Age: > 0.02f and < 0.07f })       // the kick of the shot is over
                    farthest = MathF.Max(farthest, Vector3.Distance(flash.Position, muzzle));
        }
        Assert.InRange(farthest, 0.001f, 0.12f);
    }

    [Theory]
    [InlineData("rifle")]
    [InlineData("burst_rifle")]
    public void A_weapon_fires_as_often_where_fewer_pictures_are_drawn(string weapon)
    {
        float[] seconds = [.. new[] { 60f, 30, 20 }.Select(Fire)];
        Assert.All(seconds, taken => Assert.InRange(taken, seconds[0] - 0.06f, seconds[0] + 0.06f));      // a picture more or less

        // Returns how long 15 bullets take from the first one on.
        float Fire(float pictures)
        {
            using var driver = GameDriver.InFight("yard_1", () =>
            {
                foreach (var slot in G.Character.Equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2))
                    slot.Reset();
                G.Character.Equipment.Equip(LootSpawn.Create(G.Configs.Get<ProtoEquipment>($"@weapons/{weapon}/tier_1").id, 1));
            });
            driver.Pace = 1 / pictures;
            driver.ComeOut();
            driver.Until("a shot", 2, static () => Clip.Current < Clip.Max);
            int last = Clip.Current - 15;
            double first = Clock.Time;
            driver.Until("the last one", 5, () => Clip.Current <= last, GameDriver.Heal);
            return (float)(Clock.Time - first);
        }
    }

    static ecs.WeaponClip Clip => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>();
}
