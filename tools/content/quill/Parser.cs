/*
 * Builds the syntax tree of one script by recursive descent. The lexer produces the whole token
 * list first; then ReadModule and the Read methods below it walk through the list with the shared
 * index _at, which they leave behind what they have read. Take and TakeWord move only if the token
 * fits, while Expect and TakeName otherwise throw a Fault, which Wrong has reported before.
 * ReadBlock catches it for a statement and ReadModule for a declaration; both skip ahead and go
 * on, so the tree may lack the broken parts.
 */
using System.Globalization;

namespace Korvel.Content.Quill;

/// <summary>Reads a script into a syntax tree. Continues after a fault, so that one run finds all faults.</summary>
public sealed class Parser
{
    /// <summary>
    /// Carries nothing, because the problem is in the list before this is thrown. It only unwinds
    /// to the nearest catch.
    /// </summary>
    sealed class Fault : Exception;

    /// <summary>
    /// From the loosest to the tightest; the index is the level in ReadBinary. In 1 + 2 * 3, level
    /// 3 reads the + and gets 2 * 3 whole from level 4.
    /// </summary>
    static readonly string[][] Levels = [["||"], ["&&"], ["==", "!=", "<", ">", "<=", ">="], ["+", "-"], ["*", "/", "%"]];

    readonly string _file;
    readonly string[] _lines;
    readonly List<Problem> _problems;
    readonly List<Token> _tokens;
    int _at;

    Parser(string file, string text, List<Problem> problems)
    {
        _file = file;
        _lines = text.Split('\n');
        _problems = problems;
        // Comes last, because the lexer reports through Report, which uses the three fields above.
        _tokens = Lexer.Read(text, Report);
    }

    /// <summary>
    /// The last token is End, and no method may step beyond it, or this fails.
    /// </summary>
    Token Next => _tokens[_at];

    public static ModuleNode Parse(string file, string text, List<Problem> problems) => new Parser(file, text, problems).ReadModule();

    ModuleNode ReadModule()
    {
        string name = Path.GetFileNameWithoutExtension(_file);
        var position = new Position(1, 1);
        var classes = new List<ClassNode>();
        var imports = new List<(string, Position)>();
        var variables = new List<VariableStatement>();
        var functions = new List<FunctionNode>();
        SkipLines();
        while (Next.Kind != TokenKind.End)
        {
            // Tells the catch whether anything was read; if not, it steps over one token, so that
            // each round moves ahead.
            int before = _at;
            try
            {
                if (TakeWord("module"))
                    (position, name) = (Next.Position, TakeName("the module's name"));
                else if (TakeWord("import"))
                    do
                        imports.Add(ReadImport());
                    while (Take(","));
                else if (TakeWord("class"))
                    classes.Add(ReadClass());
                else if (TakeWord("var"))
                    variables.Add(ReadVariable(_tokens[_at - 1].Position));
                else if (TakeWord("func"))
                    functions.Add(ReadFunction(_tokens[_at - 1].Position, TakeName("the function's name")));
                else
                    throw Wrong("func, var, class or import was expected");
                EndLine();
            }
            catch (Fault)
            {
                // After a fault, continues with the next declaration. Declarations begin in the first column.
                if (_at == before)
                    _at++;
                while (Next.Kind != TokenKind.End && !(Next.Position.Column == 1 && Next.Text is "func" or "var" or "class" or "import"))
                    _at++;
            }
            SkipLines();
        }
        return new(_file, position, name, imports, classes, variables, functions, _lines);
    }

    (string, Position) ReadImport()
    {
        var position = Next.Position;
        string name = TakeName("a module");
        while (Take("/"))
            name += "/" + TakeName("a module");
        return (name, position);
    }

    ClassNode ReadClass()
    {
        var position = Next.Position;
        string name = TakeName("the class's name");
        var fields = new List<ArgumentNode>();
        Expect("{");
        SkipLines();
        while (!Take("}"))
        {
            var at = Next.Position;
            string field = TakeName("a field's name");
            Expect(":");
            fields.Add(new(at, field, ReadType(), null));
            if (!IsMark("}") && !Take(","))
                EndLine();
            SkipLines();
        }
        return new(position, name, fields);
    }

    FunctionNode ReadFunction(Position position, string name)
    {
        Expect("(");
        var arguments = new List<ArgumentNode>();
        while (!Take(")"))
        {
            if (arguments.Count > 0)
                Expect(",");
            var at = Next.Position;
            string argument = TakeName("an argument's name");
            Expect(":");
            var type = ReadType();
            arguments.Add(new(at, argument, type, Take("=") ? ReadExpression() : null));
        }
        var results = new List<TypeNode>();
        if (Take(":"))
            do
                results.Add(ReadType());
            while (Take(","));
        return new(position, name, arguments, results, ReadBlock());
    }

