// Each unit is in one named state, such as "cover". A state is a script that runs until the unit changes to another state.
using quill;

namespace ecs;

/// <summary>A state of a unit, such as "cover". Either ConfQuill or FuncPtr holds the script that runs in this state.</summary>
public readonly record struct StateInfo(string Name, ConfQuill? ConfQuill, VM.FuncPtr? FuncPtr = null);

public struct State : IRemovable
{
    List<StateInfo>? _available, _start;

    public string? name, prevName;
    public Entity owner, current_script_entity;

    readonly List<StateInfo> Available => _available ?? [];

    public void SetStartStates(List<ConfState> states)
    {
        _start = states.ConvertAll(state => new StateInfo(state.name, state.script));
        _available = [.. _start];
    }

    public void ResetStatesToStart()
    {
        foreach (var state in Available)
            state.FuncPtr?.Release();
        _available = [.. _start ?? []];
    }

    public readonly StateInfo FindScript(string name) => Available.Find(state => state.Name == name);

    public readonly bool IsStateExist(string name) => Available.Exists(state => state.Name == name);

    public void Set(VM.Frame frame, string name)
    {
        if (IsStateExist(name))
            SetScript(frame, name, FindScript(name));
    }

    public void SetScript(VM.Frame frame, string name, ConfQuill script) => SetScript(frame, name, new StateInfo(name, script));

    /// <summary>Changes the unit's state, and stops the script of the old state.</summary>
    public void SetScript(VM.Frame frame, string name, StateInfo state)
    {
        prevName = this.name;
        this.name = name;
        if (current_script_entity.Has<RunScript>())
            current_script_entity.Get<RunScript>().force_stop = true;
        var argument = owner.ToVal(frame.vm);
        state.FuncPtr?.Retain();
        var fiber = state.FuncPtr is { } function ? Script.Request(frame, function, argument) : Script.Request(state.ConfQuill!, argument);
        current_script_entity = owner.World!.NewEntity();
        current_script_entity.Get<RunScript>().script = fiber;
    }

    public void AddOrReplaceStateConfQuill(string name, ConfQuill script) => AddOrReplace(new(name, script));

    /// <summary>Adds a state, or replaces the one with this name. The caller must not release the function.</summary>
    public void AddOrReplaceStateFuncPtr(string name, VM.FuncPtr script) => AddOrReplace(new(name, null, script));

    public readonly void ReleaseAllFuncPtr()
    {
        for (int i = 0; i < Available.Count; i++)
        {
            Available[i].FuncPtr?.Release();
            Available[i] = Available[i] with { FuncPtr = null };
        }
    }

    public void OnRemoved()
    {
        ReleaseAllFuncPtr();
        this = default;
    }

    void AddOrReplace(StateInfo state)
    {
        _available ??= [];
        int known = _available.FindIndex(other => other.Name == state.Name);
        if (known >= 0)
        {
            _available[known].FuncPtr?.Release();
            _available.RemoveAt(known);
        }
        _available.Add(state);
    }
}

public sealed class ClearStateFuncPtrSystem : EntitySystem
{
    public override void Destroy()
    {
        foreach (var entity in new FilterQuery().With<State>().In(World))
            entity.Get<State>().ReleaseAllFuncPtr();
    }
}
