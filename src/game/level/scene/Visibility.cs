// Who is in the picture of a camera.
namespace ecs;

public struct RendererComponent
{
    public Renderer? Renderer;
}

/// <summary>Seen by any camera that draws the world, or well inside the picture of one of these.</summary>
public struct CheckVisibleState
{
    const float Border = 0.1f;

    public bool Any;
    public List<Camera>? CamerasForChecking;

    public readonly bool IsVisible(Renderer renderer)
    {
        var center = renderer.Bounds.Center;
        if (Any)
        {
            foreach (var camera in Host.Current.Store<CameraDirector>().Cameras)
                if ((camera.IsMain || camera.Target != null) && IsInside(camera.WorldToViewport(center), 0))
                    return true;
            return false;
        }
        foreach (var camera in CamerasForChecking ?? [])
            if (IsInside(camera.WorldToViewport(center), Border))
                return true;
        return false;
    }

    static bool IsInside(Vector3 point, float border) =>
        point.Z > 0 && point.X > border && point.X < 1 - border && point.Y > border && point.Y < 1 - border;
}

/// <summary>Marks who can be seen.</summary>
public sealed class CheckRendererVisibleStateOnCamerasSystem : EntitySystem
{
    Filter _seen = null!;

    public override void Init() => _seen = new FilterQuery().With<RendererComponent>().With<CheckVisibleState>().In(World);

    public override void Run()
    {
        foreach (var entity in _seen)
            if (entity.Get<RendererComponent>().Renderer is { } renderer && renderer.IsAlive() && entity.Get<CheckVisibleState>().IsVisible(renderer))
                entity.Add<IsCameraVisibleTag>();
            else
                entity.Remove<IsCameraVisibleTag>();
    }
}
