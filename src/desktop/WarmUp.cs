// A method is compiled when it is first called. In a fight that is hundreds at once, at the first kill above all, and the picture
// stands still for it. So another thread compiles the game's own methods while the loading screen is seen; it takes half a second.
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Korvel.Desktop;

static class WarmUp
{
    const BindingFlags Own = BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.Instance | BindingFlags.Static | BindingFlags.DeclaredOnly;
    static readonly string[] Assemblies = ["Jitter2", "Game", "Core", "Engine", "Script", "Data", "Vosk", "Base"];

    public static void Begin() => new Thread(Run) { IsBackground = true, Priority = ThreadPriority.Lowest }.Start();

    static void Run()
    {
        foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies())
            if (Assemblies.Contains(assembly.GetName().Name))
                foreach (var type in assembly.GetTypes())
                    if (!type.ContainsGenericParameters)
                        foreach (var method in type.GetMethods(Own).Concat<MethodBase>(type.GetConstructors(Own)))
                            Prepare(method);
    }

    static void Prepare(MethodBase method)
    {
        if (method.IsAbstract || method.ContainsGenericParameters)
            return;
        try
        {
            RuntimeHelpers.PrepareMethod(method.MethodHandle);
        }
        catch (Exception)
        {
            // What cannot be compiled here is compiled when it is called, or never.
        }
    }
}
