namespace Korvel.Pictures;

static class Stage
{
    /// <summary>A scene by its name, or the template of a window on a canvas of its own.</summary>
    public static void Load(string name)
    {
        if (Scenes.Exists(name))
        {
            Scenes.Load(name);
            return;
        }
        var window = Resources.Load<SceneObject>(name) ?? throw new ContentException($"There is no scene and no template \"{name}\"");
        var canvas = EngineObject.Instantiate(Resources.Load<SceneObject>("Pictures/Canvas")!);
        var shown = EngineObject.Instantiate(window, canvas.Transform);
        shown.SetActive(true);
    }
}