    BlockStatement ReadBlock()
    {
        var position = Next.Position;
        // The { may stand on a line of its own below the header.
        SkipLines();
        Expect("{");
        var body = new List<Statement>();
        SkipLines();
        while (!Take("}"))
        {
            // Thrown outside the try, so this block gives up as a whole. ReadStatement could not
            // read anything at End, and SkipStatement would then step beyond the list.
            if (Next.Kind == TokenKind.End)
                throw Wrong("a closing } is missing");
            int before = _at;
            try
            {
                body.Add(ReadStatement());
                // A statement that ends with a block needs no line end after its }, and the last
                // one in { return 1 } needs none before the }.
                if (!IsMark("}") && _tokens[_at - 1] is not { Kind: TokenKind.Mark, Text: "}" })
                    EndLine();
            }
            catch (Fault)
            {
                SkipStatement(before);
            }
            SkipLines();
        }
        return new(position, body);
    }

    /// <summary>Skips a line with a fault. If a block begins in this line, skips the block, too.</summary>
    void SkipStatement(int start)
    {
        // Counts the braces that are open since the statement began, including those read before
        // the fault. In if x y { the fault is at y; the { behind it raises the count to 1, so line
        // ends are passed over until the matching } lowers it to 0.
        int open = 0;
        for (int i = start; i < _at; i++)
            open += Depth(_tokens[i]);
        // Nothing was read, so the token at fault is skipped to make headway.
        if (_at == start)
            open += Depth(_tokens[_at++]);
        for (; Next.Kind != TokenKind.End; _at++)
        {
            bool isEnd = Next.Kind == TokenKind.NewLine || IsMark("}");
            // A } at depth 0 belongs to the surrounding block and stays for ReadBlock.
            if (open <= 0 && isEnd)
                return;
            open += Depth(Next);
        }

        static int Depth(Token token) => token switch
        {
            { Kind: TokenKind.Mark, Text: "{" } => 1,
            { Kind: TokenKind.Mark, Text: "}" } => -1,
            _ => 0,
        };
    }

    Statement ReadStatement()
    {
        var position = Next.Position;
        if (IsMark("{"))
            return ReadBlock();
        if (Next.Kind == TokenKind.Name)
            switch (Next.Text)
            {
                case "var": _at++; return ReadVariable(position);
                case "if": _at++; return ReadIf(position);
                case "while": _at++; return new WhileStatement(position, ReadExpression(), ReadBlock());
                case "for": _at++; return ReadFor(position);
                case "yield": _at++; return new YieldStatement(position);
                case "break" or "continue": return new BreakStatement(position, _tokens[_at++].Text == "continue");
                case "defer": _at++; return new DeferStatement(position, ReadBlock());
                case "paral" or "paral_all": return ReadParallel(position);
                case "return":
                    _at++;
                    var values = new List<Expression>();
                    if (Next.Kind is not (TokenKind.NewLine or TokenKind.End) && !IsMark("}") && !IsMark(";"))
                        do
                            values.Add(ReadExpression());
                        while (Take(","));
                    return new ReturnStatement(position, values);
            }
        var first = ReadExpression();
        // Several targets take a single expression on the right, as in a, b = f(). Without an
        // assignment, only one expression may stand here.
        var targets = new List<Expression> { first };
        while (Take(","))
            targets.Add(ReadExpression());
        if (Next is { Kind: TokenKind.Mark, Text: "=" or "+=" or "-=" or "*=" or "/=" })
            return new AssignStatement(position, targets, _tokens[_at++].Text, ReadExpression());
        return targets.Count == 1 ? new ExpressionStatement(position, first) : throw Wrong("= was expected");
    }

    VariableStatement ReadVariable(Position position)
    {
        var names = new List<string>();
        do
            names.Add(TakeName("a variable's name"));
        while (Take(","));
        var type = Take(":") ? ReadType() : null;
        return new(position, names, type, Take("=") ? ReadExpression() : null);
    }

    IfStatement ReadIf(Position position)
    {
        var (condition, then) = (ReadExpression(), ReadBlock());
        int before = _at;
        SkipLines();
        if (!TakeWord("else"))
        {
            // Goes back to directly behind the }. ReadBlock looks at the token before _at to see
            // that the statement ended with a block; with the line ends skipped, it would demand
            // another one.
            _at = before;
            return new(position, condition, then, null);
        }
        var at = Next.Position;
        return new(position, condition, then, TakeWord("if") ? ReadIf(at) : ReadBlock());
    }

