namespace Korvel.Vosk.Core;

public static class SceneObjectExtensions
{
    public static void Show(this SceneObject subject) => subject.SetActive(true);

    public static void Hide(this SceneObject subject) => subject.SetActive(false);

    /// <summary>Puts an object below another one. Without the world pose, the local placement stays as it was.</summary>
    public static void SetParent(this SceneObject subject, Transform? parent, bool worldPosStays = false) =>
        subject.Transform.SetParent(parent, worldPosStays);

    public static T GetOrCreate<T>(this SceneObject subject) where T : Component, new() =>
        subject.GetComponent<T>() ?? subject.AddComponent<T>();

    /// <summary>The layers are bits of a mask.</summary>
    public static bool CompareLayers(this SceneObject subject, int mask) => (mask >> subject.Layer & 1) != 0;
}
