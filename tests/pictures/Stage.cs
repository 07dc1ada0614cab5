using System.Globalization;

namespace Korvel.Pictures;

static class Stage
{
    /// <summary>Shows a scene, a place, or the template of a window. Returns null for places and templates.</summary>
    /// <param name="options">For places, light=NAME chooses an entry of content/daylight.txt.</param>
    public static SceneLoad? Load(string name, IReadOnlyDictionary<string, string> options)
    {
        if (Scenes.Exists(name))
            return Scenes.Load(Scenes.Folder + name + Scenes.Extension);
        if (Resources.Content.Has($"places/{name}.txt"))
            Build(name, options);
        else
            Show(Resources.Load<SceneObject>(name) ?? throw new ContentException($"There is no scene, place or template \"{name}\""));
        return null;
    }

    static void Build(string name, IReadOnlyDictionary<string, string> options)
    {
        var place = new SceneObject(name);
        place.SetActive(false);
        (place.AddComponent<Place>().File, place.GetComponent<Place>()!.IsSolid) = (name, false);
        place.GetComponent<Place>()!.Light = options.GetValueOrDefault("light", "docks");
        place.SetActive(true);
    }

    /// <param name="options">at=NAME/CHILD places the camera at an object. from=x,y,z look=10,5 places it at a point, turned 10 degrees down and 5 to the right.</param>
    public static void AddCamera(IReadOnlyDictionary<string, string> options)
    {
        var camera = new SceneObject("Camera");
        camera.SetActive(false);
        camera.AddComponent<Camera>().IsMain = true;
        if (options.TryGetValue("at", out string? path))
        {
            string[] names = path.Split('/', 2);
            var at = SceneObject.Find(names[0])?.Transform;
            at = (names.Length > 1 ? at?.Find(names[1]) : at) ?? throw new ArgumentException($"There is no object \"{path}\"");
            (camera.Transform.Position, camera.Transform.Rotation) = (at.Position, at.Rotation);
        }
        else
        {
            float[] from = Numbers("from", "0.42,1.86,-3.25"), look = Numbers("look", "2.4,0");
            camera.Transform.Position = new(from[0], from[1], from[2]);
            camera.Transform.LocalEuler = new(look[0], look[1], 0);
        }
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
