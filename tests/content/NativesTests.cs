using System.Reflection;
using System.Text.RegularExpressions;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Content.Quill.Tests;

public partial class NativesTests
{
    static readonly string[] Manifest = ReadManifest();

    static string[] ReadManifest()
    {
        using var stream = typeof(Registration).Assembly.GetManifestResourceStream("natives.txt")!;
        return new StreamReader(stream).ReadToEnd().Split('\n');
    }

    /// <summary>Matches a function of natives.txt, such as "func IsNull(agent: ecs.Entity): bool".</summary>
    [GeneratedRegex(@"^(?<member>  )?func (?<name>[^(]+)\((?<arguments>.*?)\)(: (?<result>.*?))?(?<static> static)?( coro)?( in .*)?$")]
    private static partial Regex Function { get; }

    [Fact]
    public void Native_functions_have_the_order_and_the_arguments_of_natives_txt()
    {
        var types = Registration.Register();
        var lines = Manifest.Select(line => Function.Match(line.TrimEnd())).Where(match => match.Success).ToList();
        var numbered = lines.Where(match => !match.Groups["member"].Success || match.Groups["static"].Success).ToList();
        var functions = types.nfunc_index.index[8..];
        Assert.InRange(lines.Count(match => !match.Groups["member"].Success), 1145, int.MaxValue);
        Assert.Equal(numbered.Select(match => match.Groups["name"].Value), functions.Select(function => function.name));
        Assert.Equal(Enumerable.Range(8, functions.Count), functions.Select(function => function.scope_idx));
        foreach (var (line, function) in numbered.Zip(functions))
        {
            string arguments = line.Groups["arguments"].Value;
            Assert.True(arguments.Count(letter => letter == '?') == ((FuncSymbolNative)function).default_args_num, line.Value);
            Assert.True(Regex.Count(arguments, @"\w\??: ") == function.signature.arg_types.Count, line.Value);
        }
        var served = typeof(Registration).Assembly.GetTypes().Where(type => OwnerOf(type) == "")
            .SelectMany(type => type.GetMethods(BindingFlags.Public | BindingFlags.Static | BindingFlags.DeclaredOnly))
            .Where(method => method.GetCustomAttribute<NamedAttribute>() == null && method.GetCustomAttribute<NotForScriptsAttribute>() == null);
        Assert.Empty(served.Select(method => method.Name).Except(lines.Select(line => line.Groups["name"].Value)));
    }

    /// <summary>If the types in C# differ from natives.txt, scripts get null or 0 without any error.</summary>
    [Fact]
    public void Native_functions_have_the_argument_and_result_types_of_natives_txt()
    {
        var methods = typeof(Registration).Assembly.GetTypes().Where(type => OwnerOf(type) != null)
            .SelectMany(type => type.GetMethods().Where(method => method.GetCustomAttribute<NotForScriptsAttribute>() == null), (type, method) => (Name: OwnerOf(type) + method.Name, Method: method))
            .OrderByDescending(found => found.Method.IsStatic).ToLookup(found => found.Name, found => found.Method);
        var wrong = new List<string>();
        string owner = "";
        foreach (string text in Manifest)
        {
            if (text.StartsWith("class "))
                owner = text.Split(' ', ':')[1] + ".";
            if (Function.Match(text.TrimEnd()) is not { Success: true } line)
                continue;
            bool isMember = line.Groups["member"].Success;
            if (methods[(isMember ? owner : "") + line.Groups["name"].Value].FirstOrDefault() is not { } method)
                continue;
            bool getsObject = isMember && method.IsStatic && !line.Groups["static"].Success;     // the C# method gets the object as its first argument, which natives.txt does not list
            var types = method.GetParameters().Skip(getsObject ? 1 : 0).Select(parameter => parameter.ParameterType)
                .Where(type => type != typeof(VM) && type != typeof(VM.Frame) && type != typeof(NativeInfo)).Append(method.ReturnType);
            var listed = Regex.Matches(line.Groups["arguments"].Value, @"\w\??: (.+?)(?=, \w+\??: |$)").Select(match => match.Groups[1].Value).Append(line.Groups["result"].Value);
            if (types.Zip(listed).Any(pair => !Matches(pair.Second, Nullable.GetUnderlyingType(pair.First) ?? pair.First)))
                wrong.Add($"{owner} {line.Value} is implemented by {method}");
        }
        Assert.Empty(wrong);
    }

    /// <summary>Returns the prefix that a C# type's functions have in scripts, such as "Window." or "". Returns null if scripts cannot use the type.</summary>
    static string? OwnerOf(Type type)
    {
        if (type.GetCustomAttribute<NativesAttribute>() is { } natives)
            return natives.Type is { } name ? name + "." : "";
        if (type.GetCustomAttribute<ScriptTypeAttribute>() is { } script)
            return (script.Name ?? type.Name) + ".";
        return null;
    }

    /// <param name="name">A type in natives.txt, such as "int".</param>
    static bool Matches(string name, Type type)
    {
        if (type == typeof(Val) || type.IsAssignableTo(typeof(Coroutine)))
            return true;
        return name switch
        {
            "" => type == typeof(void) || type == typeof(Routine),
            "bool" => type == typeof(bool),
            "string" => type == typeof(string),
            "int" or "float" => type.IsEnum || (type.IsPrimitive && type != typeof(bool)),
            "Vector2" or "Vector3" or "Quaternion" or "Color" => type.Name == name,
            "ecs.Entity" => type == typeof(Entity),
            _ => type == typeof(int) || !(type.IsPrimitive || type == typeof(string) || type == typeof(void)),
        };
    }

