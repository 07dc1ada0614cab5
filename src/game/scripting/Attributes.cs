// How to add a native function, which is a C# function that scripts can call:
//   1. Add its name, arguments and types to the end of natives.txt.
//   2. Write a public static method of the same name in a class marked [Natives]:
//
//          [Natives]
//          static class SoundNatives
//          {
//              public static void Sound_Play(string name) => Sound.Play(name);
//          }
//
// The build generates the code that converts arguments and results.
//   - Parameters of the types VM, VM.Frame and NativeInfo are filled in automatically. Scripts do not pass them.
//   - A parameter with a default value is optional. A tuple returns several results.
//   - A function that can wait for several frames returns a Coroutine from CoroutinePool.New. Waits.cs has classes for common cases.
//   - Retain a Val, ValList or FuncPtr if you keep it after the call.
//
// How to add a field or method to a script class:
//   1. Add a line for it to natives.txt, at the end of its class.
//   2. Do one of the following:
//        - Write a public member of the same name in the C# class, and mark the C# class [ScriptType].
//        - Write a static method of the same name in a class marked [Natives("Class")]. The method gets the object as its first argument.
// Components (structs in the namespace ecs) need no mark. Their fields and methods need only a line in natives.txt.
//
// If a line of natives.txt and its method do not match, the game does not start, and the error says what is expected.
namespace Korvel.Vosk.Bindings;

/// <summary>Marks a class whose public methods are native functions. [Natives("Vector2")] makes them members of the script class Vector2.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class NativesAttribute(string? type = null) : Attribute
{
    public string? Type { get; } = type;
}

/// <summary>Marks a class that scripts can use. Scripts see only the members that natives.txt lists.</summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class ScriptTypeAttribute(string? name = null) : Attribute
{
    public string? Name { get; } = name;
}

/// <summary>Marks a native function that has another name in scripts, such as "+".</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class NamedAttribute(params string[] names) : Attribute
{
    public string[] Names { get; } = names;
}

/// <summary>Marks a component to which scripts can keep a reference.</summary>
[AttributeUsage(AttributeTargets.Struct)]
public sealed class ReferableAttribute : Attribute;

/// <summary>Marks a component that has no effect, because its system does not run yet. The build warns of scripts that use it.</summary>
[AttributeUsage(AttributeTargets.Struct)]
public sealed class NotInUseAttribute : Attribute;

[AttributeUsage(AttributeTargets.Method | AttributeTargets.Field | AttributeTargets.Property)]
public sealed class NotForScriptsAttribute : Attribute;
