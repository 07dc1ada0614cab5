// Runs scripts straight from their syntax, the slow and simple way, to compare the compiler and the machine with. A value is a
// double, a string, a bool, a list or a function. Whatever may wait is an iterator that yields once for each tick; stopping it
// disposes the iterator, and so deferred code is just a finally.
using System.Globalization;

namespace Korvel.Content.Quill.Tests;

sealed class PlainInterpreter(ModuleNode module)
{
    sealed record Variable(string Name, Variable? Outer)
    {
        public object? Value { get; set; }
    }

    sealed record Closure(FunctionNode Function, Variable? Around);

    enum Goes { On, Break, Continue, Return }

    /// <summary>Where one strand of a function is.</summary>
    sealed class Strand
    {
        public Variable? Variables;
        public object? Value;
        public Goes Goes;
        public readonly Stack<(Statement Code, Variable? Variables)> Deferred = new();
    }

    Variable? _globals;

    /// <summary>The result of a function without arguments, and the ticks that it took.</summary>
    public (object? Result, int Ticks) Run(string function)
    {
        var first = new Strand();
        foreach (var variable in module.Variables)
            Finish(Execute(variable, first));
        _globals = first.Variables;
        int ticks = 1;
        foreach (int _ in Call(new(module.Functions.Find(one => one.Name == function)!, _globals), [], first))
            ticks++;
        return (first.Value, ticks);
    }

    static void Finish(IEnumerable<int> code)
    {
        foreach (int _ in code)
            throw new InvalidOperationException("this code must not wait");
    }

    IEnumerable<int> Call(Closure closure, List<object?> arguments, Strand caller)
    {
        var strand = new Strand { Variables = closure.Around };
        foreach (var (argument, value) in closure.Function.Arguments.Zip(arguments))
            strand.Variables = new(argument.Name, strand.Variables) { Value = value };
        foreach (int tick in Leave(closure.Function.Body, strand))
            yield return tick;
        caller.Value = strand.Value;
    }

    /// <summary>A function or a branch, and then what it has deferred, also when it is stopped.</summary>
    IEnumerable<int> Leave(Statement body, Strand strand)
    {
        try
        {
            foreach (int tick in Execute(body, strand))
                yield return tick;
        }
        finally
        {
            while (strand.Deferred.TryPop(out var deferred))
                Finish(Execute(deferred.Code, new Strand { Variables = deferred.Variables }));
        }
    }

    IEnumerable<int> Execute(Statement? statement, Strand strand)
    {
        switch (statement)
        {
            case BlockStatement block:
                var outer = strand.Variables;
                foreach (var inner in block.Body)
                {
                    foreach (int tick in Execute(inner, strand))
                        yield return tick;
                    if (strand.Goes != Goes.On)
                        break;
                }
                strand.Variables = outer;
                break;
            case VariableStatement variable:
                strand.Value = 0.0;
                foreach (int tick in Evaluate(variable.Value, strand))
                    yield return tick;
                strand.Variables = new(variable.Names[0], strand.Variables) { Value = strand.Value };
                break;
            case AssignStatement assign:
                foreach (int tick in Assign(assign, strand))
                    yield return tick;
                break;
            case ExpressionStatement expression:
                foreach (int tick in Evaluate(expression.Value, strand))
                    yield return tick;
                break;
            case IfStatement choice:
                foreach (int tick in Evaluate(choice.Condition, strand))
                    yield return tick;
                foreach (int tick in Execute((bool)strand.Value! ? choice.Then : choice.Else, strand))
                    yield return tick;
                break;
            case WhileStatement loop:
                while (strand.Goes == Goes.On)
                {
                    foreach (int tick in Evaluate(loop.Condition, strand))
                        yield return tick;
                    if (!(bool)strand.Value!)
                        break;
                    foreach (int tick in Execute(loop.Body, strand))
                        yield return tick;
                    if (strand.Goes == Goes.Continue)
                        strand.Goes = Goes.On;
                }
                if (strand.Goes == Goes.Break)
                    strand.Goes = Goes.On;
                break;
            case ForStatement loop:
                foreach (int tick in For(loop, strand))
                    yield return tick;
                break;
            case ReturnStatement result:
                foreach (int tick in Evaluate(result.Values[0], strand))
                    yield return tick;
                strand.Goes = Goes.Return;
                break;
            case BreakStatement leave:
                strand.Goes = leave.IsContinue ? Goes.Continue : Goes.Break;
                break;
            case YieldStatement:
                yield return 0;
                break;
            case DeferStatement defer:
                strand.Deferred.Push((defer.Body, strand.Variables));
                break;
            case ParallelStatement group:
                foreach (int tick in Branch(group, strand))
                    yield return tick;
                break;
        }
    }

    IEnumerable<int> Assign(AssignStatement assign, Strand strand)
    {
        if (assign.Operator != "=")
        {
            // The place once, then its old value, then the new one.
            var index = assign.Targets[0] as IndexExpression;
            double at = 0;
            if (index != null)
            {
                foreach (int tick in Evaluate(index.Index, strand))
                    yield return tick;
                at = (double)strand.Value!;
            }
            var list = index == null ? null : (List<object?>)Find(((NameExpression)index.Subject).Name, strand).Value!;
            var variable = index == null ? Find(((NameExpression)assign.Targets[0]).Name, strand) : null;
            object? old = list != null ? list[(int)at] : variable!.Value;
            foreach (int tick in Evaluate(assign.Value, strand))
                yield return tick;
            object result = Calculate(assign.Operator[..1], old, strand.Value);
            if (list != null)
                list[(int)at] = result;
            else
                variable!.Value = result;
            yield break;
        }
        foreach (int tick in Evaluate(assign.Value, strand))
            yield return tick;
        object? value = strand.Value;
        if (assign.Targets[0] is IndexExpression target)
        {
            foreach (int tick in Evaluate(target.Index, strand))
                yield return tick;
            ((List<object?>)Find(((NameExpression)target.Subject).Name, strand).Value!)[(int)(double)strand.Value!] = value;
        }
        else
            Find(((NameExpression)assign.Targets[0]).Name, strand).Value = value;
    }

