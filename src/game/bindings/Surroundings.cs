// Objects of the scene and how they are seen.
namespace Korvel.Vosk.Bindings;

[Natives]
public static class Surroundings
{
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
