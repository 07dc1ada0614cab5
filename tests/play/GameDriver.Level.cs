using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Who and what is in a level, what of it can be seen, and how a test helps or harms it.</summary>
partial class GameDriver
{
    /// <summary>False in the menu, where nothing of a level can be asked for.</summary>
    public static bool HasLevel => G.ECS?.Has(EnumWorld.LEVEL) == true;

    public static EntityWorld Level => G.ECS!.Get(EnumWorld.LEVEL).World;

    public static Entity Unit => new FilterQuery().With<ecs.Unit>().With<ecs.IsPlayerControlTag>().In(Level).First;

    public static List<Entity> Enemies
    {
        get
        {
            var found = new List<Entity>();
            foreach (var unit in new FilterQuery().With<ecs.Unit>().Without<ecs.IsPlayerControlTag>().In(Level))
                if (unit.Get<ecs.Health>().IsAlive && unit.Get<ecs.Party>().type == EnumParty.EVIL)
                    found.Add(unit);
            return found;
        }
    }

    /// <summary>Parts of machines and lamps that ask to be shot at: they are red.</summary>
    static readonly HashSet<string> Weak = ["@things/toll_tyre", "@things/toll_tank", "@things/hub", "@things/crawler", "@things/lamp"];

    /// <summary>They, and what a sign points at.</summary>
    public static List<Entity> RedParts
    {
        get
        {
            var found = new List<Entity>();
            var signs = Scenes.FindAll<UIFollowItem>().Select(static sign => sign.GetComponent<UpdatedAnchorToTarget>()!.Target).ToList();
            foreach (var part in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                if (part.Get<ecs.Health>().IsAlive && (Weak.Contains(part.Get<ecs.Shootable>().Config!.strid)
                    || signs.Exists(target => target is not null && target.IsAlive()
                        && (Vector3.Distance(target.Position, part.Get<ecs.TRS>().pos) < 0.1f || target.Name == "Mark" && target.IsBelow(part.Get<ecs.TRS>().tfm!)))))
                    found.Add(part);
            return found;
        }
    }

    /// <summary>What could be taken for this enemy from afar.</summary>
    public static int CountDolls(Entity enemy)
    {
        int count = 0;
        if (enemy.Has<ecs.Unit>() && enemy.Get<ecs.Unit>().proto!.strid == "@units/heron")
            foreach (var thing in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                count += thing.Get<ecs.Health>().IsAlive && thing.Get<ecs.Shootable>().Config!.strid == "@things/straw_heron" ? 1 : 0;
        return count;
    }

    /// <summary>What does the work of a magazine when it is shot: barrels, hooks, panels, balconies.</summary>
    public static List<Entity> Things
    {
        get
        {
            var found = new List<Entity>();
            foreach (var part in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                if (part.Get<ecs.Health>().IsAlive && !part.Has<ecs.CoverLink>() && !Weak.Contains(part.Get<ecs.Shootable>().Config!.strid))
                    found.Add(part);
            return found;
        }
    }

    public static string State(Entity unit) => unit.Get<ecs.State>().name ?? "";

    /// <summary>Hits a unit harder than anybody can bear; it falls in the next frame.</summary>
    /// <param name="by">Otherwise the player.</param>
    /// <param name="push">Where its body is thrown, and how hard.</param>
    public static void Strike(Entity unit, Entity? by = null, Vector3 push = default) => unit.World!.NewEntity().Set(new ecs.DamageEvent
    {
        receiver = unit, inflictor = by ?? Unit,
        data = new() { Amount = 100000, Force = push, Collider = unit.Has<ecs.UnitView>() ? unit.Get<ecs.UnitView>().Model?.GetColliderFromEffector("Chest") : null },
    });

    /// <summary>The player hits a unit as his weapon does it: its record says what comes of that.</summary>
    public static void Hit(Entity unit, float amount = 1)
    {
        var hit = new DamageData { Amount = amount, Collider = unit.Has<ecs.UnitView>() ? unit.Get<ecs.UnitView>().Model!.GetColliderFromEffector("Chest") : null };
        var data = Val.NewObj(G.VM, hit, (IType)G.VM.types.ResolveNamedByPath(nameof(DamageData))!);
        unit.Get<ecs.DamageResolver>().Resolver!.Execute(unit.ToVal(G.VM), Unit.ToVal(G.VM), data).Release();
    }

    /// <summary>Gives the player all of his health back: done in each frame, nobody beats him.</summary>
    public static void Heal() => Unit.Get<ecs.Health>().Current = Unit.Get<ecs.Health>().Max;

    /// <summary>What the player has the charge for now.</summary>
    public static List<ProtoAbility> ReadyAbilities =>
        G.Character.GetAbilities().FindAll(static ability => Unit.Get<ecs.Abilities>() is var rules && rules.FindAbility(ability.name) is { } conf && rules.CanApplyAbility(Unit, conf));

    /// <summary>As its button does it.</summary>
    public static void Use(ProtoAbility ability) => GameEventsService.MakeEvent("BoosterActivated", Val.NewInt(G.VM, ability.id));

    /// <summary>The weapon in his hand fires when the finger lifts.</summary>
    public static bool WaitsForRelease => Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon && weapon.Get<ecs.Weapon>().Proto!.shoot_type == EnumWeaponShootType.RELEASE_TO_SHOT;

    /// <summary>What one would aim at of this enemy: the largest part that can be seen from the camera; none when he is hidden.</summary>
    public static Vector3? Look(Entity enemy)
    {
        if (enemy.Has<ecs.Shootable>())
            return LookAtPart(enemy);
        foreach (string part in (ReadOnlySpan<string>)["Chest", "Head", "Hips"])
            if (IsSeen(enemy, part))
                return PartOf(enemy, part);
        return null;
    }

    static Vector3? LookAtPart(Entity part)
    {
        var camera = CameraManager.Main;
        foreach (var collider in part.Get<ecs.DamageableColliders>().Colliders)
        {
            var point = collider.Bounds.Center;
            if (camera.WorldToViewport(point) is { X: > 0.06f and < 0.94f, Y: > 0 and < 1, Z: > 0 }
                && Physics.Raycast(camera.Transform.Position, point - camera.Transform.Position, out var hit) && ReferenceEquals(hit.Collider, collider))
                return point;
        }
        return null;
    }

    /// <summary>It is in the picture, and nothing stands before its middle, not even the player's own body.</summary>
    public static bool IsSeen(Entity enemy, string part)
    {
        var camera = CameraManager.Main;
        if (enemy.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part) == null)       // machines have one part only
            return false;
        var point = PartOf(enemy, part);
        if (camera.WorldToViewport(point) is not { X: > 0.06f and < 0.94f, Y: > 0 and < 1, Z: > 0 })      // the aim gets no further
            return false;
        return Physics.Raycast(camera.Transform.Position, point - camera.Transform.Position, out var hit)
            && hit.Collider!.Object.Layer != Layers.IndexOf("Wall")                             // a door that somebody carries
            && ReferenceEquals(hit.Collider.GetComponentInParent<UnitModelController>(), enemy.Get<ecs.UnitView>().Model);
    }

    public static Vector3 PartOf(Entity unit, string part) => unit.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part)!.Bounds.Center;
}
