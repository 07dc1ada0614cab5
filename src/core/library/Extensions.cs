namespace Korvel.Vosk.Core;

public static partial class Extensions
{
    public static SceneObject? FindChild(this SceneObject o, string name) => o.Transform.Find(name)?.Object;

    public static SceneObject? FindChildRecursive(this SceneObject o, string name) => FindRecursive(o.Transform, name)?.Object;

    public static SceneObject GetParent(this SceneObject o) => o.Transform.Parent!.Object;

    /// <summary>Whether this object is <paramref name="other"/> itself, or is somewhere below it in the scene.</summary>
    public static bool BelongsTo(this SceneObject o, SceneObject other)
    {
        for (var at = o.Transform; at is not null; at = at.Parent)
            if (at.Object == other)
                return true;
        return false;
    }

    public static void SetActiveAllChildren(this SceneObject o, bool flag)
    {
        for (int i = 0; i < o.Transform.ChildCount; i++)
            o.Transform.GetChild(i).Object.SetActive(flag);
    }

    public static void ChildSetActive(this SceneObject obj, bool activate) => obj.SetActiveAllChildren(activate);

    /// <summary>Activates the children with this name and deactivates all others.</summary>
    public static void SelectChild(this SceneObject obj, string name)
    {
        for (int i = 0; i < obj.Transform.ChildCount; i++)
            obj.Transform.GetChild(i).Object.SetActive(obj.Transform.GetChild(i).Name == name);
    }

    /// <summary>Sets the layer of an object and everything below it. Skips objects on the excepted layer, with everything below them.</summary>
    public static void SetLayerRecursive(this SceneObject obj, int layer, int except_layer = -1)
    {
        if (obj.Layer == except_layer)
            return;
        obj.Layer = layer;
        foreach (var child in obj.Transform)
            child.Object.SetLayerRecursive(layer, except_layer);
    }


    public static SceneObject CloneTpl(this SceneObject tpl) => EngineObject.Instantiate(tpl, tpl.Transform.Parent);

    public static void SetAlpha(this Image image, float alpha) => image.Color = image.Color.WithAlpha(alpha);

    public static Sprite? GetSprite(this SceneObject? o) => o.IsAlive() ? o.Transform.GetFirstComponent<Image>()?.Sprite : null;

    public static T AddComponentOnce<T>(this SceneObject o) where T : Component, new() => o.GetOrCreate<T>();

    public static T AddComponentOnce<T>(this Component self) where T : Component, new() => self.Object.GetOrCreate<T>();

    /// <summary>Fills a list with all components of this type on the object and below it, including those of inactive objects.</summary>
    public static void GetComponentsRecursive<T>(this Component self, List<T> res) where T : class
    {
        res.Clear();
        res.AddRange(self.GetComponentsInChildren<T>(inactive: true));
    }

    public static T? GetFirstComponent<T>(this Component self) where T : class => self.GetComponentInChildren<T>(inactive: true);

    /// <summary>Adds a number to the sorting order of all renderers on the object and below it. If a layer is given, also moves them to that layer.</summary>
    public static void AddRendererSortingOrderRecursive(this Transform tfm, int add_order, string? layer = null) =>
        Sort(tfm, order => order + add_order, layer);

    public static void SetRendererSortingOrderRecursive(this Transform tfm, int order, string? layer = null) => Sort(tfm, _ => order, layer);

    public static void UpdateRendererSortingOrderRecursive(this Transform tfm, int base_order, string? layer = null) =>
        tfm.AddRendererSortingOrderRecursive(base_order, layer);

    static void Sort(Transform root, Func<int, int> change, string? layer)
    {
        foreach (var renderer in root.GetComponentsInChildren<Renderer>(inactive: true))
        {
            renderer.SortingOrder = change(renderer.SortingOrder);
            renderer.SortingLayer = layer ?? renderer.SortingLayer;
        }
    }
}
