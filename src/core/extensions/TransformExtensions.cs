namespace Korvel.Vosk.Core;

public static partial class TransformExtensions
{
    /// <summary>Destroys all children at once instead of at the end of the frame, so that ChildCount is correct immediately.</summary>
    public static void DestroyChilds(this Transform target)
    {
        while (target.ChildCount > 0)
            EngineObject.DestroyNow(target.GetChild(0).Object);
    }
}
