// Searches for units by their party, distance and state.
namespace ecs;

public struct FilterUnitsRequest()
{
    public EnumParty party_type;

    /// <summary>Whether to find the units of party_type itself, of its allies, or of its enemies.</summary>
    public EnumQueryParty query_party = EnumQueryParty.QUERY_SELF;

    public Vector3 target_pos;

    /// <summary>Greatest distance of the units from target_pos, in metres.</summary>
    public float radius = float.MaxValue;
    public EnumGetUnitsAliveFilter alive_filter;
    public EnumGetUnitsActiveFilter active_filter;

    public List<Entity> found_units = [];
}

public static class Units
{
    static readonly FilterQuery Candidates = new FilterQuery().With<TRS>().With<Party>().Without<DisabledTag>();

    public static List<Entity> FindUnits(EntityWorld world, in FilterUnitsRequest request) => FindUnits(Candidates.In(world), request);

    /// <param name="candidates">Entities that have the components TRS and Party.</param>
    public static List<Entity> FindUnits(Filter candidates, in FilterUnitsRequest request)
    {
        var party = Party.Resolve(request.party_type, request.query_party);
        foreach (var unit in candidates)
            if ((unit.Get<Party>().type & party) != 0 && Matches(unit, request)
                && Vector3.Distance(unit.Get<TRS>().pos, request.target_pos) < request.radius)
                request.found_units.Add(unit);
        return request.found_units;
    }

    /// <summary>Returns all units of a party, alive or not.</summary>
    public static List<Entity> FindUnitByParty(EntityWorld world, EnumParty party)
    {
        var found = new List<Entity>();
        foreach (var unit in Candidates.In(world))
            if ((unit.Get<Party>().type & party) != 0)
                found.Add(unit);
        return found;
    }

    static bool Matches(Entity unit, in FilterUnitsRequest request)
    {
        bool wantsActive = request.active_filter == EnumGetUnitsActiveFilter.ACTIVE;
        if (request.active_filter != EnumGetUnitsActiveFilter.ANY && unit.Has<IsActiveTag>() != wantsActive)
            return false;
        if (request.alive_filter == EnumGetUnitsAliveFilter.ANY || !unit.TryGet(out Health health))
            return true;
        bool wantsAlive = request.alive_filter == EnumGetUnitsAliveFilter.ALIVE;
        return health.IsAlive == wantsAlive;
    }
}

public sealed class FilterUnitsSystem : EntitySystem
{
    Filter _requests = null!;

    public override void Init() => _requests = new FilterQuery().With<FilterUnitsRequest>().Without<DoneTag>().In(World);

    public override void Run()
    {
        foreach (var request in _requests)
        {
            Units.FindUnits(World, request.Get<FilterUnitsRequest>());
            request.Add<DoneTag>();
        }
    }
}
