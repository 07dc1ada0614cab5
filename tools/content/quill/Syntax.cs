// What a script is read into. Every node knows where it stands, for errors and for the lines of stack traces.
namespace Korvel.Content.Quill;

public readonly record struct Place(int Line, int Column);

public enum TokenKind { Name, Number, Text, Mark, NewLine, End }

public readonly record struct Token(TokenKind Kind, string Text, Place Place);

/// <summary>Something a person has to mend, with the line itself.</summary>
public sealed record Problem(string File, Place Place, string Message, string Line)
{
    public override string ToString() => $"{File}:{Place.Line}:{Place.Column}: {Message}\n    {Line.TrimStart()}";
}

public abstract record TypeNode(Place Place);
public sealed record NamedType(Place Place, string Name) : TypeNode(Place);
public sealed record ArrayType(Place Place, TypeNode Item) : TypeNode(Place);
public sealed record MapType(Place Place, TypeNode Key, TypeNode Value) : TypeNode(Place);
public sealed record FunctionType(Place Place, bool Waits, TypeNode? Result, List<TypeNode> Arguments) : TypeNode(Place);

public abstract record Expression(Place Place);
public sealed record NumberLiteral(Place Place, double Value, bool IsFloat) : Expression(Place);

/// <param name="IsPart">Something is joined to it, so it is no whole name.</param>
public sealed record TextLiteral(Place Place, string Value, bool IsPart = false) : Expression(Place);

public sealed record BoolLiteral(Place Place, bool Value) : Expression(Place);
public sealed record NullLiteral(Place Place) : Expression(Place);
public sealed record ArrayLiteral(Place Place, List<Expression> Items) : Expression(Place);
public sealed record MapLiteral(Place Place, List<(Expression Key, Expression Value)> Items) : Expression(Place);
public sealed record NameExpression(Place Place, string Name) : Expression(Place);
public sealed record MemberExpression(Place Place, Expression Subject, string Name) : Expression(Place);
public sealed record IndexExpression(Place Place, Expression Subject, Expression Index) : Expression(Place);
public sealed record CallExpression(Place Place, Expression Function, List<Expression> Arguments) : Expression(Place);
public sealed record UnaryExpression(Place Place, string Operator, Expression Operand) : Expression(Place);
public sealed record BinaryExpression(Place Place, string Operator, Expression Left, Expression Right) : Expression(Place);

/// <param name="Operator">as, as! or is.</param>
public sealed record CastExpression(Place Place, string Operator, Expression Operand, TypeNode Type) : Expression(Place);
public sealed record NewExpression(Place Place, TypeNode Type) : Expression(Place);
public sealed record LambdaExpression(Place Place, FunctionNode Function) : Expression(Place);

public abstract record Statement(Place Place);
public sealed record BlockStatement(Place Place, List<Statement> Body) : Statement(Place);
public sealed record VariableStatement(Place Place, List<string> Names, TypeNode? Type, Expression? Value) : Statement(Place);
public sealed record AssignStatement(Place Place, List<Expression> Targets, string Operator, Expression Value) : Statement(Place);
public sealed record ExpressionStatement(Place Place, Expression Value) : Statement(Place);
public sealed record IfStatement(Place Place, Expression Condition, Statement Then, Statement? Else) : Statement(Place);
public sealed record WhileStatement(Place Place, Expression Condition, Statement Body) : Statement(Place);

/// <param name="Second">The value, where a map gives keys with their values.</param>
/// <param name="End">For a range, up to but not including it.</param>
public sealed record ForStatement(Place Place, string Name, string? Second, Expression Source, Expression? End, Statement Body) : Statement(Place);
public sealed record ReturnStatement(Place Place, List<Expression> Values) : Statement(Place);
public sealed record BreakStatement(Place Place, bool IsContinue) : Statement(Place);
public sealed record YieldStatement(Place Place) : Statement(Place);
public sealed record ParallelStatement(Place Place, bool WaitsForAll, List<Statement> Branches) : Statement(Place);
public sealed record DeferStatement(Place Place, Statement Body) : Statement(Place);

public sealed record ArgumentNode(Place Place, string Name, TypeNode Type, Expression? Default);
public sealed record FunctionNode(Place Place, string Name, List<ArgumentNode> Arguments, List<TypeNode> Results, BlockStatement Body);
public sealed record ClassNode(Place Place, string Name, List<ArgumentNode> Fields);
public sealed record ModuleNode(string File, Place Place, string Name, List<(string Name, Place Place)> Imports, List<ClassNode> Classes,
    List<VariableStatement> Variables, List<FunctionNode> Functions, string[] Lines);
