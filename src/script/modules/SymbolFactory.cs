using quill.marshall;

namespace quill;

/// <summary>Creates empty symbols by class id. The caller then reads their fields.</summary>
public sealed class SymbolFactory(INamedResolver resolver) : IFactory
{
    /// <summary>Finds the types to which the symbols refer.</summary>
    public INamedResolver resolver { get; } = resolver;

    public IMarshallableGeneric? CreateById(uint id) => id switch
    {
        1 => Types.Int,
        2 => Types.Bool,
        3 => Types.String,
        4 => Types.Float,
        5 => Types.Void,
        6 => Types.Any,
        VariableSymbol.CLASS_ID => new VariableSymbol(),
        FieldSymbolScript.CLASS_ID => new FieldSymbolScript(),
        GenericArrayTypeSymbol.CLASS_ID => new GenericArrayTypeSymbol(),
        ClassSymbolScript.CLASS_ID => new ClassSymbolScript(),
        EnumSymbolScript.CLASS_ID => new EnumSymbolScript(),
        FuncSymbolScript.CLASS_ID => new FuncSymbolScript(),
        FuncSignature.CLASS_ID => new FuncSignature(),
        EnumItemSymbol.CLASS_ID => new EnumItemSymbol(),
        TupleType.CLASS_ID => new TupleType(),
        RefType.CLASS_ID => new RefType(),
        InterfaceSymbolScript.CLASS_ID => new InterfaceSymbolScript(),
        FuncArgSymbol.CLASS_ID => new FuncArgSymbol(),
        Namespace.CLASS_ID => new Namespace(),
        GenericMapTypeSymbol.CLASS_ID => new GenericMapTypeSymbol(),
        _ => null,
    };
}
