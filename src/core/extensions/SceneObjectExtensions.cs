namespace Korvel.Vosk.Core;

public static partial class SceneObjectExtensions
{
    /// <summary>Puts an object below another one in the scene.</summary>
    /// <param name="worldPosStays">False to keep the position relative to the parent, so that the object moves in the world.</param>
    public static void SetParent(this SceneObject subject, Transform? parent, bool worldPosStays = false) =>
        subject.Transform.SetParent(parent, worldPosStays);

    public static T GetOrCreate<T>(this SceneObject subject) where T : Component, new() =>
        subject.GetComponent<T>() ?? subject.AddComponent<T>();
}
