// Sorts images by distance, so that near images cover the others.
namespace ecs;

/// <summary>Sets the sorting order of an object that does not move.</summary>
public sealed class IsoDepth : Component
{
    [Authored] int offset_order;

    public int curr_order { get; private set; }

    public void OnEnableDevice() => EnsureOffsetOrderApplied();

    public void UpdateOrder(int offset)
    {
        offset_order = offset;
        EnsureOffsetOrderApplied();
    }

    public void AssignOrderToRenderers(int order)
    {
        curr_order = order;
        IsoDepthDynamic.Apply(this, order);
    }

    protected override void OnEnabled() => EnsureOffsetOrderApplied();

    void EnsureOffsetOrderApplied()
    {
        int order = IsoDepthDynamic.CalcOrder(Transform.Position) + offset_order;
        if (order != curr_order)
            AssignOrderToRenderers(order);
    }
}

/// <summary>Updates the sorting order of a moving object in each frame.</summary>
public sealed class IsoDepthDynamic : Component
{
    const int Nearest = 16000;

    [Authored] int offset_order;

    int curr_order;

    public static int CalcOrder(Vector3 pos) => Nearest - (int)MathF.Round(pos.X + pos.Z);

    public static void Apply(Component subject, int order)
    {
        foreach (var renderer in subject.GetComponentsInChildren<Renderer>(inactive: true))
            renderer.SortingOrder = order;
    }

    protected override void OnUpdate()
    {
        int order = CalcOrder(Transform.Position) + offset_order;
        if (order == curr_order)
            return;
        curr_order = order;
        Apply(this, order);
    }
}

/// <summary>A mark for designers, which has no effect.</summary>
public sealed class RendererLayer : Component;

/// <summary>Limits the object's SpriteMask to images that are about as far from the camera as the object.</summary>
public sealed class IsoMask : Component
{
    [Authored] int front, back;

    protected override void OnFirstRun()
    {
        int depth = GetComponentInParent<IsoDepth>()!.curr_order;
        var mask = Object.AsComponent<SpriteMask>();
        (mask.FrontSortingOrder, mask.BackSortingOrder) = (depth + front, depth + back);
    }
}
