namespace Korvel.Vosk.Core;

public static partial class SceneObjectExtensions
{
    /// <summary>Puts an object below another one. Without the world pose, the local placement stays as it was.</summary>
    public static void SetParent(this SceneObject subject, Transform? parent, bool worldPosStays = false) =>
        subject.Transform.SetParent(parent, worldPosStays);

    public static T GetOrCreate<T>(this SceneObject subject) where T : Component, new() =>
        subject.GetComponent<T>() ?? subject.AddComponent<T>();
}
