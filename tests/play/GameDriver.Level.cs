using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Vosk.Tests;

/// <summary>Finds, hurts and heals the units and objects in a level.</summary>
partial class GameDriver
{
    /// <summary>Whether a level or an operation is loaded. False in the menu.</summary>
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

    /// <summary>Names of the red objects. Their color tells the player to shoot at them.</summary>
    static readonly HashSet<string> Weak = ["@things/toll_tyre", "@things/toll_tank", "@things/hub", "@things/crawler", "@things/lamp"];

    /// <summary>The objects that the player should shoot at now: red ones, and those that have a sign on the screen.</summary>
    public static List<Entity> RedParts
    {
        get
        {
            var found = new List<Entity>();
            var signs = Scenes.FindAll<UIFollowItem>().Select(static sign => sign.GetComponent<UpdatedAnchorToTarget>()!.Target).ToList();
            foreach (var part in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
            {
                if (!part.Get<ecs.Health>().IsAlive)
                    continue;
                if (Weak.Contains(part.Get<ecs.Shootable>().Config!.strid) || signs.Exists(target => IsAt(target, part)))
                    found.Add(part);
            }
            return found;
        }
    }

    /// <summary>Whether the target is the given object, or the object's child "Mark".</summary>
    static bool IsAt(Transform? target, Entity part)
    {
        if (target is null || !target.IsAlive())
            return false;
        var pose = part.Get<ecs.TRS>();
        if (Vector3.Distance(target.Position, pose.pos) < 0.1f)
            return true;
        return target.Name == "Mark" && target.IsBelow(pose.tfm!);
    }

    /// <summary>Returns how many dolls stand around the boss Heron, or 0 for other enemies. The dolls look like her.</summary>
    public static int CountDolls(Entity enemy)
    {
        int count = 0;
        if (enemy.TryGet(out ecs.Unit unit) && unit.proto!.strid == "@units/heron")
            foreach (var thing in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                count += thing.Get<ecs.Health>().IsAlive && thing.Get<ecs.Shootable>().Config!.strid == "@things/straw_heron" ? 1 : 0;
        return count;
    }

    /// <summary>Barrels, hooks, balconies and other objects that the player can shoot at to hurt enemies.</summary>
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

    /// <summary>Does so much damage to a unit that it is defeated in the next frame.</summary>
    /// <param name="by">The attacker, or null for the player.</param>
    /// <param name="push">The direction and force with which the body is thrown.</param>
    public static void Strike(Entity unit, Entity? by = null, Vector3 push = default) => unit.World!.NewEntity().Set(new ecs.DamageEvent
    {
        receiver = unit, inflictor = by ?? Unit,
        data = new() { Amount = 100000, Force = push, Collider = ChestOf(unit) },
    });

    static Collider? ChestOf(Entity unit) => unit.TryGet(out ecs.UnitView view) ? view.Model?.GetColliderFromEffector("Chest") : null;

    /// <summary>Hits a unit as a bullet of the player would.</summary>
    /// <param name="amount">The damage of the bullet. The unit's script may change it.</param>
    public static void Hit(Entity unit, float amount = 1)
    {
        var hit = new DamageData { Amount = amount, Collider = ChestOf(unit) };
        var data = Val.NewObj(G.VM, hit, (IType)G.VM.types.ResolveNamedByPath(nameof(DamageData))!);
        unit.Get<ecs.DamageResolver>().Resolver!.Execute(unit.ToVal(G.VM), Unit.ToVal(G.VM), data).Release();
    }

    public static void Heal() => Unit.Get<ecs.Health>().Current = Unit.Get<ecs.Health>().Max;

    /// <summary>The abilities for which the player has enough charge.</summary>
    public static List<ProtoAbility> ReadyAbilities => G.Character.GetAbilities().FindAll(IsReady);

    static bool IsReady(ProtoAbility ability)
    {
        var abilities = Unit.Get<ecs.Abilities>();
        return abilities.FindAbility(ability.name) is { } conf && abilities.CanApplyAbility(Unit, conf);
    }

    /// <summary>Uses an ability, as a tap on its button would.</summary>
    public static void Use(ProtoAbility ability) => GameEventsService.MakeEvent("BoosterActivated", Val.NewInt(G.VM, ability.id));

    /// <summary>Whether the player's weapon fires only when the finger leaves the screen.</summary>
    public static bool WaitsForRelease => Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon && weapon.Get<ecs.Weapon>().Proto!.shoot_type == EnumWeaponShootType.RELEASE_TO_SHOT;

    /// <summary>Returns a visible point of the enemy: its chest, head or hips. Null if none of them is visible.</summary>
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

    /// <summary>Whether a part of an enemy is on the screen, and nothing covers its middle.</summary>
    public static bool IsSeen(Entity enemy, string part)
    {
        var camera = CameraManager.Main;
        if (enemy.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part) == null)       // machines have no hips, for example
            return false;
        var point = PartOf(enemy, part);
        if (camera.WorldToViewport(point) is not { X: > 0.06f and < 0.94f, Y: > 0 and < 1, Z: > 0 })      // the crosshair cannot reach the left and right edges of the screen
            return false;
        return Physics.Raycast(camera.Transform.Position, point - camera.Transform.Position, out var hit)
            && hit.Collider!.Object.Layer != Layers.IndexOf("Wall")                             // the shields of enemies are on this layer, too
            && ReferenceEquals(hit.Collider.GetComponentInParent<UnitModelController>(), enemy.Get<ecs.UnitView>().Model);
    }

    public static Vector3 PartOf(Entity unit, string part) => unit.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part)!.Bounds.Center;
}
