using quill;

namespace Korvel.Vosk.Bindings;

public delegate Coroutine? NativeCode(NativeInfo info, VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status);

/// <summary>What the generated code needs to know of the line in natives.txt that it serves.</summary>
public sealed class NativeInfo(string name, Proxy<IType> result)
{
    Proxy<IType> _result = result;
    IType? _type;
    IType?[] _items = [];

    public string Name { get; } = name;

    /// <summary>The type that scripts expect of the result.</summary>
    public IType? Result => _type ??= _result.Get();

    /// <summary>Returns the type of one of several results.</summary>
    public IType? Item(int index)
    {
        if (_items.Length == 0)
            _items = [.. ((TupleType)Result!).items.Select(item => item.Get())];
        return _items[index];
    }

    /// <summary>A new value on top of the stack, to be filled.</summary>
    public Val New(VM.Frame frame, ValStack stack) => stack.Push(Val.New(frame.vm));
}

/// <summary>The game's functions by the names that scripts use; filled by generated code.</summary>
public sealed partial class NativeTable
{
    public readonly record struct Function(int Arguments, int Optional, NativeCode Code);

    readonly Dictionary<string, Function> _functions = [];
    readonly Dictionary<string, Action<NativeInfo, Val, Val>> _getters = [], _setters = [];

    public NativeTable() => Fill();

    /// <summary>For measurements, before the game starts: hears the name of each function that scripts call.</summary>
    public static Action<string>? Called { get; set; }

    partial void Fill();

    /// <summary>The function behind a line.</summary>
    public NativeCallback Bind(string name, int arguments, int optional, NativeInfo info)
    {
        if (!_functions.TryGetValue(name, out var function))
            throw new InvalidOperationException($"nothing serves {name}: it wants a method of that name in src/game/scripting/natives");
        if (function.Arguments != arguments || function.Optional != optional)
            throw new InvalidOperationException($"{name} takes {function.Arguments} arguments, {function.Optional} of them optional; "
                + $"natives.txt says {arguments} and {optional}");
        var code = function.Code;
        if (Called is { } called)
        {
            var real = code;
            code = (NativeInfo native, VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status) =>
            {
                called(name);
                return real(native, frame, stack, args, ref status);
            };
        }
        return (VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status) =>
        {
            try
            {
                return code(info, frame, stack, args, ref status);
            }
            catch (EntityGoneException gone)
            {
                throw new InvalidOperationException($"{name}: {gone.Message}", gone);
            }
        };
    }

    public (FieldGetter Get, FieldSetter? Set) BindField(string name, bool isReadOnly, NativeInfo info)
    {
        if (!_getters.TryGetValue(name, out var getter))
            throw new InvalidOperationException($"nothing serves {name}: the C# class has no such public member");
        FieldSetter? set = null;
        if (!isReadOnly)
        {
            if (!_setters.TryGetValue(name, out var setter))
                throw new InvalidOperationException($"{name} cannot be written: the line wants \"readonly\"");
            set = (_, ctx, value, _) => setter(info, ctx, value);
        }
        return ((_, ctx, result, _) => getter(info, ctx, result), set);
    }
}
