using Korvel.Engine;

namespace Korvel.Vosk.Tests;

public class SceneLightTests
{
    const string Settings = "class: BiomeLightingSettings\nLight: ";

    [Fact]
    public void Only_the_biome_that_was_switched_on_last_lights_the_scene()
    {
        ComponentTypes.Add(typeof(BiomeLightingSwitcher).Assembly);
        var content = new MemoryContent();
        (content["assets/Day.yaml"], content["assets/Dusk.yaml"]) = (Settings + "desert", Settings + "dusk\nFogEnd: 90");
        content["assets/Fog.yaml"] = "class: BiomeLightingSettings";        // without a light
        foreach (string name in new[] { "Day", "Dusk", "Fog" })
            content[$"templates/{name}.yaml"] = $"components:\n- BiomeLightingSwitcher: {{_settings: \"@{name}\"}}";
        content["templates/Bare.yaml"] = "components: [BiomeLightingSwitcher]";
        using var host = new Host(new() { Content = content });
        var places = host.Store<PlaceList>();
        SceneObject fog = Make("Fog"), day = Make("Day"), dusk = Make("Dusk"), bare = Make("Bare");
        host.Step(0.02f);
        Assert.Equal(("dusk", 50, 90), (places.Biome!.Light, places.Biome.FogStart, places.Biome.FogEnd));
        Assert.Equal((false, true, true), (day.ActiveSelf, dusk.ActiveSelf, bare.ActiveSelf));
        Assert.Equal(["desert", "dusk"], places.BakedLights.Order());

        day.SetActive(true);
        Assert.Equal(("desert", false), (places.Biome.Light, dusk.ActiveSelf));
        EngineObject.DestroyNow(day);
        Assert.Null(BiomeLightingSwitcher.Current);
        EngineObject.DestroyNow(dusk);
        EngineObject.DestroyNow(bare);
        EngineObject.DestroyNow(fog);
        Assert.Null(places.Biome);
        Assert.Empty(host.Errors);

        SceneObject Make(string name) => EngineObject.Instantiate(Resources.Load<SceneObject>(name)!);
    }

    [Fact]
    public void Effects_that_follow_the_camera_do_not_turn_with_it()
    {
        ComponentTypes.Add(typeof(FollowCamera).Assembly);
        var content = new MemoryContent();
        content["templates/Snow.yaml"] = "components:\n- FollowCamera: {_localOffset: [0, 0, 4], _globalOffset: [0, 2, 0]}";
        using var host = new Host(new() { Content = content });
        var camera = new SceneObject("Camera") { Transform = { Position = new(1, 0, 0), LocalEuler = new(0, 90, 0) } };
        camera.SetActive(false);
        camera.AddComponent<Camera>().IsMain = true;
        camera.SetActive(true);
        var snow = EngineObject.Instantiate(Resources.Load<SceneObject>("Snow")!).Transform;
        host.Step(0.02f);
        Assert.True(Vector3.Distance(new(5, 2, 0), snow.Position) < 0.001f);
        Assert.Equal(Quaternion.Identity, snow.Rotation);
    }
}
