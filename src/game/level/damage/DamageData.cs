namespace Korvel.Vosk;

[ScriptType]
public struct DamageData
{
    public float Amount;
    public bool IsCritical;
    public Collider? Collider;
    public Vector3 Point, Force;

    /// <summary>True to let a killed unit fall limp, false to play a death animation.</summary>
    public bool NoAnim;
}
