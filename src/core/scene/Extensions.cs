namespace Korvel.Vosk.Core;

/// <summary>Finding and changing things in a scene's tree. A name with "/" walks down one level for each part.</summary>
public static class Extensions
{
    public static SceneObject GetChild(this SceneObject subject, string name) => subject.Transform.GetChild(name).Object;

    public static Transform GetChild(this Transform subject, string name)
    {
        var child = subject.Find(name);
        Error.Verify(child != null, "Child not found {0}", name);
        return child;
    }

    public static SceneObject? FindChild(this SceneObject subject, string name) => subject.Transform.Find(name)?.Object;

    public static SceneObject? FindChildRecursive(this SceneObject subject, string name) => FindRecursive(subject.Transform, name)?.Object;

    /// <summary>Depth first, itself included. Of several siblings with one name only the first counts.</summary>
    public static Transform? FindRecursive(this Transform current, string name)
    {
        if (current.Parent is { } parent ? ReferenceEquals(parent.Find(name), current) : current.Name == name)
            return current;
        foreach (var child in current)
            if (FindRecursive(child, name) is { } found)
                return found;
        return null;
    }

    public static string GetFullPath(this SceneObject subject) => subject.Transform.GetFullPath();

    public static string GetFullPath(this Transform subject) =>
        subject.Parent is { } parent ? parent.GetFullPath() + "/" + subject.Name : subject.Name;

    public static T AsComponent<T>(this SceneObject subject) where T : class
    {
        var found = subject.GetComponent<T>();
        Error.Verify(found != null, "Object {0} must have component {1}\n", subject.GetFullPath(), typeof(T).Name);
        return found;
    }

    public static T GetChild<T>(this SceneObject subject, string name) where T : class => subject.GetChild(name).AsComponent<T>();

    public static void SetActiveAllChildren(this SceneObject subject, bool active)
    {
        for (int i = 0; i < subject.Transform.ChildCount; i++)
            subject.Transform.GetChild(i).Object.SetActive(active);
    }

    public static void DestroyChilds(this Transform subject)
    {
        while (subject.ChildCount > 0)
            EngineObject.DestroyNow(subject.GetChild(0).Object);
    }
}

public static class ArrayExtensions
{
    public static bool HasIndex<T>(this IReadOnlyList<T> list, int index) => index >= 0 && index < list.Count;

    public static T? GetOr<T>(this IReadOnlyList<T> list, int index, T? otherwise) => list.HasIndex(index) ? list[index] : otherwise;

    public static T RandomValue<T>(this IReadOnlyList<T> list) =>
        list.Count > 0 ? list[Dice.Int(0, list.Count)] : throw new ArgumentOutOfRangeException(nameof(list));

    public static int GetLoopedIndex<T>(this IReadOnlyList<T> list, int index) => (int)Maths.Repeat(index, list.Count);

    public static int GetNextLoopedIndex<T>(this IReadOnlyList<T> list, int current) => list.GetLoopedIndex(current + 1);

    public static bool AddUnique<T>(this IList<T> list, T item)
    {
        if (list.Contains(item))
            return false;
        list.Add(item);
        return true;
    }
}
