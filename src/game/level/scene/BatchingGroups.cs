// Merges many small objects, so that they are drawn faster. The objects must not move afterwards.
namespace Korvel;

/// <summary>Merges its child objects just before its first frame.</summary>
public sealed class RuntimeBatchingGroup : Component
{
    protected override void OnFirstRun() => Batching.Merge(Object);
}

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
            merged.Transform.RestoreLocalSettingsToDefault();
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
