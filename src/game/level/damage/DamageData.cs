namespace Korvel.Vosk;

/// <summary>One hit.</summary>
[ScriptType]
public struct DamageData
{
    public float Amount;
    public bool IsCritical;
    public Collider? Collider;
    public Vector3 Point, Force;

    /// <summary>The body does not react to it.</summary>
    public bool NoAnim;
}
