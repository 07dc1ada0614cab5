using System.Text.RegularExpressions;
using Korvel.Engine;

namespace Korvel.Content;

/// <summary>Finds common mistakes in shaders, such as unknown names, without compiling them.</summary>
sealed partial class ShaderCheck
{
    const string Types = "void bool int uint float vec2 vec3 vec4 bvec2 bvec3 bvec4 ivec2 ivec3 ivec4 uvec2 uvec3 uvec4 mat2 mat3 mat4 sampler2D sampler2DShadow samplerCube sampler3D";
    const string Before = "in out inout uniform const flat smooth layout highp mediump lowp return else if for while do break continue discard true false struct switch case default";
    const string Given = """
        radians degrees sin cos tan asin acos atan sinh cosh tanh pow exp log exp2 log2 sqrt inversesqrt abs sign floor trunc round roundEven ceil fract mod modf min max
        clamp mix step smoothstep isnan isinf length distance dot cross normalize faceforward reflect refract matrixCompMult outerProduct transpose determinant inverse
        lessThan lessThanEqual greaterThan greaterThanEqual equal notEqual any all not textureSize texture textureProj textureLod textureOffset texelFetch textureGrad
        dFdx dFdy fwidth floatBitsToInt intBitsToFloat gl_Position gl_PointSize gl_VertexID gl_InstanceID gl_FragCoord gl_FrontFacing gl_PointCoord gl_FragDepth location
        """;

    static readonly HashSet<string> TypeNames = Words(Types), Keywords = Words(Before), Known = Words($"{Types} {Before} {Given}");

    readonly record struct Token(string Text, int Line)
    {
        public bool IsName => char.IsLetter(Text[0]) || Text[0] == '_';

        public bool IsNumber => Text is [>= '0' and <= '9', ..] or ['.', _, ..];

        public bool IsVariable => IsName && !Keywords.Contains(Text) && !TypeNames.Contains(Text);

        public bool IsOperand => IsVariable || IsNumber;
    }

    readonly string _file;
    readonly List<Token> _tokens = [];
    readonly HashSet<string> _declared = [];

    ShaderCheck(string file)
    {
        _file = file;
        int line = 0;
        string code = Comment().Replace(Resources.Content.ReadText(file), LineBreaksOf);       // keeps the line breaks, so that faults get the right line
        foreach (string text in code.Split('\n'))
        {
            line++;
            if (!text.TrimStart().StartsWith('#'))
                _tokens.AddRange(Piece().Matches(text).Select(piece => new Token(piece.Value, line)));
            else if (Definition().Match(text) is { Success: true } definition)
                _declared.Add(definition.Groups[1].Value);
        }

        static string LineBreaksOf(Match comment) => new('\n', comment.Value.Count(letter => letter == '\n'));
    }

    public static void Run(Problems problems)
    {
        foreach (string file in Resources.Content.Files.Where(file => file.StartsWith("shaders/", StringComparison.Ordinal) && file.EndsWith(".frag", StringComparison.Ordinal)))
            problems.Try(file, () =>
            {
                string first = Path.ChangeExtension(file, "vert");
                if (!Resources.Content.Has(first))
                    throw new ContentException($"{file}:1: it needs a {first}");
                var given = new ShaderCheck(first).Check("out");
                foreach (var (name, line) in new ShaderCheck(file).Check("in"))
                    if (!given.ContainsKey(name))
                        throw new ContentException($"{file}:{line}: {first} has no output \"{name}\"");
            });
    }

    /// <summary>Checks the whole file. Returns the inputs or the outputs of the shader, with their lines.</summary>
    /// <param name="direction">"in" to return the inputs, "out" to return the outputs.</param>
    Dictionary<string, int> Check(string direction)
    {
        var passed = new Dictionary<string, int>();
        for (int i = 0; i < _tokens.Count; i++)
            if (TypeNames.Contains(_tokens[i].Text) && At(i + 1) is { IsName: true })
                Declare(i + 1, At(i - 1)?.Text == direction ? passed : null);

        var open = new Stack<(Token Bracket, bool IsHead)>();
        bool isAfterHead = false;       // true after the condition of an if or a loop, which needs no semicolon
        for (int i = 0; i < _tokens.Count; i++)
        {
            var token = _tokens[i];
            var before = At(i - 1);
            CheckName(token, before);
            if (!isAfterHead)
                CheckSemicolon(token, before);
            isAfterHead = false;
            if (token.Text is "(" or "[" or "{")
                open.Push((token, before?.Text is "if" or "for" or "while" or "layout"));
            else if (token.Text is ")" or "]" or "}")
                isAfterHead = Close(token, open).IsHead;
        }
        if (open.TryPop(out var left))
            throw Wrong(left.Bracket, $"this {left.Bracket.Text} is never closed");
        return passed;
    }

    void CheckName(Token token, Token? before)
    {
        bool isMember = before?.Text == ".";
        bool isKnown = Known.Contains(token.Text) || _declared.Contains(token.Text);
        if (token.IsName && !isMember && !isKnown)
            throw Wrong(token, $"there is no \"{token.Text}\"");
    }

    /// <summary>Finds two values without an operator or a semicolon between them.</summary>
    void CheckSemicolon(Token token, Token? before)
    {
        bool endsValue = before is { IsOperand: true } or { Text: ")" or "]" };
        bool isWord = token.IsName && token.Text != "in";
        if (endsValue && (isWord || token.IsOperand))
            throw Wrong(before!.Value, $"something is missing after \"{before.Value.Text}\", perhaps a semicolon");
    }

    (Token Bracket, bool IsHead) Close(Token token, Stack<(Token Bracket, bool IsHead)> open)
    {
        if (!open.TryPop(out var opened))
            throw Wrong(token, $"this {token.Text} closes nothing");
        if ("([{".IndexOf(opened.Bracket.Text[0]) != ")]}".IndexOf(token.Text[0]))
            throw Wrong(opened.Bracket, $"this {opened.Bracket.Text} is never closed");
        return opened;
    }

    /// <summary>Remembers the names in a declaration, such as: float a, b = f(c), d;</summary>
    void Declare(int at, Dictionary<string, int>? passed)
    {
        while (At(at) is { IsVariable: true } name)
        {
            _declared.Add(name.Text);
            passed?.TryAdd(name.Text, name.Line);
            at = EndOfValue(at + 1);
            if (At(at)?.Text != ",")
                return;
            at++;
        }
    }

    /// <summary>Returns the index of the first token after a value.</summary>
    int EndOfValue(int at)
    {
        int depth = 0;
        for (; At(at) is { } token; at++)
        {
            if (depth <= 0 && token.Text is "," or ";" or ")" or "{")
                break;
            depth += token.Text switch { "(" or "[" => 1, ")" or "]" => -1, _ => 0 };
        }
        return at;
    }

    Token? At(int index) => index >= 0 && index < _tokens.Count ? _tokens[index] : null;

    ContentException Wrong(Token token, string what) => new($"{_file}:{token.Line}: {what}");

    static HashSet<string> Words(string text) => [.. text.Split((char[]?)null, StringSplitOptions.RemoveEmptyEntries)];

    [GeneratedRegex(@"//[^\n]*|/\*.*?\*/", RegexOptions.Singleline)]
    private static partial Regex Comment();

    [GeneratedRegex(@"[A-Za-z_]\w*|\d[\w.]*|\.\d\w*|\S")]
    private static partial Regex Piece();

    [GeneratedRegex(@"#\s*define\s+(\w+)")]
    private static partial Regex Definition();
}
