// Objects of the scene and how they are seen.
namespace Korvel.Vosk.Bindings;

[Natives]
public static class Surroundings
{
    static EntityWorld Level => Worlds.Level;

    public static List<Entity> GetShootableEntity() => All(new FilterQuery().With<ecs.TRS>().With<ecs.Shootable>().Without<ecs.DisabledTag>());

    public static List<Entity> GetCanActivateEntities() => All(new FilterQuery().With<ecs.CanActivateTag>());

    public static List<Entity> GetActiveDamageableEntities() => All(new FilterQuery().With<ecs.IsActiveTag>().With<ecs.DamageableTag>());

    public static List<Entity> GetPathPoints() => All(new FilterQuery().With<ecs.PathPoint>());

    /// <summary>Far ones count as far from the centre, too.</summary>
    public static Entity GetEnemyClosestToCenter(List<Entity> enemies)
    {
        var centre = new Vector3(Host.Current.ScreenSize / 2, 0);
        return enemies.Count == 0 ? default : enemies.MinBy(enemy => Vector3.Distance(centre, WorldToScreenPoint(enemy.Get<ecs.TRS>().pos)));
    }

    /// <summary>Whether the two share a colour.</summary>
    public static bool IsMatchColorMarks(Entity first, Entity second)
    {
        var other = second.Get<ecs.ColorMarksTag>();
        return first.Get<ecs.ColorMarksTag>().Colors?.Exists(colour => other.Contains(colour)) == true;
    }

    /// <param name="screenPoint">From 0 to 1 across the picture, and so is the radius.</param>
    public static List<Entity> FindAliveEntsInViewRadius(Vector2 screenPoint, float radius)
    {
        var found = new List<Entity>();
        foreach (var entity in new FilterQuery().With<ecs.Health>().In(Level))
        {
            if (entity.Get<ecs.Health>().Current <= 0)
                continue;
            var point = WorldToViewportPoint(entity.Get<ecs.TRS>().pos + (entity.Has<ecs.Unit>() ? Vector3.UnitY / 2 : default));
            if (radius > 0 && point.Z >= 0 && Vector2.Distance(new(point.X, point.Y), screenPoint) <= radius)
                found.Add(entity);
        }
        return found;
    }

    public static Vector3 WorldToViewportPoint(Vector3 world) => CameraManager.Main.WorldToViewport(world);

    public static Vector3 WorldToScreenPoint(Vector3 world) => CameraManager.Main.WorldToScreen(world);

    public static Vector3 WorldToCanvasPoint(Vector3 world) => UI.Canvas.WorldToCanvasPosition(world);

    /// <summary>What it has sent out already lives on.</summary>
    public static void StopEffect(Transform transform) => transform.GetComponentInChildren<ParticleSystem>(inactive: true)?.Stop();

    /// <summary>Tears an object from where it hangs; it can be hit again a moment later, when it is clear of its owner.</summary>
    public static void DropItem(Transform item, Vector3? force = null, Vector3 torque = default)
    {
        item.SetParent(null);
        Physical.Push(item.Object, force ?? Vector3.UnitY, torque);
        Tweens.Later(0.3f, () =>
        {
            if (item.IsAlive())
                foreach (var collider in item.GetComponentsInChildren<Collider>())
                    collider.Enabled = true;
        });
    }

    /// <summary>An unknown layer changes nothing.</summary>
    public static void SetLayer(Transform obj, string layer)
    {
        int index = Layers.IndexOf(layer);
        if (index < 0)
            Korvel.Logs.Log.Error($"There is no layer \"{layer}\"");
        else
            obj.Object.SetLayer(index);
    }

    /// <summary>What it has left behind still fades.</summary>
    public static void EnableTrailRenderer(Transform target, bool enable)
    {
        if (target.GetComponent<Trail>() is { } trail)
            trail.IsEmitting = enable;
    }

    public static void EnableMeshRenderer(Transform target, bool enable) => Switch<Renderer>(target, enable);

    public static void EnableCollider(Transform target, bool enable) => Switch<Collider>(target, enable);

    /// <summary>None where the object is no entity.</summary>
    public static Entity GetEntityFromProvider(Transform tfm) => tfm.GetComponent<EntityConversion.EntityProvider>()?.Entity ?? default;

    static List<Entity> All(FilterQuery query)
    {
        var found = new List<Entity>();
        foreach (var entity in query.In(Level))
            found.Add(entity);
        return found;
    }

    static void Switch<T>(Transform target, bool enable) where T : Component
    {
        if (target.GetComponent<T>() is { } part)
            part.Enabled = enable;
    }
}
