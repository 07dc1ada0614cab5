namespace Korvel.Vosk
{
    /// <summary>An instruction to a unit, set in the level's scene and carried out by a script.</summary>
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
