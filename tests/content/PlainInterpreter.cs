using System.Collections;
using System.Globalization;

namespace Korvel.Content.Quill.Tests;

/// <summary>Runs a script without compiling it. A test compares the result with that of the compiled script.</summary>
sealed class PlainInterpreter
{
    /// <summary>Why the rest of a block is skipped.</summary>
    enum Exit { None, Break, Continue, Return }

    /// <summary>The storage of one variable. All functions that use the variable share it.</summary>
    public sealed class Cell
    {
        public object Value = 0.0;
    }

    sealed class Scope(Scope? around)
    {
        readonly Dictionary<string, Cell> _cells = [];

        public Cell this[string name] => _cells.TryGetValue(name, out var own) ? own : around![name];

        public void Declare(string name, object value) => _cells[name] = new() { Value = value };
    }

    sealed record Function(FunctionNode Node, Scope Scope);

    /// <summary>The state of a function call, or of one branch of a parallel block.</summary>
    sealed class Strand
    {
        public Exit Exit;
        public object Result = 0.0;
        public readonly Stack<Action> Deferred = new();

        public void CleanUp()
        {
            while (Deferred.TryPop(out var clean))
                clean();
        }
    }

    readonly Scope _module = new(null);

    public PlainInterpreter(ModuleNode module)
    {
        foreach (var function in module.Functions)
            _module.Declare(function.Name, new Function(function, _module));
        foreach (var variable in module.Variables)
            _module.Declare(variable.Names[0], Now(variable.Value!, _module));
    }

    public object this[string variable] => _module[variable].Value;

    /// <summary>Calls a function. Each step of the iterator is one tick. After the last step, <paramref name="result"/> is set.</summary>
    public IEnumerable Call(string function, object[] arguments, Cell result) => Call((Function)_module[function].Value, arguments, result);

    static IEnumerable Call(Function function, object[] arguments, Cell result)
    {
        var strand = new Strand();
        var scope = new Scope(function.Scope);
        for (int i = 0; i < arguments.Length; i++)
            scope.Declare(function.Node.Arguments[i].Name, arguments[i]);
        try
        {
            foreach (object? wait in Run(function.Node.Body, scope, strand))
                yield return wait;
        }
        finally
        {
            strand.CleanUp();
        }
        result.Value = strand.Result;
    }

    static IEnumerable Run(Statement statement, Scope scope, Strand strand)
    {
        var value = new Cell();
        switch (statement)
        {
            case BlockStatement block:
                var inner = new Scope(scope);
                foreach (var part in block.Body)
                {
                    foreach (object? wait in Run(part, inner, strand))
                        yield return wait;
                    if (strand.Exit != Exit.None)
                        yield break;
                }
                break;
            case VariableStatement variable:
                if (variable.Value == null)
                    value.Value = new List<Cell>();
                else
                    foreach (object? wait in Value(variable.Value, scope, value))
                        yield return wait;
                scope.Declare(variable.Names[0], value.Value);
                break;
            case AssignStatement assign:
                var before = assign.Operator == "=" ? null : Now(assign.Targets[0], scope);
                foreach (object? wait in Value(assign.Value, scope, value))
                    yield return wait;
                CellOf(assign.Targets[0], scope).Value = before == null ? value.Value : Calculate(assign.Operator[..1], before, value.Value);
                break;
            case ExpressionStatement expression:
                foreach (object? wait in Value(expression.Value, scope, value))
                    yield return wait;
                break;
            case IfStatement choice:
                foreach (object? wait in Value(choice.Condition, scope, value))
                    yield return wait;
                if (((bool)value.Value ? choice.Then : choice.Else) is { } chosen)
                    foreach (object? wait in Run(chosen, scope, strand))
                        yield return wait;
                break;
            case WhileStatement loop:
                while (true)
                {
                    foreach (object? wait in Value(loop.Condition, scope, value))
                        yield return wait;
                    if (!(bool)value.Value)
                        break;
                    foreach (object? wait in Run(loop.Body, scope, strand))
                        yield return wait;
                    if (IsLeft(strand))
                        break;
                }
                break;
            case ForStatement loop:
                var end = new Cell();
                foreach (object? wait in Value(loop.Source, scope, value))
                    yield return wait;
                if (loop.End != null)
                    foreach (object? wait in Value(loop.End, scope, end))
                        yield return wait;
                var items = value.Value as List<Cell>;
                for (int i = items == null ? (int)(double)value.Value : 0; i < (items?.Count ?? (double)end.Value); i++)
                {
                    var round = new Scope(scope);
                    round.Declare(loop.Name, items?[i].Value ?? (double)i);
                    foreach (object? wait in Run(loop.Body, round, strand))
                        yield return wait;
                    if (IsLeft(strand))
                        break;
                }
                break;
            case ReturnStatement result:
                if (result.Values.Count > 0)
                    foreach (object? wait in Value(result.Values[0], scope, value))
                        yield return wait;
                (strand.Exit, strand.Result) = (Exit.Return, value.Value);
                break;
            case BreakStatement leave:
                strand.Exit = leave.IsContinue ? Exit.Continue : Exit.Break;
                break;
            case YieldStatement:
                yield return null;
                break;
            case DeferStatement defer:
                strand.Deferred.Push(() => Finish(Run(defer.Body, scope, new())));
                break;
            case ParallelStatement group:
                foreach (object? wait in Run(group, scope, strand))
                    yield return wait;
                break;
            default:
                throw new NotSupportedException(statement.GetType().Name);
        }
    }

