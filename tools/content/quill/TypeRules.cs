using quill;

namespace Korvel.Content.Quill;

/// <summary>The rules for types in scripts: which types fit each other.</summary>
static class TypeRules
{
    /// <summary>The type of an expression with a fault. It fits every other type, so that one typo causes only one message.</summary>
    public static readonly BuiltinType Wrong = new("?", 0);

    public static bool IsUnknown(IType type) => type == Types.Any || type == Wrong;

    public static bool IsNumber(IType type) => type == Types.Int || type == Types.Float || type is EnumSymbol || IsUnknown(type);

    /// <summary>Whether an assignment copies values of this type. True for vectors and colors.</summary>
    public static bool IsStruct(IType type) => type is ClassSymbolNative { name: "Vector2" or "Vector3" or "Quaternion" or "Color" };

    /// <summary>Whether a value can be used where another type is expected.</summary>
    public static bool Fits(IType given, IType wanted)
    {
        if (given == wanted || IsUnknown(given) || IsUnknown(wanted))
            return true;
        if (IsNumber(given) && IsNumber(wanted))
            return given is not EnumSymbol || wanted is not EnumSymbol;
        if (given == Types.Null)
            return wanted is ClassSymbol or FuncSignature;
        if (given is FuncSignature function && wanted is FuncSignature expected)
            return FitsAs(function, expected);
        return Types.Is(given, wanted);
    }

    /// <summary>Whether a function can be used where a function of another type is expected.</summary>
    static bool FitsAs(FuncSignature given, FuncSignature wanted)
    {
        if (CanWait(given) && !CanWait(wanted))
            return false;
        if (given.arg_types.Count != wanted.arg_types.Count || !SameResults(given.ret_type.Get()!, wanted.ret_type.Get()!))
            return false;
        return given.arg_types.Zip(wanted.arg_types).All(pair => Fits(pair.Second.Get()!, pair.First.Get()!));

        static bool CanWait(FuncSignature function) => (function.attribs & FuncSignatureAttrib.Coro) != 0;

        static bool SameResults(IType given, IType wanted) => given == Types.Void || wanted == Types.Void ? given == wanted : Fits(given, wanted);
    }

    public static bool CanBeEqual(IType a, IType b) => Fits(a, b) || Fits(b, a);

    public static List<IType> ResultsOf(IType type)
    {
        if (type == Types.Void)
            return [];
        return type is TupleType tuple ? [.. tuple.items.Select(item => item.Get()!)] : [type];
    }

    /// <summary>Returns the type of a field. Enumerations that scripts do not know are whole numbers.</summary>
    public static IType TypeOf(FieldSymbol field) =>
        field.GetIType() ?? (field.type.path.StartsWith("Enum", StringComparison.Ordinal) ? Types.Int : Types.Any);

    public static string NameOf(IType type) => type switch
    {
        FuncSignature function => $"{((function.attribs & FuncSignatureAttrib.Coro) != 0 ? "coro " : "")}func "
            + $"{(function.ret_type.Get() is { } result && result != Types.Void ? NameOf(result) : "")}({string.Join(", ", function.arg_types.Select(argument => NameOf(argument.Get()!)))})",
        TupleType tuple => string.Join(", ", tuple.items.Select(item => NameOf(item.Get()!))),
        _ => type == Types.Void ? "nothing" : type.GetName(),
    };
}
