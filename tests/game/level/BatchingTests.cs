using Korvel.Engine;

namespace Korvel.Vosk.Tests;

public class BatchingTests
{
    [Fact]
    public void A_batching_group_draws_once_for_each_material_and_keeps_the_colliders()
    {
        ComponentTypes.Add(typeof(RuntimeBatchingGroup).Assembly);
        using var host = new Host(new() { Content = FolderContent.OfGame() });
        var shiny = new Material();
        var root = new SceneObject("Yard");
        Renderer[] things = [Thing("crate", null), Thing("crate", shiny), Thing("barrel", shiny)];
        root.AddComponent<RuntimeBatchingGroup>();
        host.Step(0.02f);
        var drawn = root.GetComponentsInChildren<Renderer>().FindAll(static renderer => renderer.Enabled);
        Assert.Equal([1, 2], drawn.Select(static renderer => renderer.Parts!.Count));
        Assert.Same(shiny, drawn[1].FirstMaterial);
        Assert.All(things, static thing => Assert.True(thing.GetComponent<Collider>()!.IsActiveAndEnabled));

        Thing("unknown-thing", null);
        root.AddComponent<RuntimeBatchingGroup>();
        host.Step(0.02f);
        Assert.Contains(host.Errors, static error => error.Contains("unknown-thing"));

        Renderer Thing(string shape, Material? material)
        {
            var thing = new SceneObject(shape);
            thing.Transform.SetParent(root.Transform);
            var renderer = thing.AddComponent<Renderer>();
            renderer.Shape = shape;
            renderer.Colors = new() { ["wood"] = "9a7545", ["color"] = "b8432c" };
            if (material != null)
                renderer.Materials = [material];
            thing.AddComponent<BoxCollider>();
            return renderer;
        }
    }
}
