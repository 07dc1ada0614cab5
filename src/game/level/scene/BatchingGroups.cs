// Many small things that stand still cost more to draw one by one than together. A group merges all that is drawn below its
// object into one shape for each material. Colliders and whatever else the things carry stay theirs.
namespace Korvel;

/// <summary>Merges when it starts, so what other components have done to the things by then counts.</summary>
public sealed class RuntimeBatchingGroup : Component
{
    protected override void OnFirstRun() => Batching.Merge(Object);
}

/// <summary>A group that merges its shapes as soon as it is there.</summary>
public sealed class RuntimeStaticBatchingGroup : Component
{
    protected override void OnCreated() => Batching.Merge(Object);
}

static class Batching
{
    public static void Merge(SceneObject root)
    {
        var below = root.GetComponentsInChildren<Renderer>().FindAll(renderer => renderer.Enabled && renderer.Shape.Length > 0 && renderer.Object != root);
        foreach (var same in below.GroupBy(static renderer => renderer.FirstMaterial))
        {
            var merged = new SceneObject($"Merged {root.Name}") { Layer = root.Layer };
            merged.SetParent(root.Transform);
            (merged.Transform.LocalPosition, merged.Transform.LocalRotation, merged.Transform.LocalScale) = (default, Quaternion.Identity, Vector3.One);
            merged.SetActive(false);
            var renderer = merged.AddComponent<Renderer>();
            renderer.Parts = MergeMeshes(root, [.. same]);
            if (same.Key is { } material)
                renderer.Materials = [material];
            merged.SetActive(true);
        }
    }

    static List<RendererPart> MergeMeshes(SceneObject root, List<Renderer> renderers)
    {
        try
        {
            var parts = renderers.ConvertAll(renderer => RendererPart.Of(renderer, root.Transform));
            renderers.ForEach(static renderer => renderer.Enabled = false);
            return parts;
        }
        catch (Exception failure)
        {
            Log.Error($"Batching error occured in: {root.GetFullPath()}");
            Log.Error(failure);
            throw;
        }
    }
}
