namespace Korvel.Vosk;

/// <summary>Gives access to the entity worlds by their type. Throws if a world does not exist.</summary>
static class Worlds
{
    public static EntityWorld Level => Get(EnumWorld.LEVEL);

    public static EntityWorld Get(EnumWorld type) => G.ECS!.Has(type) ? G.ECS.Get(type).World : throw new KeyNotFoundException($"There is no {type} world");
}

public static class EcsExtensions
{
    public static List<Entity> ToList(this FilterQuery query, EntityWorld world)
    {
        var found = new List<Entity>();
        foreach (var entity in query.In(world))
            found.Add(entity);
        return found;
    }

    /// <summary>Returns the entity that belongs to a scene object, or an empty entity if there is none.</summary>
    public static Entity GetEntityWith(this Transform? transform, EnumWorld type)
    {
        if (transform.IsAlive())
            foreach (var entity in new FilterQuery().With<ecs.TRS>().In(G.ECS!.Get(type).World))
                if (ReferenceEquals(entity.Get<ecs.TRS>().tfm, transform))
                    return entity;
        return default;
    }
}
