using quill;

namespace Korvel.Vosk.Bindings;

public delegate Coroutine? NativeCode(NativeInfo info, VM.Frame frame, ValStack stack, FuncArgsInfo args, ref BHS status);

/// <summary>The name and the result type of a function or field from natives.txt.</summary>
public sealed class NativeInfo(string name, Proxy<IType> result)
{
    Proxy<IType> _result = result;
    IType? _type;
    IType?[] _items = [];

    public string Name { get; } = name;

    public IType? Result => _type ??= _result.Get();

    /// <summary>Returns the type of one result, for a function that returns several.</summary>
    public IType? Item(int index)
    {
        if (_items.Length == 0)
            _items = [.. ((TupleType)Result!).items.Select(item => item.Get())];
        return _items[index];
    }

    /// <summary>Pushes an empty value onto the stack. The caller has to set it.</summary>
    public Val New(VM.Frame frame, ValStack stack) => stack.Push(Val.New(frame.vm));
}

/// <summary>All native functions by the names that scripts use. Generated code fills the table.</summary>
public sealed partial class NativeTable
{
    public readonly record struct Function(int Arguments, int Optional, NativeCode Code);

    readonly Dictionary<string, Function> _functions = [];
    readonly Dictionary<string, Action<NativeInfo, Val, Val>> _getters = [], _setters = [];

    public NativeTable() => Fill();

    /// <summary>Called with the name of a native function whenever a script calls it. Must be set before the game starts.</summary>
    public static Action<string>? Called { get; set; }

    partial void Fill();

    /// <summary>Returns the C# code that runs when a script calls the native function with this name.</summary>
    public NativeCallback Bind(string name, int arguments, int optional, NativeInfo info)
    {
        if (!_functions.TryGetValue(name, out var function))
            throw new InvalidOperationException($"{name} has no method: add one with this name in src/game/scripting/natives");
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
            throw new InvalidOperationException($"{name} does not exist: the C# class has no such public member");
        FieldSetter? set = null;
        if (!isReadOnly)
        {
            if (!_setters.TryGetValue(name, out var setter))
                throw new InvalidOperationException($"{name} cannot be set: add \"readonly\" to its line");
            set = (_, ctx, value, _) => setter(info, ctx, value);
        }
        return ((_, ctx, result, _) => getter(info, ctx, result), set);
    }
}
