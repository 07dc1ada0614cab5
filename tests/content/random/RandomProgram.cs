using System.Text;

namespace Korvel.Content.Quill.Tests;

/// <summary>
/// Writes a script of all that can go wrong together: blocks and loops, variables of the same names inside each other, functions
/// that keep them, deferred code, waits and branches. It always ends, and tells in "log" what it did.
/// </summary>
sealed class RandomProgram(int seed)
{
    enum Kind { Number, List, Function }

    readonly record struct Known(string Name, Kind Kind, bool IsCounter = false);

    readonly Random _random = new(seed);
    readonly StringBuilder _text = new();
    readonly Stack<Known> _known = new([new("total", Kind.Number)]);
    int _functions, _depth, _loops, _marks, _size;

    /// <summary>Deferred code neither waits nor calls what might, and cannot be left.</summary>
    bool _isDeferred;

    public string Write()
    {
        _text.Append("var log = \"\"\nvar total = 1\n");
        for (; _functions < 4; _functions++)
        {
            _text.Append($"func F{_functions}(a: int, b: int): int {{\n");
            Body([new("a", Kind.Number), new("b", Kind.Number)], 7);
            _text.Append($"return {Number(1)}\n}}\n");
        }
        _text.Append("func Main(): string {\nvar r = F3(1, 2)\nr += F2(3, r)\nreturn log + r + \"/\" + total\n}\n");
        return _text.ToString();
    }

    void Body(Known[] more, int most)
    {
        int before = _known.Count;
        foreach (var one in more)
            _known.Push(one);
        _depth++;
        for (int i = _random.Next(2, most); i > 0; i--)
            Statement();
        _depth--;
        while (_known.Count > before)
            _known.Pop();
    }

    void Block(string head, params Known[] more)
    {
        _text.Append(head).Append(" {\n");
        Body(more, 4);
        _text.Append("}\n");
    }

    void Statement()
    {
        _size++;
        int choice = _random.Next(_depth > 4 || _size > 150 ? 7 : 20);
        if (_isDeferred && choice is 5 or > 13)
            choice = 0;
        switch (choice)
        {
            case 0 or 1:
                _text.Append($"log += \"{(char)('a' + _marks++ % 26)}\" + {Number(1)} + \" \"\n");
                break;
            case 2 or 3:
                Declare(NewName(), Kind.Number, Number(2));
                break;
            case 4:
                var changed = Pick(Kind.Number, counters: false);
                _text.Append($"{changed} {Pick("=", "+=", "-=")} {Number(2)} % 100\n");
                break;
            case 5:
                _text.Append("yield\n");
                break;
            case 6 when Has(Kind.List):
                _text.Append($"{Pick(Kind.List)}[{_random.Next(3)}] {Pick("=", "+=")} {Number(2)} % 100\n");
                break;
            case 6:
                Declare(NewName(), Kind.List, $"[{Number(1)}, {Number(1)}, {Number(1)}]");
                break;
            case 7:
                Block("");
                break;
            case 8:
                Block($"if {Number(1)} < {Number(1)}");
                if (_random.Next(2) == 0)
                    Block("else");
                break;
            case 9 or 10:
                _loops++;
                string item = NewName();
                Block($"for {item} in {(Has(Kind.List) && _random.Next(2) == 0 ? Pick(Kind.List) : $"0..{_random.Next(1, 4)}")}", new Known(item, Kind.Number, IsCounter: _random.Next(2) == 0));
                _loops--;
                break;
            case 11:
                string counter = $"n{_size}";
                _text.Append($"var {counter} = 0\nwhile {counter} < {_random.Next(1, 4)} {{\n{counter} += 1\n");
                _loops++;
                Body([new(counter, Kind.Number, IsCounter: true)], 4);
                _loops--;
                _text.Append("}\n");
                break;
            case 12 or 13 when !_isDeferred:
                (_isDeferred, int loops, _loops) = (true, _loops, 0);
                Block("defer");
                (_isDeferred, _loops) = (false, loops);
                break;
            case 14 when _loops > 0:
                Block($"if {Number(1)} < {Number(1)}");
                _text.Insert(_text.Length - 2, Pick("break\n", "continue\n"));
                break;
            case 15 when _random.Next(3) == 0:
                Block($"if {Number(1)} < {Number(1)}");
                _text.Insert(_text.Length - 2, $"return {Number(1)}\n");
                break;
            case 16 or 17:
                Function();
                break;
            case 18 or 19:
                _text.Append(Pick("paral", "paral_all")).Append(" {\n");
                for (int i = _random.Next(2, 4); i > 0; i--)
                    Block("");
                _text.Append("}\n");
                break;
        }
    }

    void Function()
    {
        string name = NewName();
        (int loops, _loops) = (_loops, 0);
        _text.Append($"var {name} = func(p: int): int {{\n");
        Body([new("p", Kind.Number)], 4);
        _text.Append($"return {Number(1)}\n}}\n");
        _loops = loops;
        _known.Push(new(name, Kind.Function));
    }

    void Declare(string name, Kind kind, string value)
    {
        _text.Append($"var {name} = {value}\n");
        _known.Push(new(name, kind));
    }

    string NewName()
    {
        // Mostly few names, so that they hide each other; but not twice in one block.
        string name = $"{(char)('s' + _random.Next(4))}{_depth}";
        return _known.Any(known => known.Name == name) ? $"v{++_size}" : name;
    }

    string Number(int depth) => _random.Next(depth > 0 ? 8 : 3) switch
    {
        0 => _random.Next(10).ToString(),
        1 or 2 => Pick(Kind.Number),
        3 when Has(Kind.List) => $"{Pick(Kind.List)}[{_random.Next(3)}]",
        4 when !_isDeferred && Has(Kind.Function) => $"{Pick(Kind.Function)}({Number(depth - 1)})",
        5 when !_isDeferred && _functions > 0 && _loops == 0 => $"F{_random.Next(_functions)}({Number(depth - 1)}, {Number(depth - 1)})",
        6 => $"({Number(depth - 1)} * {Number(depth - 1)} % 17)",
        _ => $"({Number(depth - 1)} {Pick("+", "-")} {Number(depth - 1)})",
    };

    bool Has(Kind kind) => _known.Any(known => known.Kind == kind);

    string Pick(Kind kind, bool counters = true)
    {
        var all = _known.Where(known => known.Kind == kind && (counters || !known.IsCounter)).ToList();
        return all[_random.Next(all.Count)].Name;
    }

    string Pick(params string[] words) => words[_random.Next(words.Length)];
}
