using System.Security.Cryptography;
using System.Text;
using Korvel.Content.Quill;
using Korvel.Engine;
using Korvel.Vosk.Bindings;
using quill;

namespace Korvel.Content;

/// <summary>Compiles design data and scripts into the files that the game loads.</summary>
public static class Packing
{
    const string Records = "bytes/ext_config/configs/packed_bundle.bytes", Scripts = "bytes/ext_config/quill.bytes";

    /// <summary>Runs a step of the build. Skips it if nothing has changed since it last succeeded.</summary>
    /// <param name="folders">Folders of the content that the step reads.</param>
    /// <param name="names">Anything else that the result depends on.</param>
    public static Problems OnceFor(string content, string packed, string work, string[] folders, Func<string, string, Problems> run, params IEnumerable<string> names)
    {
        string stamp = Path.Combine(packed, work), state = string.Join(' ', names.Prepend(StateOf(content, folders)));
        if (File.Exists(stamp) && File.ReadAllText(stamp) == state)
            return new();
        var problems = run(content, packed);
        if (!problems.HasMistakes)
            Write(stamp, Encoding.UTF8.GetBytes(state));
        return problems;
    }

    public static Problems Run(string content, string packed)
    {
        var problems = new Problems();
        byte[] records = new DesignData(Files(content, "configs", "*.yaml"), problems).Pack();
        byte[] scripts = ModuleLoader.Pack(Compile(content, problems).Modules);
        if (problems.All.Count > 0)
            return problems;
        Write(Path.Combine(packed, Records), records);
        Write(Path.Combine(packed, Scripts), scripts);
        return problems;
    }

    public static Quill.Program Compile(string content, Problems problems)
    {
        var types = Registration.Register();
        var program = Compiler.Compile(types, Files(content, "scripts", "*.quill"));
        foreach (var fault in program.Problems)
            problems.Add(new(fault.File, fault.Position.Line, fault.Message, fault.Position.Column, fault.Line));

        // Loads each module as the game does, because some faults appear only then.
        var loader = new ModuleLoader(types, ModuleLoader.Pack(program.Modules));
        foreach (var module in program.Modules)
            problems.Try(module.module.path.file_path, () => new VM(types, loader).LoadModule(module.name));
        return program;
    }

    public static IEnumerable<(string Path, string Text)> Files(string content, string folder, string pattern)
    {
        string root = Path.Combine(content, folder);
        if (!Directory.Exists(root))
            return [];
        return Directory.EnumerateFiles(root, pattern, SearchOption.AllDirectories).Where(static file => !FolderContent.IsLeftover(file))
            .Select(file => (Path: Path.GetRelativePath(content, file).Replace('\\', '/'), Text: File.ReadAllText(file)))
            .OrderBy(file => file.Path, StringComparer.Ordinal);
    }

    /// <summary>Replaces a file in one step, so that another build never reads half of it.</summary>
    static void Write(string file, byte[] bytes)
    {
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        string fresh = $"{file}.{Environment.ProcessId}";
        File.WriteAllBytes(fresh, bytes);
        File.Move(fresh, file, overwrite: true);
    }

    static string StateOf(string content, string[] folders)
    {
        var text = new StringBuilder();
        foreach (string folder in folders)
            if (Directory.Exists(Path.Combine(content, folder)))
                foreach (var file in new DirectoryInfo(Path.Combine(content, folder)).EnumerateFiles("*", SearchOption.AllDirectories).OrderBy(file => file.FullName, StringComparer.Ordinal))
                    text.Append(file.FullName).Append(file.Length).Append(file.LastWriteTimeUtc.Ticks);
        foreach (string assembly in Directory.EnumerateFiles(AppContext.BaseDirectory, "*.dll").Order(StringComparer.Ordinal))
            text.Append(assembly).Append(File.GetLastWriteTimeUtc(assembly).Ticks);
        return Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(text.ToString())));
    }
}
