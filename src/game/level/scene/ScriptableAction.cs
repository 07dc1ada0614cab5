namespace Korvel.Vosk
{
    /// <summary>Something that a script of the level carries out on a unit.</summary>
    [ScriptType, AuthoredRecord]
    public sealed class ScriptableAction
    {
        [Authored] public EnumScriptableAction Type;
        [Authored] public Transform? Target;
        [Authored] public float Number;
    }
}

namespace ecs
{
    public struct ScriptableActions
    {
        public List<ScriptableAction>? Actions;
    }
}
