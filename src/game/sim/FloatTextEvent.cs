namespace ecs;

/// <summary>A short text that rises from a point of the level, for one frame.</summary>
public struct FloatTextEvent
{
    public Vector3 worldPos;

    /// <summary>How far above that point it starts.</summary>
    public float offset;
    public string text;
    public float fontSize;
    public Colour color;
    public bool worldSpace;

    /// <summary>Where it flies to; zero is nowhere.</summary>
    public Vector3 target;
    public bool isCritical;
    public float duration;
}
