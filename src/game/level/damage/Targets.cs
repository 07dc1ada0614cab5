// Finds the nearest enemy, and the position from which to attack it.
namespace ecs;

/// <summary>A unit that can attack. The radius of its body and the reach of its attacks are in metres.</summary>
public struct Combatant
{
    public float radius, attack_radius;
    public Entity Target;
}

public struct AttackCooldowns
{
    public float PRIMARY_ATTACK_STAMP;
    public float SECONDARY_ATTACK_STAMP;
    public float SPECIAL_ATTACK_STAMP;
}

public static class CombatUtils
{
    public static bool IsInAttackRadius(Entity inflictor, Entity target) =>
        inflictor.IsAlive && IsInAttackRadius(inflictor, inflictor.Get<Combatant>().attack_radius, target);

    /// <summary>Whether the attack reaches the target's body. Height does not matter.</summary>
    public static bool IsInAttackRadius(Entity inflictor, float attackRadius, Entity target) =>
        inflictor.IsAlive && target.IsAlive
        && Vector2.Distance(inflictor.Get<TRS>().pos2d, target.Get<TRS>().pos2d) <= attackRadius + target.Get<Combatant>().radius;
}

/// <summary>Asks which enemy is nearest to the inflictor. The inflictor is the unit that wants to attack.</summary>
public struct FindTargetRequest
{
    public Entity inflictor, found_target;
    public EnumParty party;
}

public sealed class CombatFindTargetsSystem : EntitySystem
{
    Filter _requests = null!, _combatants = null!;

    public override void Init()
    {
        _requests = new FilterQuery().With<FindTargetRequest>().Without<DoneTag>().In(World);
        _combatants = new FilterQuery().With<Combatant>().With<TRS>().With<Party>().Without<DisabledTag>().In(World);
    }

    public override void Run()
    {
        foreach (var entity in _requests)
        {
            ref var request = ref entity.Get<FindTargetRequest>();
            request.found_target = request.inflictor.IsAlive ? Nearest(request.inflictor.Get<TRS>().pos, request.party) : default;
            entity.Add<DoneTag>();
        }
    }

    Entity Nearest(Vector3 position, EnumParty party)
    {
        var (nearest, least) = (default(Entity), float.MaxValue);
        foreach (var combatant in _combatants)
        {
            if (!combatant.Get<Party>().IsEnemy(party))
                continue;
            float distance = Vector3.DistanceSquared(combatant.Get<TRS>().pos, position);
            if (distance < least)
                (nearest, least) = (combatant, distance);
        }
        return nearest;
    }
}

/// <summary>Asks where the inflictor should stand to attack the target. The position is null until it is found.</summary>
public struct FindAttackPosRequest
{
    public Entity inflictor, target;
    public Vector2? attack_pos2d;

    public readonly bool attack_pos_valid => attack_pos2d != null;

    public readonly Vector3 attack_pos => attack_pos2d is { } found ? new(found.X, 0, found.Y) : default;
}

/// <summary>Finds the nearest position from which a unit can reach its target with an attack.</summary>
public sealed class CombatTargetPositionsSystem : EntitySystem
{
    Filter _requests = null!;

    public override void Init() => _requests = new FilterQuery().With<FindAttackPosRequest>().Without<DoneTag>().In(World);

    public override void Run()
    {
        foreach (var entity in _requests)
        {
            ref var request = ref entity.Get<FindAttackPosRequest>();
            if (request.inflictor.IsAlive && request.target.IsAlive)
            {
                ref var attacker = ref request.inflictor.Get<Combatant>();
                attacker.Target = request.target;
                var center = request.target.Get<TRS>().pos2d;
                var offset = request.inflictor.Get<TRS>().pos2d - center;
                float reach = attacker.attack_radius + request.target.Get<Combatant>().radius;
                request.attack_pos2d = offset.Length() <= reach ? center + offset : center + offset / offset.Length() * reach;
            }
            entity.Add<DoneTag>();
        }
    }
}