    static IEnumerable Run(ParallelStatement group, Scope scope, Strand around)
    {
        var branches = group.Branches.ConvertAll(branch =>
        {
            var strand = new Strand();
            return (Strand: strand, Steps: Branch(branch, scope, strand).GetEnumerator());
        });
        try
        {
            while (true)
            {
                for (int i = 0; i < branches.Count;)
                {
                    var (strand, steps) = branches[i];
                    if (steps.MoveNext())
                    {
                        i++;
                        continue;
                    }
                    branches.RemoveAt(i);
                    if (strand.Exit != Exit.None)
                        (around.Exit, around.Result) = (strand.Exit, strand.Result);
                    if (strand.Exit != Exit.None || !group.WaitsForAll)
                        yield break;
                }
                if (branches.Count == 0)
                    yield break;
                yield return null;
            }
        }
        finally
        {
            foreach (var (_, steps) in branches)
                ((IDisposable)steps).Dispose();
        }
    }

    static IEnumerable Branch(Statement body, Scope scope, Strand strand)
    {
        try
        {
            foreach (object? wait in Run(body, scope, strand))
                yield return wait;
        }
        finally
        {
            strand.CleanUp();
        }
    }

    /// <summary>Whether "break" or "return" has ended the loop. Resets Exit after "break" and "continue", because they do not affect outer loops.</summary>
    static bool IsLeft(Strand strand)
    {
        if (strand.Exit == Exit.Return)
            return true;
        bool isLeft = strand.Exit == Exit.Break;
        strand.Exit = Exit.None;
        return isLeft;
    }

    static IEnumerable Value(Expression expression, Scope scope, Cell to)
    {
        Cell left = new(), right = new();
        switch (expression)
        {
            case NumberLiteral number: to.Value = number.Value; break;
            case TextLiteral text: to.Value = text.Value; break;
            case NameExpression or IndexExpression: to.Value = CellOf(expression, scope).Value; break;
            case LambdaExpression lambda: to.Value = new Function(lambda.Function, scope); break;
            case ArrayLiteral array:
                var items = new List<Cell>();
                foreach (var item in array.Items)
                {
                    var cell = new Cell();
                    foreach (object? wait in Value(item, scope, cell))
                        yield return wait;
                    items.Add(cell);
                }
                to.Value = items;
                break;
            case UnaryExpression { Operator: "!" } not:
                foreach (object? wait in Value(not.Operand, scope, left))
                    yield return wait;
                to.Value = !(bool)left.Value;
                break;
            case BinaryExpression both:
                foreach (object? wait in Value(both.Left, scope, left))
                    yield return wait;
                if (both.Operator is "&&" or "||" && (bool)left.Value == (both.Operator == "||"))
                {
                    to.Value = left.Value;
                    break;
                }
                foreach (object? wait in Value(both.Right, scope, right))
                    yield return wait;
                to.Value = Calculate(both.Operator, left.Value, right.Value);
                break;
            case CallExpression call:
                var arguments = new object[call.Arguments.Count];
                for (int i = 0; i < arguments.Length; i++)
                {
                    foreach (object? wait in Value(call.Arguments[i], scope, left))
                        yield return wait;
                    arguments[i] = left.Value;
                }
                if (call.Function is MemberExpression { Name: "Add" } add)
                    ((List<Cell>)CellOf(add.Subject, scope).Value).Add(new() { Value = arguments[0] });
                else
                    foreach (object? wait in Call((Function)CellOf(call.Function, scope).Value, arguments, to))
                        yield return wait;
                break;
            default:
                throw new NotSupportedException(expression.GetType().Name);
        }
    }

    /// <summary>Returns the value of an expression. Throws an exception if the expression has to wait for a later frame.</summary>
    static object Now(Expression expression, Scope scope)
    {
        var value = new Cell();
        Finish(Value(expression, scope, value));
        return value.Value;
    }

    static void Finish(IEnumerable steps)
    {
        foreach (object? _ in steps)
            throw new InvalidOperationException("Code that cannot wait has waited");
    }

    static Cell CellOf(Expression expression, Scope scope) => expression is IndexExpression index
        ? ((List<Cell>)CellOf(index.Subject, scope).Value)[(int)(double)Now(index.Index, scope)] : scope[((NameExpression)expression).Name];

    static object Calculate(string operation, object a, object b)
    {
        if (a is string text)
            return text + (b is double number ? number.ToString(CultureInfo.InvariantCulture) : b);
        if (operation is "&&" or "||")
            return b;
        double x = (double)a, y = (double)b;
        return operation switch
        {
            "+" => x + y, "-" => x - y, "*" => x * y, "%" => x % y,
            "<" => x < y, "<=" => x <= y, ">" => x > y, ">=" => x >= y, "==" => x == y, "!=" => x != y,
            _ => throw new NotSupportedException(operation),
        };
    }
}