    /// <summary>Returns an example value of a type as script code, such as 7 for "int". Returns null for types without an example.</summary>
    static string? ValueFor(Types types, string type) => type switch
    {
        "int" => "7",
        "float" => "0.5",
        "bool" => "true",
        "string" => "\"a\"",
        "ecs.Entity" => "other",
        "Vector2" => "NewVector2(1, 2)",
        "Vector3" => "NewVector3(1, 2, 3)",
        "Quaternion" => "NewQuaternion(0, 90, 0)",
        "Color" => "NewColor(1, 0, 1, 0.5)",
        _ when type.StartsWith("Enum") => $"{type}.{((EnumSymbolNative)types.ResolveNamedByPath(type)!).members[1].name}",
        _ when type.StartsWith("Conf") || type.StartsWith("Proto") => "new " + type,
        _ => null,
    };

    /// <summary>Generates a script that creates, changes and removes each component in natives.txt.</summary>
    [Fact]
    public void Every_component_can_be_used_from_scripts()
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var types = Registration.Register();
        var functions = Manifest.Select(line => Function.Match(line.TrimEnd())).Where(match => match.Success && !match.Groups["member"].Success).ToList();
        var families = functions.Select(match => match.Groups["name"].Value).Where(name => name.EndsWith("_Exists")).Select(name => name[..^7]).ToList();
        Assert.Equal(146, families.Count);
        var text = new System.Text.StringBuilder("func Check(right: bool, what: string) { if !right { Throw(what) } }\n");
        foreach (string family in families)
        {
            text.Append($"func {family}(e: ecs.Entity, other: ecs.Entity) {{\n  Check(!{family}_Exists(e), \"{family} exists before it is created\")\n  {family}_Ensure(e)\n  Check({family}_Exists(e), \"{family} does not exist after it was created\")\n");
            foreach (var function in functions.Where(match => match.Groups["name"].Value.StartsWith(family + "_") && match.Groups["arguments"].Value.StartsWith("e: ecs.Entity, v?: ")))
            {
                string name = function.Groups["name"].Value, type = function.Groups["result"].Value;
                // These components need an object in the scene, and this entity has none.
                if (family is "TRS" or "RB" or "DTPathFollower")
                    continue;
                if (ValueFor(types, type) is not { } value)
                    continue;
                string equal = type switch
                {
                    "Quaternion" => "a.y == b.y && a.w == b.w",
                    "Vector2" => "a.x == b.x && a.y == b.y",
                    _ when name == "MovementInputComponent_axis" => "a.x == b.x && a.y == b.y",
                    _ => "a == b",
                };
                text.Append($"  {{ var a = {value}\n    var b = {name}(e, a)\n    Check({equal}, \"{name} does not return the value that was set\")\n    b = {name}(e)\n    Check({equal}, \"{name} does not keep its value\") }}\n");
            }
            text.Append($"  {family}_Del(e)\n  Check(!{family}_Exists(e), \"{family} exists after it was removed\")\n}}\n");
        }
        var (modules, problems) = Compiler.Compile(types, [("m.quill", text.ToString())]);
        Assert.True(problems.Count == 0, string.Join("\n", problems));
        var vm = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        Assert.True(vm.LoadModule("m"));
        var world = new EntityWorld();
        foreach (string family in families)
        {
            var entity = world.NewEntity();
            entity.Add<Holder>();
            vm.TryFindFuncAddr("m." + family, out var address);
            Assert.False(vm.Tick(vm.Start(address, default, entity.ToVal(vm), world.NewEntity().ToVal(vm))));
        }
    }

    struct Holder;

    [Fact]
    public void Calls_of_native_functions_allocate_no_memory()
    {
        using var host = new Host(new() { Content = new MemoryContent() });
        var types = Registration.Register();
        var (modules, problems) = Compiler.Compile(types, [("m.quill", """
            func F(e: ecs.Entity) {
              while true {
                var v = NewVector3(1, 2, 3)
                MovementLinear_dir(e, v)
                Health_Current(e, Health_Current(e) + MovementLinear_dir(e).y)
                yield
              }
            }
            """)]);
        Assert.Empty(problems);
        var vm = new VM(types, new ModuleLoader(types, ModuleLoader.Pack(modules)));
        vm.LoadModule("m");
        vm.TryFindFuncAddr("m.F", out var address);
        var entity = new EntityWorld().NewEntity();
        var fiber = vm.Start(address, default, entity.ToVal(vm));
        for (int i = 0; i < 200; i++)
            vm.Tick(fiber);
        // Other tests that run at the same time can disturb the measurement, so only the lowest of five results counts.
        long least = long.MaxValue;
        for (int round = 0; round < 5; round++)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < 200; i++)
                vm.Tick(fiber);
            least = Math.Min(least, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        Assert.Equal(0, least);
        Assert.Equal(2400, entity.Get<ecs.Health>().Current);
    }
}