    IEnumerable<int> For(ForStatement loop, Strand strand)
    {
        foreach (int tick in Evaluate(loop.Source, strand))
            yield return tick;
        object? source = strand.Value;
        double end = 0;
        if (loop.End != null)
        {
            foreach (int tick in Evaluate(loop.End, strand))
                yield return tick;
            end = (double)strand.Value!;
        }
        var outer = strand.Variables;
        for (int i = 0; strand.Goes == Goes.On; i++)
        {
            if (source is List<object?> list ? i >= list.Count : (double)source! + i >= end)
                break;
            strand.Variables = new(loop.Name, outer) { Value = source is List<object?> items ? items[i] : (double)source + i };
            foreach (int tick in Execute(loop.Body, strand))
                yield return tick;
            if (strand.Goes == Goes.Continue)
                strand.Goes = Goes.On;
        }
        strand.Variables = outer;
        if (strand.Goes == Goes.Break)
            strand.Goes = Goes.On;
    }

    IEnumerable<int> Branch(ParallelStatement group, Strand strand)
    {
        var branches = group.Branches.ConvertAll(branch =>
        {
            var own = new Strand { Variables = strand.Variables };
            return (Strand: own, Code: Leave(branch, own).GetEnumerator());
        });
        try
        {
            while (true)
            {
                for (int i = 0; i < branches.Count;)
                {
                    var (branch, code) = branches[i];
                    if (code.MoveNext())
                    {
                        i++;
                        continue;
                    }
                    branches.RemoveAt(i);
                    (strand.Goes, strand.Value) = (branch.Goes, branch.Value);
                    if (!group.WaitsForAll || branch.Goes != Goes.On)
                        yield break;
                }
                if (branches.Count == 0)
                    yield break;
                yield return 0;
            }
        }
        finally
        {
            foreach (var (_, code) in branches)
                code.Dispose();
        }
    }

    /// <summary>Leaves the value in the strand.</summary>
    IEnumerable<int> Evaluate(Expression? expression, Strand strand)
    {
        switch (expression)
        {
            case NumberLiteral number: strand.Value = number.Value; break;
            case TextLiteral text: strand.Value = text.Value; break;
            case BoolLiteral flag: strand.Value = flag.Value; break;
            case NameExpression name: strand.Value = Find(name.Name, strand).Value; break;
            case LambdaExpression lambda: strand.Value = new Closure(lambda.Function, strand.Variables); break;
            case ArrayLiteral array:
                var items = new List<object?>();
                foreach (var item in array.Items)
                {
                    foreach (int tick in Evaluate(item, strand))
                        yield return tick;
                    items.Add(strand.Value);
                }
                strand.Value = items;
                break;
            case IndexExpression index:
                foreach (int tick in Evaluate(index.Subject, strand))
                    yield return tick;
                var list = (List<object?>)strand.Value!;
                foreach (int tick in Evaluate(index.Index, strand))
                    yield return tick;
                strand.Value = list[(int)(double)strand.Value!];
                break;
            case BinaryExpression binary:
                foreach (int tick in Evaluate(binary.Left, strand))
                    yield return tick;
                object? left = strand.Value;
                if (binary.Operator == "&&" && !(bool)left! || binary.Operator == "||" && (bool)left!)
                    break;
                foreach (int tick in Evaluate(binary.Right, strand))
                    yield return tick;
                if (binary.Operator is not ("&&" or "||"))
                    strand.Value = Calculate(binary.Operator, left, strand.Value);
                break;
            case CallExpression call:
                var arguments = new List<object?>();
                foreach (var argument in call.Arguments)
                {
                    foreach (int tick in Evaluate(argument, strand))
                        yield return tick;
                    arguments.Add(strand.Value);
                }
                if (call.Function is MemberExpression { Name: "Add", Subject: NameExpression growing })
                {
                    ((List<object?>)Find(growing.Name, strand).Value!).Add(arguments[0]);
                    break;
                }
                string called = ((NameExpression)call.Function).Name;
                var function = module.Functions.Find(one => one.Name == called) is { } own ? new Closure(own, _globals) : (Closure)Find(called, strand).Value!;
                foreach (int tick in Call(function, arguments, strand))
                    yield return tick;
                break;
        }
    }

    static Variable Find(string name, Strand strand)
    {
        var at = strand.Variables;
        while (at!.Name != name)
            at = at.Outer;
        return at;
    }

    static object Calculate(string sign, object? left, object? right) => sign switch
    {
        "+" when left is string || right is string => Text(left) + Text(right),
        "+" => (double)left! + (double)right!,
        "-" => (double)left! - (double)right!,
        "*" => (double)left! * (double)right!,
        "%" => (double)left! % (double)right!,
        "<" => (double)left! < (double)right!,
        _ => Equals(left, right) == (sign == "=="),
    };

    static string Text(object? value) => value is bool flag ? flag ? "true" : "false" : Convert.ToString(value, CultureInfo.InvariantCulture)!;
}
