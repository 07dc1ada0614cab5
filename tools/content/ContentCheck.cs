// The content check: everything that content names must exist. Templates, scenes and assets are read by the game's own
// readers, which know every component and field.
using System.Reflection;
using Korvel.Engine;
using Korvel.Vosk.Core;
using quill;

namespace Korvel.Content;

public static class ContentCheck
{
    public static Problems Run(string content, string packed)
    {
        var problems = new Problems();
        var data = new DesignData(Packing.Files(content, "configs", "*.yaml"), problems);
        data.CheckSavedNumbers();
        var functions = FunctionsOf(Packing.Compile(content, problems));
        Vosk.G.AddComponentTypes();
        using var host = new Host(new HostOptions { Content = new FolderContent(content, packed) });
        CheckTrees(data, problems);
        var types = Vosk.Bindings.Registration.Register().Types;
        var names = data.OutsideNames.Concat(Packing.Files(content, "scripts", "*.quill").SelectMany(script => ScriptNames.In(script.Path, script.Text, types)));
        foreach (var name in names)
            if (!(name.Kind switch { "script" => functions.Contains(name.Name), "record" => data.Has(name.Name), _ => Exists(name) }))
                problems.Add(name.File, name.Line, $"there is no {name.Kind} \"{name.Name}\"");
        return problems;
    }

    static HashSet<string> FunctionsOf(IEnumerable<CompiledModule> modules)
    {
        var functions = new HashSet<string>();
        foreach (var module in modules)
            module.ns.ForAllLocalSymbols(symbol =>
            {
                if (symbol is FuncSymbolScript)
                    functions.Add(symbol.GetFullPath());
            });
        return functions;
    }

    static void CheckTrees(DesignData data, Problems problems)
    {
        foreach (string file in Resources.Content.Files.Where(file => file.EndsWith(".yaml", StringComparison.Ordinal)).Order(StringComparer.Ordinal))
        {
            string path = file[(file.IndexOf('/') + 1)..^".yaml".Length];
            try
            {
                if (file.StartsWith("templates/", StringComparison.Ordinal))
                    CheckNames(Resources.Load<SceneObject>(path)!, file, data, problems);
                else if (file.StartsWith("assets/", StringComparison.Ordinal))
                    Resources.Load<DataAsset>(path);
                else if (file.StartsWith("scenes/", StringComparison.Ordinal))
                    CheckNames(Scenes.Check(path), file, data, problems);
            }
            catch (ContentException failure)
            {
                var (at, line, text) = Split(failure.Message, file);
                if (!problems.All.Contains(new Problems.Problem(at, line, text)))
                    problems.Add(at, line, text);
            }
        }
    }

    /// <summary>Terms of texts, and records that components name.</summary>
    static void CheckNames(SceneObject tree, string file, DesignData data, Problems problems)
    {
        string[]? lines = null;
        foreach (var component in tree.GetComponentsInChildren<Component>(inactive: true))
        {
            if (component is Localize { Term.Length: > 0 } text && !Localization.Has(text.Term))
                Add(text.Term, "term");
            foreach (var field in component.GetAllFields(field => field.IsDefined(typeof(SheafConfigAttribute))))
            {
                var marker = field.GetCustomAttribute<SheafConfigAttribute>()!;
                foreach (string name in field.GetValue(component) as IEnumerable<string> ?? [(string)field.GetValue(component)!])
                    if (name.Length > 0 && !(data.ClassOf(name) is { } record && marker.Takes(record)))
                        Add(name, marker.Filter?.Name ?? "record");
            }
        }

        void Add(string name, string kind)
        {
            lines ??= Resources.Content.ReadText(file).Split('\n');
            int line = Array.FindIndex(lines, line => line.Contains(name, StringComparison.Ordinal));
            if (line >= 0)      // otherwise it stands in a template that this one uses
                problems.Add(file, line + 1, $"there is no {kind} \"{name}\"");
        }
    }

    /// <summary>The engine says "file:line: what"; a template that uses a broken one repeats its fault.</summary>
    static (string File, int Line, string Text) Split(string message, string file)
    {
        string[] parts = message.Split(':', 3);
        return parts.Length == 3 && int.TryParse(parts[1], out int line) ? (parts[0], line, parts[2].Trim()) : (file, 0, message);
    }

    static bool Exists(OutsideName name) => name.Kind switch
    {
        "term" => Vosk.LocalizationHelper.GetTranslation(name.Name) != null,
        "sprite" => Resources.Load<Sprite>(name.Name) != null,
        "sound" => Resources.Load<AudioClip>(name.Name) != null,
        // A broken one is reported where it stands.
        "template" => Resources.Content.Has($"templates/{name.Name}.yaml") || Scenes.Exists(name.Name),
        _ => true,
    };
}
