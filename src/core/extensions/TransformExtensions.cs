namespace Korvel.Vosk.Core;

public static partial class TransformExtensions
{
    /// <summary>Destroys all children at once, so that their number is right in the same frame.</summary>
    public static void DestroyChilds(this Transform target)
    {
        while (target.ChildCount > 0)
            EngineObject.DestroyNow(target.GetChild(0).Object);
    }
}