    ForStatement ReadFor(Position position)
    {
        string name = TakeName("the loop's variable");
        string? second = Take(",") ? TakeName("the value's variable") : null;
        if (!TakeWord("in"))
            throw Wrong("in was expected");
        var source = ReadExpression();
        // for i in 0..5 gives the source 0 and the end 5; without .. the end is null and the
        // source is what is looped over.
        var end = Take("..") ? ReadExpression() : null;
        return new(position, name, second, source, end, ReadBlock());
    }

    ParallelStatement ReadParallel(Position position)
    {
        bool all = _tokens[_at++].Text == "paral_all";
        return new(position, all, ReadBlock().Body);
    }

    TypeNode ReadType()
    {
        var position = Next.Position;
        // []int is a list, and [bool]int is a map whose key type stands in the brackets. The item
        // type is read by the same method, so [][]int works, too.
        if (Take("["))
        {
            if (Take("]"))
                return new ArrayType(position, ReadType());
            var key = ReadType();
            Expect("]");
            return new MapType(position, key, ReadType());
        }
        bool waits = TakeWord("coro");
        if (TakeWord("func"))
        {
            // The result stands before the arguments, as in func int(bool). With ( directly after
            // func it is null, which ModuleCompiler resolves to Void.
            var result = IsMark("(") ? null : ReadType();
            Expect("(");
            var arguments = new List<TypeNode>();
            while (!Take(")"))
            {
                if (arguments.Count > 0)
                    Expect(",");
                arguments.Add(ReadType());
            }
            return new FunctionType(position, waits, result, arguments);
        }
        string name = TakeName("a type");
        while (Take("."))
            name += "." + TakeName("a type");
        return new NamedType(position, name);
    }

    Expression ReadExpression() => ReadBinary(0);

    Expression ReadBinary(int level)
    {
        if (level == Levels.Length)
            return ReadCast();
        var left = ReadBinary(level + 1);
        while (Next.Kind == TokenKind.Mark && Levels[level].Contains(Next.Text))
        {
            var token = _tokens[_at++];
            // An expression may go on in the next line after an operator, but not before one, as
            // the line end stops the loop.
            SkipLines();
            // The right side is read one level tighter and so leaves a second - to the loop: 10 -
            // 4 - 3 becomes (10 - 4) - 3 = 3.
            var right = ReadBinary(level + 1);
            left = token.Text == "+" ? new(token.Position, token.Text, AsPart(left), AsPart(right)) : new BinaryExpression(token.Position, token.Text, left, right);
        }
        return left;
    }

    /// <summary>
    /// Marks a text literal that is a direct operand of +. The mark goes on a copy; other operands
    /// pass unchanged.
    /// </summary>
    static Expression AsPart(Expression operand) => operand is TextLiteral text ? text with { IsPart = true } : operand;

    /// <summary>
    /// Casts bind tighter than the operators in Levels and looser than a sign: a + b as T casts b
    /// alone, and -x as T casts -x.
    /// </summary>
    Expression ReadCast()
    {
        var operand = ReadUnary();
        while (Next is { Kind: TokenKind.Name, Text: "as" or "is" } or { Kind: TokenKind.Mark, Text: "as!" })
        {
            var token = _tokens[_at++];
            operand = new CastExpression(token.Position, token.Text, operand, ReadType());
        }
        return operand;
    }

    Expression ReadUnary()
    {
        var token = Next;
        if (token is { Kind: TokenKind.Mark, Text: "!" or "-" })
        {
            _at++;
            // Calls itself again for !!x. Members are read before the sign is applied, so -a.b
            // negates a.b.
            return new UnaryExpression(token.Position, token.Text, ReadUnary());
        }
        return ReadMembers(ReadPrimary());
    }

    /// <summary>
    /// Wraps the subject from the inside out: a.b(1)[2] is an index of a call of a member. Line
    /// ends are not skipped, so a ( or [ on the next line does not continue the expression.
    /// </summary>
    Expression ReadMembers(Expression subject)
    {
        while (true)
        {
            var position = Next.Position;
            if (Take("."))
                subject = new MemberExpression(position, subject, TakeName("a member"));
            else if (Take("("))
                subject = new CallExpression(position, subject, ReadList(")"));
            else if (Take("["))
            {
                subject = new IndexExpression(position, subject, ReadExpression());
                Expect("]");
            }
            else
                return subject;
        }
    }

