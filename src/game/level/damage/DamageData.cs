namespace Korvel.Vosk;

[ScriptType]
public struct DamageData
{
    public float Amount;
    public bool IsCritical;
    public Collider? Collider;
    public Vector3 Point, Force;

    /// <summary>True if a unit that this hit kills goes limp after a moment, instead of finishing a death animation.</summary>
    public bool NoAnim;
}
