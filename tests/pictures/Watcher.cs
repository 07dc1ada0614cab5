using Korvel.Autogen;
using Korvel.Engine.Entities;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

/// <summary>Something that happened in a frame of a fight, such as "kill", with the unit and the damage in the details.</summary>
readonly record struct Happening(int Frame, string What, string Details)
{
    public float Second => Frame * GameDriver.Frame;
}

/// <summary>Finds out what happens in a fight, by comparing each frame with the one before.</summary>
sealed class Watcher
{
    sealed class Known
    {
        public float Health;
        public string State = "";
        public int Clip = int.MaxValue;
        public bool Reloads;
    }

    readonly Dictionary<Entity, Known> _units = [];
    readonly List<string> _windows = [];

    public List<Happening> Seen { get; } = [];

    /// <summary>Adds to Seen what has happened since the last frame. Returns whether the fight has just ended, or the player has just fallen.</summary>
    public bool Look(int frame)
    {
        int before = Seen.Count;
        if (!G.ECS!.Has(EnumWorld.LEVEL))
            return false;
        foreach (var unit in new FilterQuery().With<ecs.Unit>().In(GameDriver.Level))
            Look(frame, unit, unit.Has<ecs.IsPlayerControlTag>());
        foreach (var thing in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(GameDriver.Level))
            LookAtThing(frame, thing);
        foreach (string window in new[] { "WinWindow", "LoseWindow" })
            if (GameDriver.Sees(window) && !_windows.Contains(window))
            {
                _windows.Add(window);
                Seen.Add(new(frame, "window", window));
            }
        return Seen.Skip(before).Any(static seen => seen.What is "window" or "death");
    }

    static float PercentFromLeft(Entity unit) =>
        CameraManager.Main.WorldToViewport(unit.Get<ecs.TRS>().pos + Vector3.UnitY).X * 100;

    void LookAtThing(int frame, Entity thing)
    {
        float health = thing.Get<ecs.Health>().Current;
        if (_units.TryGetValue(thing, out var known) && health < known.Health)
            Seen.Add(new(frame, health > 0 ? "struck" : "broken", $"{thing.Get<ecs.TRS>().tfm.OrNull()?.Name} {known.Health - health:0}"));
        _units[thing] = new() { Health = health };
    }

    void Look(int frame, Entity unit, bool isPlayer)
    {
        float health = unit.Get<ecs.Health>().Current;
        string state = GameDriver.State(unit), name = isPlayer ? "player" : unit.Get<ecs.TRS>().tfm?.Name ?? "";
        if (!_units.TryGetValue(unit, out var known))
        {
            _units[unit] = new();               // without its health, because the scripts still change that in the next frame
            Tell("comes", name);
            return;
        }
        float lost = known.Health - health;
        if (lost > 0 && isPlayer)
            Tell(health > 0 ? "hurt" : "death", $"{name} {lost:0}");
        else if (lost > 0 && health > 0)
            Tell("hit", $"{name} {lost:0}");
        else if (lost > 0)
            Tell("kill", $"{name} {lost:0}, {PercentFromLeft(unit):0} % from the left");
        if (state != known.State && isPlayer)
            Tell(state switch { "fire" => "out", "cover" => "hide", _ => state }, name);
        else if (state != known.State && state == "fire")
            Tell("warning", $"{name}, {PercentFromLeft(unit):0} % from the left");
        unit.TryGet(out ecs.ActiveWeapon held);
        var weapon = held.Entity;
        if (weapon.IsAlive)
        {
            int clip = (int)weapon.Get<ecs.WeaponClip>().Current;
            bool reloads = weapon.Get<ecs.ReloadingProgress>() is { Current: > 0, IsCompleted: false };
            if (clip < known.Clip && known.Clip != int.MaxValue)
                Tell(isPlayer ? "shot" : "enemy-shot", $"{name}, {clip} left");
            if (reloads && !known.Reloads && isPlayer)
                Tell("reload", "");
            (known.Clip, known.Reloads) = (clip, reloads);
        }
        (known.Health, known.State) = (health, state);

        void Tell(string what, string details) => Seen.Add(new(frame, what, details));
    }
}
