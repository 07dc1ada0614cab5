using Korvel.Engine;
using Korvel.Engine.Entities;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Plays levels once and says for each kind of enemy how long one has from what is seen of his aim (a glint, a red line, lamp or ring) to his
/// first shot. For blades and grenades the time of the sign stands in their scripts.
/// </summary>
static class Warnings
{
    /// <summary>Seconds that a person needs to hide.</summary>
    const float Least = 0.4f - GameDriver.Frame / 2;

    /// <summary>After so many seconds without a sign or a shot the next one begins another attack.</summary>
    const float Pause = 1.5f;

    public static int Run(int[] levels)
    {
        var all = Games.Watch<WarningWatch>(levels, static watch => watch.Look());
        bool isFair = true;
        foreach (var kind in all.SelectMany(static watch => watch.Attacks).GroupBy(static attack => attack.Who).OrderBy(static kind => kind.Key))
        {
            float[] seconds = [.. kind.Select(static attack => attack.Seconds).Order()];
            int late = seconds.Count(static each => each < Least);
            Console.WriteLine($"{kind.Key,-22} {seconds.Length,4} attacks, half {seconds[seconds.Length / 2]:0.00} s, at least {seconds[0]:0.00} s{(late > 0 ? $"; {late} too soon" : "")}");
            isFair &= late == 0;
        }
        return isFair ? 0 : 1;
    }

    sealed class WarningWatch
    {
        readonly Dictionary<Entity, Attacker> _attackers = [];
        float _time;

        /// <summary>Seconds before the first shot of each attack; 0 without a sign.</summary>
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
                bool hasFired = model.State.SinceShot < attacker.SinceShot;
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
            if (enemy.Has<ecs.GunLaserComponent>() && enemy.Get<ecs.GunLaserComponent>().GunLaser.IsAlive())
                return true;
            if (enemy.Get<ecs.UnitView>().Model!.State.HeldAs == Korvel.Autogen.EnumItemType.ROCKET_LAUNCHER)
                return Scenes.FindAll<WarningIndicator>().Exists(static ring => ring.IsWarning);
            if (enemy.Get<ecs.TRS>().tfm!.Find("Lamp") is { } lamp && lamp.Object.ActiveInScene && GameDriver.State(enemy) == "fire")
                return true;
            return weapon.Get<ecs.WeaponFirePoint>().Point is { } muzzle && muzzle.IsAlive() && muzzle.Object.GetComponentsInChildren<ParticleSystem>().Exists(static effect => effect.Effect == "aim-glint");
        }

        /// <summary>When he began to be seen to aim, when he last was, when he last fired; and what his body said of that a frame ago.</summary>
        sealed class Attacker
        {
            public float Warned, Seen = -Pause * 2, Shot = -Pause * 2, SinceShot;
        }
    }
}
