using Korvel.Vosk.Bindings;

namespace Korvel.Vosk;

/// <summary>Something that a script of the level carries out on a unit.</summary>
[ScriptType]
public sealed class ScriptableAction
{
    public EnumScriptableAction Type;
    public Transform? Target;
    public float Number;
}

