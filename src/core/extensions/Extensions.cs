using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>Finds objects and components in a scene. A name may be a path, such as "Panel/Title".</summary>
public static partial class Extensions
{
    public delegate bool TransformPathBuilderCondition(Transform? at);

    public static SceneObject GetChild(this SceneObject o, string name) => o.Transform.GetChild(name).Object;

    public static Transform GetChild(this Transform o, string name)
    {
        var child = o.Find(name);
        Error.Verify(child != null, "Child not found {0}", name);
        return child;
    }

    /// <summary>Searches an object and everything below it. Returns null if nothing has this name.</summary>
    public static Transform? FindRecursive(this Transform current, string name)
    {
        if (current.Parent is { } parent ? ReferenceEquals(parent.Find(name), current) : current.Name == name)
            return current;
        foreach (var child in current)
            if (FindRecursive(child, name) is { } found)
                return found;
        return null;
    }

    public static string GetFullPath(this SceneObject o) => o.Transform.GetFullPath();

    public static string GetFullPath(this Transform t) => GetPathWhile(t, static at => at is not null);

    public static string GetPathWhile(this Transform? t, TransformPathBuilderCondition condition)
    {
        string path = "";
        for (; condition(t); t = t.Parent)
            path = path.Length == 0 ? t!.Name : t!.Name + "/" + path;
        return path;
    }

    /// <summary>Sends the trigger "Cancel" to an animator. Returns false during a transition between two animations.</summary>
    public static bool TryCancel(this Animator controller)
    {
        if (controller.IsInTransition)
            return false;
        controller.SetTrigger("Cancel");
        return true;
    }

    public static T AsComponent<T>(this SceneObject o) where T : class => o.VerifyComponent(o.GetComponent<T>());

    /// <summary>Returns the first component of this type on the object or below it, ignoring inactive objects. Throws an exception if there is none.</summary>
    public static T GetChild<T>(this SceneObject o) where T : class => o.VerifyComponent(o.GetComponentInChildren<T>());

    public static T GetChild<T>(this SceneObject o, string name) where T : class => o.GetChild(name).AsComponent<T>();

    public static T VerifyComponent<T>(this SceneObject o, T? res) where T : class
    {
        Error.Verify(res != null, "Object {0} must have component {1}\n", o.GetFullPath(), typeof(T).Name);
        return res;
    }

    public static void RestoreLocalSettingsToDefault(this Transform t)
    {
        t.LocalPosition = Vector3.Zero;
        t.LocalRotation = Quaternion.Identity;
        t.LocalScale = Vector3.One;
    }

    /// <summary>Whether this is the special value that means "no position".</summary>
    public static bool IsEmpty(this Vector3 vector) => vector == new Vector3(float.NegativeInfinity);

    public static bool IsEmpty(this Quaternion rotation) =>
        rotation == new Quaternion(float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity, float.NegativeInfinity);

    public static Quaternion ToLook(this Vector3 direction) => Maths.LookRotation(direction);

    public static Quaternion ToLook(this Vector3 direction, Vector3 up) => Maths.LookRotation(direction, up);
}
