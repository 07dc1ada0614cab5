// Finds out which entities the cameras see.
namespace ecs;

public struct RendererComponent
{
    public Renderer? Renderer;
}

public struct CheckVisibleState
{
    const float Border = 0.1f;

    /// <summary>The middle of a person, who has no shape, relative to his feet.</summary>
    static readonly Vector3 Waist = new(0, 0.92f, 0);

    /// <summary>True to check all cameras, false to check only CamerasForChecking.</summary>
    public bool Any;
    public List<Camera>? CamerasForChecking;

    public readonly bool IsVisible(Renderer renderer)
    {
        var center = renderer.Transform.ToWorldPoint(renderer.ShapeBox?.Center ?? Waist);
        if (Any)
        {
            foreach (var camera in Host.Current.Store<CameraDirector>().Cameras)
            {
                bool drawsWorld = camera.IsMain || camera.Target != null;
                if (drawsWorld && IsInside(camera.WorldToViewport(center), 0))
                    return true;
            }
            return false;
        }
        foreach (var camera in CamerasForChecking ?? [])
            if (IsInside(camera.WorldToViewport(center), Border))
                return true;
        return false;
    }

    static bool IsInside(Vector3 point, float border)
    {
        return point.Z > 0 && IsBetween(point.X) && IsBetween(point.Y);

        bool IsBetween(float position) => position > border && position < 1 - border;
    }
}

/// <summary>Gives IsCameraVisibleTag to the entities that a camera sees, and takes it from all others.</summary>
public sealed class CheckRendererVisibleStateOnCamerasSystem : EntitySystem
{
    Filter _seen = null!;

    public override void Init() => _seen = new FilterQuery().With<RendererComponent>().With<CheckVisibleState>().In(World);

    public override void Run()
    {
        foreach (var entity in _seen)
        {
            var renderer = entity.Get<RendererComponent>().Renderer;
            if (renderer.IsAlive() && entity.Get<CheckVisibleState>().IsVisible(renderer))
                entity.Add<IsCameraVisibleTag>();
            else
                entity.Remove<IsCameraVisibleTag>();
        }
    }
}
