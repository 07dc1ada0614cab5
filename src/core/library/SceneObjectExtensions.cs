namespace Korvel.Vosk.Core;

public static partial class SceneObjectExtensions
{
    public static void Show(this SceneObject subject) => subject.SetActive(true);

    public static void Hide(this SceneObject subject) => subject.SetActive(false);

    /// <summary>The layers are bits of a mask.</summary>
    public static bool CompareLayers(this SceneObject subject, int mask) => (mask >> subject.Layer & 1) != 0;
}