    /// <param name="first">An item that was read already, or null.</param>
    List<Expression> ReadList(string end, Expression? first = null)
    {
        var items = new List<Expression>();
        if (first != null)
            items.Add(first);
        SkipLines();
        while (!Take(end))
        {
            if (items.Count > 0)
            {
                Expect(",");
                SkipLines();
            }
            items.Add(ReadExpression());
            SkipLines();
        }
        return items;
    }

    Expression ReadPrimary()
    {
        var token = Next;
        _at++;
        switch (token.Kind)
        {
            case TokenKind.Number:
                // 2 and 2.0 have the same value, so the node also keeps whether a point was
                // written.
                return new NumberLiteral(token.Position, double.Parse(token.Text, CultureInfo.InvariantCulture), token.Text.Contains('.'));
            case TokenKind.Text:
                return new TextLiteral(token.Position, token.Text);
            case TokenKind.Name:
                return token.Text switch
                {
                    "true" or "false" => new BoolLiteral(token.Position, token.Text == "true"),
                    "null" => new NullLiteral(token.Position),
                    "new" => new NewExpression(token.Position, ReadType()),
                    "func" => new LambdaExpression(token.Position, ReadFunction(token.Position, "")),
                    _ => new NameExpression(token.Position, token.Text),
                };
            case TokenKind.Mark when token.Text == "(":
                SkipLines();
                var inner = ReadExpression();
                SkipLines();
                Expect(")");
                return inner;
            case TokenKind.Mark when token.Text == "[":
                return ReadLiteral(token.Position);
            default:
                // Steps back so that Wrong names the token at fault, and so that _at is valid
                // again if this was End.
                _at--;
                throw Wrong("a value was expected");
        }
    }

    /// <summary>Reads a list [a, b], a map ["x": 1] or an empty map [:].</summary>
    Expression ReadLiteral(Position position)
    {
        if (Take(":"))
        {
            Expect("]");
            return new MapLiteral(position, []);
        }
        SkipLines();
        if (Take("]"))
            return new ArrayLiteral(position, []);
        var first = ReadExpression();
        // The token after the first expression decides: a colon makes it the first key of a map,
        // otherwise it is the first item of a list.
        if (Take(":"))
        {
            var pairs = new List<(Expression, Expression)> { (first, ReadExpression()) };
            SkipLines();
            while (!Take("]"))
            {
                Expect(",");
                SkipLines();
                var key = ReadExpression();
                Expect(":");
                pairs.Add((key, ReadExpression()));
                SkipLines();
            }
            return new MapLiteral(position, pairs);
        }
        return new ArrayLiteral(position, ReadList("]", first));
    }

    /// <summary>
    /// Compares the kind, too, so a quoted "}" is not taken for a brace.
    /// </summary>
    bool IsMark(string mark) => Next.Kind == TokenKind.Mark && Next.Text == mark;

    bool Take(string mark)
    {
        if (!IsMark(mark))
            return false;
        _at++;
        return true;
    }

    bool TakeWord(string word)
    {
        if (Next.Kind != TokenKind.Name || Next.Text != word)
            return false;
        _at++;
        return true;
    }

    string TakeName(string what)
    {
        if (Next.Kind != TokenKind.Name)
            throw Wrong($"{what} was expected");
        return _tokens[_at++].Text;
    }

    void Expect(string mark)
    {
        if (!Take(mark))
            throw Wrong($"{mark} was expected");
    }

    void EndLine()
    {
        // Takes a ; but leaves a line end and End in place: the callers pass over the one with
        // SkipLines, and the other has to stop their loops.
        if (Next.Kind == TokenKind.NewLine || Take(";") || Next.Kind == TokenKind.End)
            return;
        throw Wrong("the line should end here");
    }

    void SkipLines()
    {
        while (Next.Kind == TokenKind.NewLine || Next is { Kind: TokenKind.Mark, Text: ";" })
            _at++;
    }

    Fault Wrong(string what)
    {
        // The text of these two kinds is "end of line" or "end of file", so a message reads: ) was
        // expected before the end of line.
        Report(Next.Position, Next.Kind is TokenKind.NewLine or TokenKind.End ? $"{what} before the {Next.Text}" : $"{what}, not \"{Next.Text}\"");
        return new();
    }

    void Report(Position position, string message) => _problems.Add(new(_file, position, message, position.Line <= _lines.Length ? _lines[position.Line - 1] : ""));
}
