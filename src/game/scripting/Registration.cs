// Reads natives.txt, and makes its types and functions available to scripts.
using System.Reflection;
using quill;

namespace Korvel.Vosk.Bindings;

public sealed class Registration
{
    static readonly Origin Here = new("natives.txt", 0);

    readonly Types _types;
    readonly NativeTable _natives = new();
    readonly List<ClassSymbolNative> _classes = [];
    readonly HashSet<string> _registered = [];

    /// <summary>The names of types that the file uses, each with the number of the first line that uses it.</summary>
    readonly Dictionary<string, int> _usedTypes = [];
    int _line;

    Registration(Types types) => _types = types;

    /// <summary>Returns the table of all types and functions that scripts can use.</summary>
    public static Types Register()
    {
        var types = new Types();
        new Registration(types).Read(ReadManifest());
        return types;
    }

    static string[] ReadManifest()
    {
        using var stream = Assembly.GetExecutingAssembly().GetManifestResourceStream("natives.txt")!;
        return new StreamReader(stream).ReadToEnd().Split('\n');
    }

    void Read(string[] lines)
    {
        foreach (string line in lines)
            if (line.StartsWith("record ", StringComparison.Ordinal))
                _registered.Add(line[7..].Trim());
        ClassSymbolNative? open = null;
        foreach (string raw in lines)
        {
            _line++;
            string line = raw.Split('#')[0].TrimEnd();
            if (line.Length == 0)
                continue;
            try
            {
                if (line[0] == ' ')
                    DefineMember(open!, line.Trim());
                else
                    open = DefineLine(line);
            }
            catch (Exception failure) when (failure is not SymbolError { symbol: null })
            {
                throw new InvalidOperationException($"natives.txt:{_line}: {failure.Message}", failure);
            }
        }
        foreach (var type in _classes)
            type.Setup();
        _usedTypes.Remove("EnumSide");          // not a script type: scripts pass it as a number
        foreach (var (name, line) in _usedTypes)
            if (_types.T(name).Get() == null)
                throw new InvalidOperationException($"natives.txt:{line}: Type '{name}' not resolved");
    }

    ClassSymbolNative? DefineLine(string line)
    {
        string kind = line.Split(' ')[0], rest = line[kind.Length..].Trim();
        switch (kind)
        {
            case "group":
                return null;
            case "enum":
                DefineEnum(rest);
                return null;
            case "record":
                DefineRecord(rest);
                return null;
            case "list":
                DefineList(rest);
                return null;
            case "class":
                return DefineClass(rest);
            case "func":
                var function = MakeFunction(rest, "", out var scope);
                scope.Define(function);
                return null;
            default:
                throw new FormatException($"\"{kind}\" is no known kind of line");
        }
    }

    void DefineEnum(string text)
    {
        string[] words = text.Split(' ');
        var native = AutogenBundle.Enum(words[0]);
        var symbol = new EnumSymbolNative(Here, words[0], native);
        _types.ns.Define(symbol);
        if (words.Length > 1)
            foreach (string item in words[1..])
                symbol.Define(new EnumItemSymbol(Here, item.Split('=')[0], int.Parse(item.Split('=')[1])));
        else
            foreach (var item in (native ?? throw new FormatException($"the schema has no enumeration {words[0]}")).GetFields(BindingFlags.Public | BindingFlags.Static))
                symbol.Define(new EnumItemSymbol(Here, item.Name, Convert.ToInt32(item.GetRawConstantValue())));
    }

    /// <summary>Defines a record, including the fields of its base record.</summary>
    void DefineRecord(string name)
    {
        var record = AutogenBundle.Type(name) ?? throw new FormatException($"the schema has no record {name}");
        var symbol = new ClassSymbolNative(Here, name, (_, result, type) => result.SetObj(record.Create(), type), record.Type);
        bool hasBase = _registered.Contains(record.BaseName);
        if (hasBase)
            symbol.proxy_super_class = _types.T(record.BaseName);
        _types.ns.Define(symbol);
        foreach (var field in hasBase ? record.OwnFields : record.Fields)
            symbol.Define(MakeRecordField(field, TypeNameOf(field)));
        _classes.Add(symbol);
    }

    static string TypeNameOf(RecordField field) => field.IsList ? "List_" + field.TypeName : field.Kind switch
    {
        FieldKind.Bool => "bool",
        FieldKind.Float or FieldKind.Double => "float",
        FieldKind.String => "string",
        FieldKind.Enum or FieldKind.Record => field.TypeName,
        _ => "int",
    };

