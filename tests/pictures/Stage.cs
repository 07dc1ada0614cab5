using System.Globalization;

namespace Korvel.Pictures;

static class Stage
{
    /// <summary>A scene, a place of content/places, or the template of a window on a canvas of its own.</summary>
    /// <param name="options">For places: light=, from=x,y,z and look=down,right say how and from where it is seen.</param>
    public static void Load(string name, IReadOnlyDictionary<string, string> options)
    {
        if (Scenes.Exists(name))
            Scenes.Load(name);
        else if (Resources.Content.Has($"places/{name}.txt"))
            Build(name, options);
        else
            Show(Resources.Load<SceneObject>(name) ?? throw new ContentException($"There is no scene, no place and no template \"{name}\""));
    }

    static void Build(string name, IReadOnlyDictionary<string, string> options)
    {
        var place = new SceneObject(name);
        place.SetActive(false);
        (place.AddComponent<Place>().File, place.GetComponent<Place>()!.IsSolid) = (name, false);
        place.GetComponent<Place>()!.Light = options.GetValueOrDefault("light", "docks");
        place.SetActive(true);

        float[] from = Numbers("from", "0.42,1.86,-3.25"), look = Numbers("look", "2.4,0");
        var camera = new SceneObject("Camera");
        camera.SetActive(false);
        camera.AddComponent<Camera>().IsMain = true;
        camera.Transform.Position = new(from[0], from[1], from[2]);
        camera.Transform.LocalEuler = new(look[0], look[1], 0);
        camera.SetActive(true);

        float[] Numbers(string option, string otherwise) =>
            [.. options.GetValueOrDefault(option, otherwise).Split(',').Select(number => float.Parse(number, CultureInfo.InvariantCulture))];
    }

    static void Show(SceneObject window)
    {
        var canvas = EngineObject.Instantiate(Resources.Load<SceneObject>("Pictures/Canvas")!);
        EngineObject.Instantiate(window, canvas.Transform).SetActive(true);
    }
}
