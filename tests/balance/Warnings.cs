using Korvel.Engine;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>Measures the time between an enemy's warning sign and its shot.</summary>
static class Warnings
{
    /// <summary>Seconds that a player needs to react to a warning sign.</summary>
    const float Least = 0.4f - GameDriver.Frame / 2;

    /// <summary>After a pause of this many seconds, an enemy's next shot or warning sign belongs to a new attack.</summary>
    const float Pause = 1.5f;

    public static int Run(int[] levels)
    {
        var all = Games.Watch<WarningWatch>(levels, static watch => watch.Look());
        bool isFair = true;
        foreach (var kind in all.SelectMany(static watch => watch.Attacks).GroupBy(static attack => attack.Who).OrderBy(static kind => kind.Key))
        {
            float[] seconds = [.. kind.Select(static attack => attack.Seconds).Order()];
            int late = seconds.Count(static each => each < Least);
            Console.WriteLine($"{kind.Key,-22} {seconds.Length,4} attacks, visible {seconds[seconds.Length / 2]:0.00} s before the shot (median), at least {seconds[0]:0.00} s{(late > 0 ? $"; {late} too late" : "")}");
            isFair &= late == 0;
        }
        return isFair ? 0 : 1;
    }

    sealed class WarningWatch
    {
        readonly Dictionary<Entity, Attacker> _attackers = [];
        float _time;

        /// <summary>For each attack, the seconds from the warning sign to the first shot. 0 if there was no sign.</summary>
        public List<(string Who, float Seconds)> Attacks { get; } = [];

        public void Look()
        {
            _time += Clock.DeltaTime;
            foreach (var enemy in GameDriver.Enemies)
            {
                var weapon = enemy.Get<ecs.ActiveWeapon>().Entity;
                if (!weapon.IsAlive || enemy.Get<ecs.UnitView>().Model is not { } model)
                    continue;
                if (!_attackers.TryGetValue(enemy, out var attacker))
                    _attackers[enemy] = attacker = new();
                if (IsSeenToAim(enemy, weapon))
                {
                    if (_time > attacker.Seen + Pause)
                        attacker.Warned = _time;
                    attacker.Seen = _time;
                }
                bool hasFired = model.State.SinceShot < attacker.SinceShot;         // each shot sets this time back to 0
                attacker.SinceShot = model.State.SinceShot;
                if (!hasFired)
                    continue;
                if (_time > attacker.Shot + Pause)
                    Attacks.Add((model.Object.Name.Replace("(Clone)", ""), _time > attacker.Seen + Pause ? 0 : _time - attacker.Warned));
                attacker.Shot = _time;
            }
        }

        static bool IsSeenToAim(Entity enemy, Entity weapon)
        {
            if (enemy.TryGet(out ecs.GunLaserComponent laser) && laser.GunLaser.IsAlive())
                return true;
            if (enemy.Get<ecs.UnitView>().Model!.State.HeldAs == Korvel.Autogen.EnumItemType.ROCKET_LAUNCHER)
                return Scenes.FindAll<WarningIndicator>().Exists(static ring => ring.IsWarning);
            if (enemy.Get<ecs.TRS>().tfm!.Find("Lamp") is { } lamp && lamp.Object.ActiveInScene && GameDriver.State(enemy) == "fire")
                return true;
            if (weapon.Get<ecs.WeaponFirePoint>().Point is not { } muzzle || !muzzle.IsAlive())
                return false;
            return muzzle.Object.GetComponentsInChildren<ParticleSystem>().Exists(static effect => effect.Effect == "aim-glint");
        }

        sealed class Attacker
        {
            public float Warned,            // the time at which the current warning sign appeared
                Seen = -Pause * 2,          // the last time at which a warning sign was visible
                Shot = -Pause * 2,          // the time of the enemy's last shot
                SinceShot;
        }
    }
}
