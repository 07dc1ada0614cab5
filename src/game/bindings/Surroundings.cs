// What stands in a level: covers, places where enemies appear, and how points of the world lie on the screen.
namespace Korvel.Vosk.Bindings;

[Natives]
public static class Surroundings
{
    static readonly FilterQuery Covers = new FilterQuery().With<ecs.TRS>().With<ecs.Cover>(),
        Spawners = new FilterQuery().With<ecs.Spawner>().With<ecs.TargetLevelStage>();

    static EntityWorld Level => G.ECS!.Get(EnumWorld.LEVEL).World;

    /// <summary>Height counts; who is exactly this far away is found.</summary>
    public static List<Entity> GetCoversInRadius(Vector3 position, float radius)
    {
        var found = new List<Entity>();
        foreach (var cover in Covers.In(Level))
            if (Vector3.Distance(position, cover.Get<ecs.TRS>().pos) <= radius)
                found.Add(cover);
        return found;
    }

    /// <summary>Those that belong to a stage of the level.</summary>
    public static List<Entity> Get_Spawners()
    {
        var found = new List<Entity>();
        foreach (var spawner in Spawners.In(Level))
            found.Add(spawner);
        return found;
    }

    public static Vector3 WorldToViewportPoint(Vector3 world) => CameraManager.Main.WorldToViewport(world);

    public static Vector3 WorldToScreenPoint(Vector3 world) => CameraManager.Main.WorldToScreen(world);

    /// <summary>An unknown layer changes nothing.</summary>
    public static void SetLayer(Transform obj, string layer)
    {
        int index = Layers.IndexOf(layer);
        if (index < 0)
            Korvel.Logs.Log.Error($"There is no layer \"{layer}\"");
        else
            obj.Object.SetLayer(index);
    }

    public static void EnableTrailRenderer(Transform target, bool enable) => Switch<Trail>(target, enable);

    public static void EnableMeshRenderer(Transform target, bool enable) => Switch<Renderer>(target, enable);

    public static void EnableCollider(Transform target, bool enable) => Switch<Collider>(target, enable);

    /// <summary>None where the object is no entity.</summary>
    public static Entity GetEntityFromProvider(Transform tfm) => tfm.GetComponent<EntityConversion.EntityProvider>()?.Entity ?? default;

    static void Switch<T>(Transform target, bool enable) where T : Component
    {
        if (target.GetComponent<T>() is { } part)
            part.Enabled = enable;
    }
}
