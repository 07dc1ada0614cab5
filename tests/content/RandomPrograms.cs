using System.Text;

namespace Korvel.Content.Quill.Tests;

/// <summary>Writes random scripts that end by themselves, and log their steps in the variable "log".</summary>
sealed class RandomPrograms(int seed)
{
    /// <summary>Which statements are allowed in the next line, and which names can be used there.</summary>
    readonly record struct Scope(int Depth, bool Waits, bool Returns, bool Loops, bool Defers)
    {
        public List<string> Numbers { get; init; } = [];
        public List<string> Lists { get; init; } = [];
        public List<(string Name, bool Waits)> Functions { get; init; } = [];

        public Scope Inside() => this with { Depth = Depth + 1, Numbers = [.. Numbers], Lists = [.. Lists], Functions = [.. Functions] };
    }

    readonly Random _random = new(seed);
    readonly StringBuilder _text = new();
    int _names;

    public string Write()
    {
        _text.Append("""
            var log = ""
            var steps = 0
            var shared = 3
            func Note(n: int) { log += "" + n + " " }
            func Log(): string { return log }
            func Begin() { log = ""; steps = 0; shared = 3 }

            """);
        var global = new Scope(0, false, true, false, true) { Numbers = ["shared"] };
        for (int i = 0; i < 4; i++)
        {
            // Always allows "yield" in the last function, because the tests stop this function while it waits.
            bool waits = i == 3 || Chance(2);
            var scope = (global with { Waits = waits }).Inside();
            scope.Numbers.AddRange(["a", "b"]);
            Line(0, $"func F{i}(a: int, b: int): int {{");
            Line(1, "steps += 1");
            Line(1, "if steps > 60 { return a }");
            Line(1, "var later: []func() = []");
            Body(scope);
            Line(1, "for f in later { f() }");
            Line(1, $"return {Number(scope)} % 97");
            Line(0, "}");
            global.Functions.Add(($"F{i}", waits));
        }
        return _text.ToString();
    }

    void Body(Scope scope)
    {
        for (int i = _random.Next(2, 5); i > 0; i--)
            Statement(scope);
    }

    void Statement(Scope scope)
    {
        int depth = scope.Depth;
        switch (_random.Next(depth > 3 ? 8 : 19))
        {
            case 0 or 1:
                Line(depth, $"Note({Number(scope)})");
                break;
            case 2:
                string number = Name("v");
                Line(depth, $"var {number} = {Number(scope)} % 97");
                scope.Numbers.Add(number);
                break;
            case 3 or 4:
                string changed = Pick(scope.Numbers);
                Line(depth, Chance(2) ? $"{changed} += {Number(scope)} % 97" : $"{changed} = {Number(scope)} % 97");
                break;
            case 5:
                if (scope.Waits)
                    Line(depth, "yield");
                else
                    Line(depth, $"Note({Pick(scope.Numbers)})");
                break;
            case 6:
                if (scope.Loops && !(scope.Returns && Chance(3)))
                    Line(depth, $"if {Condition(scope)} {{ {Pick("break", "continue")} }}");
                else if (scope.Returns)
                    Line(depth, $"if {Condition(scope)} {{ return {Number(scope)} % 97 }}");
                break;
            case 7:
                if (scope.Lists.Count == 0)
                {
                    string list = Name("l");
                    Line(depth, $"var {list} = [{Number(scope)}, {Number(scope)}]");
                    scope.Lists.Add(list);
                }
                else
                    Line(depth, $"{Pick(scope.Lists)}{Pick(".Add(", "[0] = (", "[1] += (")}{Number(scope)} % 97)");
                break;
            case 8 or 9:
                Braces($"if {Condition(scope)}", scope);
                if (Chance(2))
                    Braces("else", scope);
                break;
            case 10:
                string rounds = Name("w");
                Line(depth, $"var {rounds} = 0");
                Line(depth, $"while {rounds} < {_random.Next(1, 4)} {{");
                Line(depth + 1, $"{rounds} += 1");
                Body(scope.Inside() with { Loops = true });
                Line(depth, "}");
                break;
            case 11 or 12:
                string item = Name("i");
                var loop = scope.Inside() with { Loops = true };
                loop.Numbers.Add(item);
                Line(depth, $"for {item} in {(Chance(2) ? $"0..{_random.Next(1, 4)}" : $"[{Number(scope)}, {Number(scope)}]")} {{");
                Body(loop);
                Line(depth, "}");
                break;
            case 13:
                Braces("", scope);
                break;
            case 14 when scope.Defers:
                Braces("defer", scope with { Waits = false, Returns = false, Loops = false, Defers = false });
                break;
            case 15 or 16:
                Line(depth, Pick("paral {", "paral_all {"));
                for (int i = _random.Next(1, 4); i > 0; i--)
                    Braces("", scope.Inside());
                Line(depth, "}");
                break;
            case 17:
                string function = Name("f");
                bool waits = scope.Waits && Chance(2);
                var inner = scope.Inside() with { Waits = waits, Returns = true, Loops = false, Defers = true };
                inner.Numbers.Add("p");
                Line(depth, $"var {function} = func(p: int): int {{");
                Line(depth + 1, "var later: []func() = []");
                Body(inner);
                Line(depth + 1, $"return {Number(inner)} % 97");
                Line(depth, "}");
                scope.Functions.Add((function, waits));
                break;
            default:
                Line(depth, "later.Add(func() {");
                Line(depth + 1, "var later: []func() = []");
                Body(scope.Inside() with { Waits = false, Returns = false, Loops = false, Defers = true });
                Line(depth, "})");
                break;
        }
    }

    void Braces(string head, Scope scope)
    {
        Line(scope.Depth, $"{head} {{".TrimStart());
        Body(scope.Inside());
        Line(scope.Depth, "}");
    }

    string Number(Scope scope, int depth = 0)
    {
        var callable = scope.Functions.Where(function => scope.Waits || !function.Waits).Select(function => function.Name).ToList();
        return _random.Next(depth > 1 ? 3 : 7) switch
        {
            0 => $"{_random.Next(10)}",
            1 or 2 => Pick(scope.Numbers),
            3 when scope.Lists.Count > 0 => $"{Pick(scope.Lists)}[{_random.Next(2)}]",
            4 when callable.Count > 0 && Pick(callable) is var name => name[0] == 'F' ? $"{name}({Number(scope, depth + 1)}, {Number(scope, 2)})" : $"{name}({Number(scope, depth + 1)})",
            _ => $"({Number(scope, depth + 1)} {Pick("+", "-", "*")} {Number(scope, depth + 1)})",
        };
    }

    string Condition(Scope scope) => _random.Next(4) switch
    {
        0 => $"{Number(scope, 1)} % 2 == 0",
        1 => $"{Number(scope, 1)} < 9 && !({Number(scope, 2)} == 3)",
        2 => $"{Number(scope, 1)} > 40 || {Number(scope, 2)} != 2",
        _ => $"{Number(scope, 1)} <= {Number(scope, 1)}",
    };

    bool Chance(int of) => _random.Next(of) == 0;

    T Pick<T>(params IList<T> from) => from[_random.Next(from.Count)];

    string Name(string kind) => kind + ++_names;

    void Line(int depth, string text) => _text.Append(' ', depth * 2).Append(text).Append('\n');
}
