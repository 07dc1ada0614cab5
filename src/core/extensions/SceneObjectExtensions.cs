namespace Korvel.Vosk.Core;

public static partial class SceneObjectExtensions
{
    /// <summary>Puts an object below another one. By default it keeps its local position, and so moves in the world.</summary>
    public static void SetParent(this SceneObject subject, Transform? parent, bool worldPosStays = false) =>
        subject.Transform.SetParent(parent, worldPosStays);

    public static T GetOrCreate<T>(this SceneObject subject) where T : Component, new() =>
        subject.GetComponent<T>() ?? subject.AddComponent<T>();
}
