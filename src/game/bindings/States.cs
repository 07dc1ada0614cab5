using quill;

namespace Korvel.Vosk.Bindings;

/// <summary>The named states of a unit; also of one that only a script has given any.</summary>
[Natives]
public static class States
{
    /// <summary>Nothing happens when there is no such state. The running one ends, so this belongs last in it.</summary>
    public static void State_Set(VM.Frame frame, Entity entity, string name) => Of(entity).Set(frame, name);

    public static void State_SetScript(VM.Frame frame, Entity entity, string name, ConfQuill script) =>
        Of(entity).SetScript(frame, name, script);

    public static void State_AddOrReplaceStateFuncPtr(Entity entity, string name, VM.FuncPtr script)
    {
        script.Retain();
        Of(entity).AddOrReplaceStateFuncPtr(name, script);
    }

    static ref ecs.State Of(Entity entity)
    {
        ref var state = ref entity.Get<ecs.State>();
        state.owner = entity;
        return ref state;
    }
}
