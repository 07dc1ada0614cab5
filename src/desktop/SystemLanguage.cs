using System.Runtime.InteropServices;

namespace Korvel.Desktop;

/// <summary>The language of the operating system. The game asks for it itself, because InvariantGlobalization hides it from .NET.</summary>
static unsafe partial class SystemLanguage
{
    /// <summary>Shows all texts in the language of the operating system, if the game has it.</summary>
    public static void Use()
    {
        string language = Find();
        if (Localization.Current.Languages.Contains(language))
            Localization.Current.Language = language;
    }

    /// <summary>Returns a code such as "de", or "" if no language is set.</summary>
    internal static string Find()
    {
        string?[] names = OperatingSystem.IsWindows() ? [NameOnWindows()]
            : [.. new[] { "LC_ALL", "LC_MESSAGES", "LANG" }.Select(Environment.GetEnvironmentVariable)];
        string name = Array.Find(names, static name => !string.IsNullOrEmpty(name)) ?? "";
        return name.Split('_', '-', '.', '@')[0];
    }

    /// <summary>Returns a name such as "de-AT".</summary>
    static string NameOnWindows()
    {
        const int Longest = 85;
        char* name = stackalloc char[Longest];
        name[0] = '\0';
        LCIDToLocaleName(GetUserDefaultUILanguage(), name, Longest, 0);
        return new string(name);
    }

    [LibraryImport("kernel32")] private static partial ushort GetUserDefaultUILanguage();
    [LibraryImport("kernel32")] private static partial int LCIDToLocaleName(uint number, char* name, int length, uint options);
}
