using System.Text.RegularExpressions;

namespace Korvel.Vosk.Core;

public static partial class TransformExtensions
{
    public static SceneObject GetChildOrCreate(this Transform owner, string name, SceneObject template)
    {
        foreach (var child in owner)
            if (child.Name == name)
                return child.Object;
        var made = EngineObject.Instantiate(template, owner);
        made.Name = name;
        return made;
    }

    /// <summary>Searches the target and everything below it. Returns null for a target without children, even if it has this name itself.</summary>
    public static Transform? GetChildRecursive(this Transform target, string name)
    {
        if (target.ChildCount == 0)
            return null;
        var next = new Queue<Transform>([target]);
        while (next.TryDequeue(out var at))
        {
            if (at.Name == name)
                return at;
            foreach (var child in at)
                next.Enqueue(child);
        }
        return null;
    }

    public static void SetPositionX(this Transform target, float value) => target.Position = target.Position with { X = value };

    public static void SetPositionY(this Transform target, float value) => target.Position = target.Position with { Y = value };

    public static void SetPositionZ(this Transform target, float value) => target.Position = target.Position with { Z = value };

    public static void SetLocalPositionX(this Transform target, float value) => target.LocalPosition = target.LocalPosition with { X = value };

    public static void SetLocalPositionY(this Transform target, float value) => target.LocalPosition = target.LocalPosition with { Y = value };

    public static void SetLocalPositionZ(this Transform target, float value) => target.LocalPosition = target.LocalPosition with { Z = value };

    public static void SetScaleX(this Transform target, float value) => target.LocalScale = target.LocalScale with { X = value };

    public static void SetScaleY(this Transform target, float value) => target.LocalScale = target.LocalScale with { Y = value };

    public static void SetScaleZ(this Transform target, float value) => target.LocalScale = target.LocalScale with { Z = value };

    /// <summary>Removes spaces, "Clone" and everything in brackets from the name: "Big Crate (2)" becomes "BigCrate".</summary>
    public static void ClearName(this Transform target) => target.Name = Brackets().Replace(target.Name, "", 1)
        .Replace("(", "").Replace(")", "").Replace("Clone", "").Replace(" ", "");

    public static void SetChildLayers(this Transform t, int layer)
    {
        foreach (var child in t)
            child.Object.SetLayer(layer);
    }

    public static bool CompareLayers(this Transform t, int mask) => t.Object.CompareLayers(mask);

    [GeneratedRegex(@"\((.*)\)")]
    private static partial Regex Brackets();
}
