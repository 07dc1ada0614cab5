namespace Korvel.Vosk;

[ScriptType]
public struct DamageData
{
    public float Amount;
    public bool IsCritical;
    public Collider? Collider;
    public Vector3 Point, Force;

    /// <summary>True to let a unit that is killed by this hit fall limp, instead of playing a death animation to its end.</summary>
    public bool NoAnim;
}
