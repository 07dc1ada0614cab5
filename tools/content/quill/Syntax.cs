namespace Korvel.Content.Quill;

public readonly record struct Position(int Line, int Column);

public enum TokenKind { Name, Number, Text, Mark, NewLine, End }

public readonly record struct Token(TokenKind Kind, string Text, Position Position);

/// <summary>A fault in a script, with the text of its line.</summary>
public sealed record Problem(string File, Position Position, string Message, string Line)
{
    public override string ToString() => $"{File}:{Position.Line}:{Position.Column}: {Message}\n    {Line.TrimStart()}";
}

public abstract record TypeNode(Position Position);
public sealed record NamedType(Position Position, string Name) : TypeNode(Position);
public sealed record ArrayType(Position Position, TypeNode Item) : TypeNode(Position);
public sealed record MapType(Position Position, TypeNode Key, TypeNode Value) : TypeNode(Position);
public sealed record FunctionType(Position Position, bool Waits, TypeNode? Result, List<TypeNode> Arguments) : TypeNode(Position);

public abstract record Expression(Position Position);
public sealed record NumberLiteral(Position Position, double Value, bool IsFloat) : Expression(Position);

/// <param name="IsPart">True if the text is beside a "+", as in "@loot/profile_" + level.</param>
public sealed record TextLiteral(Position Position, string Value, bool IsPart = false) : Expression(Position);

public sealed record BoolLiteral(Position Position, bool Value) : Expression(Position);
public sealed record NullLiteral(Position Position) : Expression(Position);
public sealed record ArrayLiteral(Position Position, List<Expression> Items) : Expression(Position);
public sealed record MapLiteral(Position Position, List<(Expression Key, Expression Value)> Items) : Expression(Position);
public sealed record NameExpression(Position Position, string Name) : Expression(Position);
public sealed record MemberExpression(Position Position, Expression Subject, string Name) : Expression(Position);
public sealed record IndexExpression(Position Position, Expression Subject, Expression Index) : Expression(Position);
public sealed record CallExpression(Position Position, Expression Function, List<Expression> Arguments) : Expression(Position);
public sealed record UnaryExpression(Position Position, string Operator, Expression Operand) : Expression(Position);
public sealed record BinaryExpression(Position Position, string Operator, Expression Left, Expression Right) : Expression(Position);

/// <param name="Operator">"as", "as!" or "is".</param>
public sealed record CastExpression(Position Position, string Operator, Expression Operand, TypeNode Type) : Expression(Position);
public sealed record NewExpression(Position Position, TypeNode Type) : Expression(Position);
public sealed record LambdaExpression(Position Position, FunctionNode Function) : Expression(Position);

public abstract record Statement(Position Position);
public sealed record BlockStatement(Position Position, List<Statement> Body) : Statement(Position);
public sealed record VariableStatement(Position Position, List<string> Names, TypeNode? Type, Expression? Value) : Statement(Position);
public sealed record AssignStatement(Position Position, List<Expression> Targets, string Operator, Expression Value) : Statement(Position);
public sealed record ExpressionStatement(Position Position, Expression Value) : Statement(Position);
public sealed record IfStatement(Position Position, Expression Condition, Statement Then, Statement? Else) : Statement(Position);
public sealed record WhileStatement(Position Position, Expression Condition, Statement Body) : Statement(Position);

/// <param name="Second">The variable for the values of a map, or null.</param>
/// <param name="End">The end of a range, which is not included. Null for lists and maps.</param>
public sealed record ForStatement(Position Position, string Name, string? Second, Expression Source, Expression? End, Statement Body) : Statement(Position);
public sealed record ReturnStatement(Position Position, List<Expression> Values) : Statement(Position);
public sealed record BreakStatement(Position Position, bool IsContinue) : Statement(Position);
public sealed record YieldStatement(Position Position) : Statement(Position);
public sealed record ParallelStatement(Position Position, bool WaitsForAll, List<Statement> Branches) : Statement(Position);
public sealed record DeferStatement(Position Position, Statement Body) : Statement(Position);

public sealed record ArgumentNode(Position Position, string Name, TypeNode Type, Expression? Default);
public sealed record FunctionNode(Position Position, string Name, List<ArgumentNode> Arguments, List<TypeNode> Results, BlockStatement Body);
public sealed record ClassNode(Position Position, string Name, List<ArgumentNode> Fields);
public sealed record ModuleNode(string File, Position Position, string Name, List<(string Name, Position Position)> Imports, List<ClassNode> Classes,
    List<VariableStatement> Variables, List<FunctionNode> Functions, string[] Lines);
