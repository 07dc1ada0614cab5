namespace Korvel.Vosk;

[ScriptType]
public struct DamageData
{
    public float Amount;
    public bool IsCritical;
    public Collider? Collider;
    public Vector3 Point, Force;

    /// <summary>True if a death by this hit makes the body go limp, instead of choosing a death for the part that was hit.</summary>
    public bool NoAnim;
}
