using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

public class ShootingTests
{
    [Fact]
    public void The_player_stays_in_cover_while_his_weapon_cannot_fire()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.ComeOut();
        driver.Until("half of the magazine is used", 5, static () => Clip.Current < Clip.Max / 2);
        driver.Hide();
        driver.Until("the player reloads", 3, Reloads);
        driver.ComeOut();                           // the finger stays on the screen from now on, so the player comes out of cover whenever he can fire
        for (int magazine = 0; magazine < 2; magazine++)
        {
            driver.Until("the weapon is ready", 5, static () => !Reloads(), static () => Assert.Equal("cover", GameDriver.State(GameDriver.Unit)));
            driver.Until("the player is out of cover", 0.1f, static () => GameDriver.State(GameDriver.Unit) == "fire");
            driver.Until("the magazine is empty", 6, static () => Clip.Current == 0, GameDriver.Heal);
            driver.Until("the player reloads in cover", 0.5f, static () => GameDriver.State(GameDriver.Unit) == "cover" && Reloads());
        }
    }

    [Fact]
    public void A_touch_interrupts_an_automatic_reload_while_the_magazine_is_more_than_half_full()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.ComeOut();
        driver.Until("some shots", 5, static () => Clip.Current < Clip.Max - 2);
        driver.Hide();
        driver.Until("the player reloads", 3, Reloads);
        driver.ComeOut();
        driver.Until("the player is out of cover", 0.2f, static () => GameDriver.State(GameDriver.Unit) == "fire" && !Reloads());
        int left = Clip.Current;
        driver.Until("the player fires", 1, () => Clip.Current < left, GameDriver.Heal);
        driver.Hide();
        driver.Press("PlayerWindow", "Reload/Button");
        driver.Until("the player reloads in cover after a tap on the button", 1, static () => GameDriver.State(GameDriver.Unit) == "cover" && Reloads());
        driver.ComeOut();
        driver.Until("the magazine is full", 5, static () => Clip.Current == Clip.Max, static () => Assert.Equal("cover", GameDriver.State(GameDriver.Unit)));
    }

    [Fact]
    public void A_touch_also_interrupts_an_automatic_reload_right_after_a_change_of_weapons()
    {
        using var driver = GameDriver.InFight("yard_2");
        driver.ComeOut();
        driver.Until("some shots", 5, static () => Clip.Current < Clip.Max - 6);
        driver.Hide();
        for (int pause = 0; pause < 6; pause++)     // the touch comes later each time
        {
            Take(EnumUnitEquipmentSlot.WEAPON_1);
            driver.Wait(0.8f);
            Take(EnumUnitEquipmentSlot.WEAPON_2);
            driver.Wait(0.1f + 0.15f * pause);
            driver.ComeOut();
            int left = Clip.Current;
            Assert.InRange(left, Clip.Max / 2 + 1, Clip.Max - 1);
            driver.Until("the player is out of cover", 0.3f, static () => GameDriver.State(GameDriver.Unit) == "fire" && !Reloads(), GameDriver.Heal);
            driver.Hide();
            driver.Wait(0.1f);
        }

        static void Take(EnumUnitEquipmentSlot slot) => GameEventsService.MakeEvent("Player_ChangeWeapon", (int)slot);
    }

    /// <summary>A reload moves the upper body, so the player would stand twisted in the victory scene.</summary>
    [Fact]
    public void The_player_does_not_reload_after_the_fight()
    {
        using var driver = GameDriver.InFight("yard_1");
        driver.Until("the victory", 60, static () => GameDriver.State(GameDriver.Unit) == "done", static () =>
        {
            GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>().Current = 0;      // so that the player reloads all the time
            GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy));
        });
        driver.Wait(0.1f);
        for (float time = 0; time < 2; time += GameDriver.Frame)
        {
            Assert.Null(GameDriver.Unit.Get<ecs.UnitView>().Model!.State.Clip);
            driver.Step();
        }
    }

    static bool Reloads() => GameDriver.Find("PlayerWindow", "Weapons/Reloading").Object.ActiveInScene;

    [Fact]
    public void In_the_first_level_enemies_do_not_hide_just_as_the_player_comes_out()
    {
        using var driver = GameDriver.InFight("yard_1");
        Entity enemy = default;
        driver.Until("an enemy stands up", 20, () => (enemy = GameDriver.Enemies.Find(static e => GameDriver.State(e) == "fire")).IsAlive, GameDriver.Heal);
        for (float late = 0; late < 4.5f; late += driver.Pace)      // until the enemy has fired and is about to hide
            driver.Step();
        Assert.Equal("fire", GameDriver.State(enemy));
        driver.ComeOut();
        float seen = 0;
        driver.Until("the enemy hides", 6, () => GameDriver.State(enemy) != "fire", () =>
        {
            GameDriver.Heal();
            driver.AimAt(GameDriver.Unit.Get<ecs.TRS>().pos + new Vector3(0, 9, 12));
            seen += driver.Pace;
        });
        Assert.InRange(seen, 1.8f, 3);
    }

    /// <summary>Shots that do no damage must not help the player to win the star for accuracy.</summary>
    [Fact]
    public void A_shot_at_an_invulnerable_enemy_does_not_count_as_a_hit()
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
    public void Reload_animations_end_before_the_weapon_is_ready()
    {
        using var driver = new GameDriver();
        Assert.True(driver.Begin(1));
        var weapons = G.Configs.All<ProtoWeapon>().Where(static weapon => weapon.upgrade_resource != 0).ToList();
        Assert.NotEmpty(weapons);
        Assert.All(weapons, static weapon =>
        {
            var held = Resources.Load<SceneObject>(weapon.prefab)!.GetComponent<Demo.Scripts.Runtime.Base.Weapon>()!;
            Assert.True(held.ReloadClip!.Seconds <= weapon.tech_stats.duration_reload, $"The reload animation of {weapon.prefab} takes {held.ReloadClip.Seconds} s");
        });
    }

    [Fact]
    public void The_muzzle_flash_stays_at_the_muzzle_while_the_player_aims()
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
                if (flash is { Name: "player-shot", Age: > 0.02f and < 0.07f })       // only while the flash is bright
                    farthest = MathF.Max(farthest, Vector3.Distance(flash.Position, muzzle));
        }
        Assert.InRange(farthest, 0.001f, 0.12f);
    }

    [Theory]
    [InlineData("rifle")]
    [InlineData("burst_rifle")]
    public void Weapons_fire_at_the_same_speed_at_low_frame_rates(string weapon)
    {
        float[] seconds = [.. new[] { 60f, 30, 20 }.Select(Fire)];
        Assert.All(seconds, taken => Assert.InRange(taken, seconds[0] - 0.06f, seconds[0] + 0.06f));      // the times may differ by one frame

        // Returns the seconds from the first of 16 bullets to the last.
        float Fire(float frameRate)
        {
            using var driver = GameDriver.InFight("yard_1", () => Hold(weapon));
            driver.Pace = 1 / frameRate;
            driver.ComeOut();
            driver.Until("a shot", 2, static () => Clip.Current < Clip.Max);
            int last = Clip.Current - 15;
            double first = Clock.Time;
            driver.Until("the last bullet", 5, () => Clip.Current <= last, GameDriver.Heal);
            return (float)(Clock.Time - first);
        }
    }

    [Fact]
    public void A_weapon_that_fires_on_release_does_not_fire_when_the_game_is_paused()
    {
        using var driver = GameDriver.InFight("yard_1", static () => Hold("sniper_rifle"));
        Assert.Equal(1, ShotsAfter(driver.Hide));
        Assert.Equal(0, ShotsAfter(() => Pause(static () => Keyboard.Current.Press(Keyboard.Escape))));
        Assert.Equal(0, ShotsAfter(() => Pause(() => driver.Focus(false))));
        Assert.Equal(1, ShotsAfter(driver.Hide));

        int ShotsAfter(Action lift)
        {
            driver.ComeOut();
            driver.Until("the player aims", 5, static () => GameDriver.State(GameDriver.Unit) == "fire", GameDriver.Heal);
            driver.Wait(1.5f);                      // until the weapon is ready for the next shot
            int left = Clip.Current;
            lift();
            driver.Wait(0.3f);
            return left - Clip.Current;
        }

        void Pause(Action pause)
        {
            pause();
            driver.Until("the game is paused", 1, static () => G.IsPause);
            driver.Focus(true);
            driver.Press("LevelPauseWindow", "Panel/Card/Resume");
        }
    }

    /// <summary>Gives the player a weapon in place of his own.</summary>
    static void Hold(string weapon)
    {
        foreach (var slot in G.Character.Equipment.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2))
            slot.Reset();
        G.Character.Equipment.Equip(LootSpawn.Create(G.Configs.Get<ProtoEquipment>($"@weapons/{weapon}/tier_1").id, 1));
    }

    static ecs.WeaponClip Clip => GameDriver.Unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponClip>();
}