    FieldSymbol MakeRecordField(RecordField field, string type)
    {
        var info = new NativeInfo(field.Name, _types.T(type));
        FieldGetter get;
        FieldSetter? set = null;
        if (field.GetNumber is { } getNumber)
        {
            bool isFloat = field.Kind is FieldKind.Float or FieldKind.Double, isBool = field.Kind == FieldKind.Bool;
            get = (_, ctx, result, _) =>
            {
                double number = getNumber(Owner(ctx));
                if (isFloat)
                    result.SetFlt(number);
                else if (isBool)
                    result.SetBool(number != 0);
                else
                    result.SetInt(number);
            };
            if (isBool)
                set = (_, ctx, value, _) => field.SetNumber!(Owner(ctx), value.bval ? 1 : 0);
            else
                set = (_, ctx, value, _) => field.SetNumber!(Owner(ctx), value.num);
        }
        else if (field.Kind == FieldKind.String && !field.IsList)
        {
            get = (_, ctx, result, _) => result.SetStr((string?)field.GetObject!(Owner(ctx)));
            set = (_, ctx, value, _) => field.SetObject!(Owner(ctx), value.str);
        }
        else
        {
            get = (_, ctx, result, _) => result.SetObj(field.GetObject!(Owner(ctx)), info.Result);
            if (!field.IsList)
                set = (_, ctx, value, _) => field.SetObject!(Owner(ctx), value.obj);
        }
        return new FieldSymbol(Here, field.Name, _types.T(type), get, set);
    }

    static object Owner(Val ctx) => ctx.obj ?? throw new NullReferenceException($"A member of {ctx.type?.GetName()} was used on null");

    void DefineList(string text)
    {
        string[] words = text.Split(' ');
        string element = words[2] is "uint32" or "int32" ? "int" : words[2];
        var listType = typeof(List<>).MakeGenericType(words[2] switch
        {
            "uint32" => typeof(uint),
            "int32" => typeof(int),
            "string" => typeof(string),
            var name => AutogenBundle.Type(name)?.Type ?? AutogenBundle.Enum(name)!,
        });
        var symbol = new ClassSymbolNative(Here, words[0], null, listType);
        var info = new NativeInfo(words[0], _types.T(element));
        _types.ns.Define(symbol);
        symbol.Define(new FieldSymbol(Here, "Count", Types.Int, static (_, ctx, result, _) => result.SetInt(((System.Collections.IList)Owner(ctx)).Count), null));
        symbol.Define(new FuncSymbolNative(Here, "At", _types.T(element), (VM.Frame frame, ValStack stack, FuncArgsInfo _, ref BHS _) =>
        {
            int index = Numbers.ToInt32(stack.PopRelease().num);
            var list = (System.Collections.IList)Owner(stack.PopRelease());
            if (!listType.IsInstanceOfType(list))
                throw new InvalidCastException($"A {words[0]} was expected, not a {list.GetType()}");
            if ((uint)index >= (uint)list.Count)
                throw new IndexOutOfRangeException($"Index {index} of a list of {list.Count}");
            var result = info.New(frame, stack);
            switch (list[index])
            {
                case uint number: result.SetInt(number); break;
                case int number: result.SetInt(number); break;
                case string part: result.SetStr(part); break;
                case Enum item: result.SetInt(Convert.ToInt32(item)); break;
                case var record: result.SetObj(record, info.Result); break;
            }
            return null;
        }, new FuncArgSymbol("idx", Types.Int)));
        _classes.Add(symbol);
    }

    ClassSymbolNative DefineClass(string text)
    {
        bool canMake = text.EndsWith(" new", StringComparison.Ordinal);
        if (canMake)
            text = text[..^4];
        var scope = TakeNamespace(ref text);
        string[] parts = text.Split(':');
        string name = parts[0].Trim();
        var native = ScriptTypes.Find(name);
        ClassCreator? creator = null;
        if (canMake && name is "Vector2" or "Vector3" or "Quaternion" or "Color")          // scripts store these types without a C# object
            creator = static (_, result, type) => { result.Reset(); result.type = type; };
        else if (canMake)
        {
            bool hasConstructor = native is { IsValueType: true } || native?.GetConstructor([]) != null;
            if (!hasConstructor)
                throw new InvalidOperationException($"scripts cannot make a {name}: no C# class of that name has a constructor without arguments");
            creator = (_, result, type) => result.SetObj(Activator.CreateInstance(native!), type);
        }
        var symbol = new ClassSymbolNative(Here, name, creator, name == "Entity" ? typeof(EntityWorld) : native);
        if (parts.Length > 1)
            symbol.proxy_super_class = _types.T(parts[1].Trim());
        scope.Define(symbol);
        _classes.Add(symbol);
        return symbol;
    }

