namespace Korvel.Vosk.Core;

public static partial class SceneObjectExtensions
{
    /// <param name="worldPosStays">True to keep the position in the world, false to keep the position relative to the parent.</param>
    public static void SetParent(this SceneObject subject, Transform? parent, bool worldPosStays = false) =>
        subject.Transform.SetParent(parent, worldPosStays);

    public static T GetOrCreate<T>(this SceneObject subject) where T : Component, new() =>
        subject.GetComponent<T>() ?? subject.AddComponent<T>();
}
