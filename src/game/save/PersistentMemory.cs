// Small facts that outlive a run: a tutorial was shown, a quest is in its second stage. Scripts keep theirs here too.
namespace Korvel.Vosk;

/// <summary>A key. Only the number counts, and only it is saved; the name is for messages.</summary>
[ScriptType]
public readonly struct VarName(uint hash, string name)
{
    public VarName(string name) : this(0, name) { }

    public readonly uint n = hash == 0 && name.Length > 0 ? Hash.CRC20(name) : hash;
    public readonly string s = name;

    public bool IsEmpty => n == 0;

    public string Describe() => $"{s}({n})";
}

[ScriptType]
public sealed class PersistentMemory : IPersistent
{
    readonly Dictionary<uint, DataVar> _vars = [];

    public event Action<VarName>? OnSet, OnUnset;

    public bool IsSet(VarName key) => _vars.ContainsKey(key.n);

    public bool GetOrBool(VarName key, bool otherwise) => _vars.TryGetValue(key.n, out var value) ? value.num == 1 : otherwise;

    public long GetOrInt(VarName key, long otherwise) => _vars.TryGetValue(key.n, out var value) ? Numbers.ToInt64(value.num) : otherwise;

    public string GetOrString(VarName key, string otherwise) => _vars.TryGetValue(key.n, out var value) ? value.str : otherwise;

    public void SetBool(VarName key, bool value) => Set(key, new() { num = value ? 1 : 0, str = "" });

    public void SetInt(VarName key, long value) => Set(key, new() { num = value, str = "" });

    public void SetString(VarName key, string value) => Set(key, new() { str = value });

    void Set(VarName key, DataVar value)
    {
        value.id = key.n;
        _vars[key.n] = value;
        OnSet?.Invoke(key);
    }

    public void Unset(VarName key)
    {
        _vars.Remove(key.n);
        OnUnset?.Invoke(key);
    }

    public void Clear() => _vars.Clear();

    public void Load(DataGame data)
    {
        _vars.Clear();
        foreach (var saved in data.lmemory)
            Set(new(saved.id, ""), saved);
    }

    public void Save(DataGame data)
    {
        data.lmemory.Clear();
        data.lmemory.AddRange(_vars.Values);
    }
}
