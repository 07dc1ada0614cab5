namespace Korvel.Vosk.Core;

public static partial class SceneObjectExtensions
{
    public static void Show(this SceneObject subject) => subject.SetActive(true);

    public static void Hide(this SceneObject subject) => subject.SetActive(false);

    /// <summary>Whether the object's layer is part of a mask, in which each bit stands for a layer.</summary>
    public static bool CompareLayers(this SceneObject subject, int mask) => (mask >> subject.Layer & 1) != 0;
}