    void DefineMember(ClassSymbolNative type, string text)
    {
        if (text.StartsWith("func ", StringComparison.Ordinal))
        {
            type.Define(MakeFunction(text[5..], type.name + ".", out _));
            return;
        }
        bool isReadOnly = text.EndsWith(" readonly", StringComparison.Ordinal);
        if (isReadOnly)
            text = text[..^9];
        string[] parts = text.Split(':', 2);
        var fieldType = ReadType(parts[1].Trim());
        var info = new NativeInfo(type.name + "." + parts[0], fieldType);
        var (get, set) = _natives.BindField(info.Name, isReadOnly, info);
        type.Define(new FieldSymbol(Here, parts[0], fieldType, get, set));
    }

    /// <summary>Parses a line such as "Name(arg: Type, optional?: Type): Result coro".</summary>
    FuncSymbolNative MakeFunction(string text, string owner, out Namespace scope)
    {
        scope = TakeNamespace(ref text);
        var attributes = FuncAttrib.None;
        if (TakeMark(ref text, " static"))
            attributes |= FuncAttrib.Static;
        if (TakeMark(ref text, " coro"))
            attributes |= FuncAttrib.Coro;
        int open = text.IndexOf('('), close = MatchingBracket(text, open);
        string name = text[..open], result = text[(close + 1)..].TrimStart(':', ' ');
        var arguments = new List<FuncArgSymbol>();
        int optional = 0;
        foreach (string argument in SplitTop(text[(open + 1)..close]))
        {
            int colon = argument.IndexOf(':');
            string argumentName = argument[..colon].Trim();
            if (argumentName.EndsWith('?'))
                optional++;
            arguments.Add(new FuncArgSymbol(argumentName.TrimEnd('?'), ReadType(argument[(colon + 1)..].Trim())));
        }
        var resultType = ReadType(result.Length == 0 ? "void" : result);
        var info = new NativeInfo(owner + name, resultType);
        int withObject = arguments.Count + (owner.Length > 0 && !attributes.HasFlag(FuncAttrib.Static) ? 1 : 0);
        return new FuncSymbolNative(Here, name, attributes, resultType, optional, _natives.Bind(info.Name, withObject, optional, info), arguments);
    }

    Namespace TakeNamespace(ref string text)
    {
        int at = text.LastIndexOf(" in ", StringComparison.Ordinal);
        if (at < 0)
            return _types.ns;
        string path = text[(at + 4)..];
        text = text[..at];
        return path.Split('.').Aggregate(_types.ns, static (scope, name) => scope.Nest(name));
    }

    Proxy<IType> ReadType(string text)
    {
        if (text.StartsWith("[]", StringComparison.Ordinal))
            return _types.TArr(ReadType(text[2..]));
        if (text[0] == '(')
            return _types.Tuple([.. SplitTop(text[1..^1]).Select(ReadType)]);
        bool waits = text.StartsWith("coro ", StringComparison.Ordinal);
        string plain = waits ? text[5..] : text;
        if (plain.StartsWith("func ", StringComparison.Ordinal))
        {
            int open = plain.IndexOf('(');
            return _types.TFunc(waits, ReadType(plain[5..open]), [.. SplitTop(plain[(open + 1)..^1]).Select(ReadType)]);
        }
        _usedTypes.TryAdd(text, _line);
        return _types.T(text);
    }

    static bool TakeMark(ref string text, string mark)
    {
        if (!text.EndsWith(mark, StringComparison.Ordinal))
            return false;
        text = text[..^mark.Length];
        return true;
    }

    static int MatchingBracket(string text, int open)
    {
        int depth = 0;
        for (int i = open; ; i++)
        {
            depth += DepthOf(text[i]);
            if (text[i] == ')' && depth == 0)
                return i;
        }
    }

    static IEnumerable<string> SplitTop(string text)
    {
        int depth = 0, start = 0;
        for (int i = 0; i < text.Length; i++)
        {
            depth += DepthOf(text[i]);
            if (text[i] != ',' || depth > 0)
                continue;
            yield return text[start..i].Trim();
            start = i + 1;
        }
        if (text.Trim().Length > 0)
            yield return text[start..].Trim();
    }

    static int DepthOf(char bracket) => bracket switch { '(' => 1, ')' => -1, _ => 0 };
}

/// <summary>Finds the C# class for a class name in natives.txt.</summary>
static class ScriptTypes
{
    static readonly Lazy<Dictionary<string, Type>> Known = new(static () => Assembly.GetExecutingAssembly().GetTypes()
        .Select(type => (Type: type, Mark: type.GetCustomAttribute<ScriptTypeAttribute>()))
        .Where(found => found.Mark != null)
        .Append((Type: typeof(NavAgent), Mark: new("NavMeshAgent")))        // [ScriptType] belongs to the game, so it cannot mark this engine class
        .ToDictionary(found => found.Mark!.Name ?? found.Type.Name, found => found.Type));

    public static Type? Find(string name) => Known.Value.GetValueOrDefault(name);
}
