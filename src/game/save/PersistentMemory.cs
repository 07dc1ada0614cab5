// Values that the game and its scripts save under a name.
using quill;

namespace Korvel.Vosk;

/// <summary>A key of <see cref="PersistentMemory"/>. Only its number is saved; the name is for error messages.</summary>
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

    /// <summary>Raised after each change. The value is valid only during the call.</summary>
    public event Action<VarName, Val>? OnSet;

    public event Action<VarName>? OnUnset;

    /// <summary>Returns a value, or throws if the key is not set. The caller has to release the value.</summary>
    public Val Get(VarName key) => TryGet(key, out var value) ? value : throw new KeyNotFoundException($"Variable {key.s}(h:{key.n}) not set");

    /// <summary>Reads a value. The caller has to release the value, even if the key is not set.</summary>
    public bool TryGet(VarName key, out Val value)
    {
        value = Val.New(G.VM);
        if (!_vars.TryGetValue(key.n, out var saved))
            return false;
        if (saved.str.Length > 0)
            value.SetStr(saved.str);
        else
            (value._num, value._num2, value._num3, value._num4) = (saved.num, saved.num2, saved.num3, saved.num4);
        return true;
    }

    /// <summary>Returns a value, or <paramref name="otherwise"/> if the key is not set. The caller has to release the value.</summary>
    public Val GetOr(VarName key, Val otherwise)
    {
        if (TryGet(key, out var value))
            return value;
        value.Release();
        return otherwise;
    }

    public bool IsSet(VarName key) => _vars.ContainsKey(key.n);

    public bool GetOrBool(VarName key, bool otherwise) => _vars.TryGetValue(key.n, out var value) ? value.num == 1 : otherwise;

    public long GetOrInt(VarName key, long otherwise) => _vars.TryGetValue(key.n, out var value) ? Numbers.ToInt64(value.num) : otherwise;

    public string GetOrString(VarName key, string otherwise) => _vars.TryGetValue(key.n, out var value) ? value.str : otherwise;

    /// <summary>Saves the numbers or the text of a value, but not its type.</summary>
    public void Set(VarName key, Val value) =>
        Set(key, new DataVar { num = value._num, num2 = value._num2, num3 = value._num3, num4 = value._num4, str = value._obj as string ?? "" });

    public void Set(VarName key, float value) => Set(key, new DataVar { num = value, str = "" });

    public void SetBool(VarName key, bool value) => Set(key, new DataVar { num = value ? 1 : 0, str = "" });

    public void SetInt(VarName key, long value) => Set(key, new DataVar { num = value, str = "" });

    public void SetString(VarName key, string value) => Set(key, new DataVar { str = value });

    void Set(VarName key, DataVar value)
    {
        value.id = key.n;
        _vars[key.n] = value;
        if (OnSet == null)
            return;
        TryGet(key, out var stored);
        OnSet(key, stored);
        stored.Release();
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
