namespace Korvel.Vosk;

[ScriptType]
public struct DamageData
{
    public float Amount;
    public bool IsCritical;
    public Collider? Collider;
    public Vector3 Point, Force;

    /// <summary>True if a unit that dies by this hit soon goes limp, instead of playing a complete death.</summary>
    public bool NoAnim;
}
