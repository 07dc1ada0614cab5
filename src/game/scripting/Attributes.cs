// How to give scripts a function of the game:
//   1. Its line stands in natives.txt, with its arguments and their types.
//   2. Write a public static method of the same name in a class marked [Natives]:
//
//          [Natives]
//          static class SoundNatives
//          {
//              public static void Sound_Play(string name) => Sound.Play(name);
//          }
//
//   That is all: the code that moves arguments and results is generated. A VM, VM.Frame or NativeInfo among the parameters is
//   filled in. A default value makes an argument one that may be left out. Several results are a tuple. What takes several ticks
//   returns a Coroutine from CoroutinePool.New; Waits.cs has the usual kinds. Whoever keeps a Val, ValList or FuncPtr beyond the
//   call retains it.
//   3. Members of a script class: [ScriptType] on the C# class itself, or [Natives("Class")] on static methods that get the object
//   first. Fields and methods of components (structs of the namespace ecs) need nothing: they are found by their names.
// A line that nothing serves, or that has other arguments than the method, stops the start; the error says what is wanted.
namespace Korvel.Vosk.Bindings;

/// <summary>Its public methods are natives; with a name, members of that script class, whose object comes first.</summary>
[AttributeUsage(AttributeTargets.Class)]
public sealed class NativesAttribute(string? type = null) : Attribute
{
    public string? Type { get; } = type;
}

/// <summary>A class that scripts know; its public members are theirs too, as far as natives.txt lists them.</summary>
[AttributeUsage(AttributeTargets.Class | AttributeTargets.Struct)]
public sealed class ScriptTypeAttribute(string? name = null) : Attribute
{
    public string? Name { get; } = name;
}

/// <summary>Names that C# cannot write, such as operators; one method can serve several.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class NamedAttribute(params string[] names) : Attribute
{
    public string[] Names { get; } = names;
}

/// <summary>A component that scripts can hold on to: NAME_Ref gives an object whose fields are the component's own.</summary>
[AttributeUsage(AttributeTargets.Struct)]
public sealed class ReferableAttribute : Attribute;

[AttributeUsage(AttributeTargets.Method | AttributeTargets.Field | AttributeTargets.Property)]
public sealed class NotForScriptsAttribute : Attribute;
