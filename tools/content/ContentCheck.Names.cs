// Reports names in content files that lead nowhere, such as the name of a missing sound.
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Vosk;
using Korvel.Vosk.Bindings;
using Korvel.Vosk.Core;

namespace Korvel.Content;

public sealed partial class ContentCheck
{
    /// <summary>All names that content uses. A record or script function whose name is not among them is reported as unused.</summary>
    readonly HashSet<string> _lookedUp = [];

    /// <summary>Kinds of names that cannot be checked, because the file that defines them has a fault.</summary>
    readonly HashSet<string> _broken = [];

    readonly HashSet<string> _colorNames = [];

    readonly Lazy<HashSet<string>> _objects = new(static () => [.. Files("scenes/").Concat(Files("templates/")).SelectMany(ObjectsIn)]);

    /// <summary>First parts of the names of templates and texts, such as "UI" in "UI/Windows/LoseWindow".</summary>
    readonly Lazy<HashSet<string>> _families = new(static () =>
        [.. Files("templates/").Select(static file => file.Split('/')[1]), .. Localization.Current.Categories.Select(static term => term.Split('/')[0])]);

    /// <summary>All string literals in the game's C# code. Some are names of events or objects.</summary>
    readonly Lazy<HashSet<string>> _codeTexts = new(static () =>
        [.. new[] { typeof(Vosk.G), typeof(Window), typeof(SceneObject) }.SelectMany(static type => CodeTexts.In(type.Assembly))]);

    void LookForNames()
    {
        foreach (var name in _data.OutsideNames.Concat(ScriptNames.In(_scripts)))
            Look(name, null);
    }

    /// <param name="record">The attribute that says which records the name may refer to. Null if there is none.</param>
    void Look(OutsideName name, SheafConfigAttribute? record)
    {
        _lookedUp.Add(name.Name);
        if (name.Kind == "name of a color")
            _colorNames.Add(name.Name);
        if (_broken.Contains(name.Kind))
            return;
        bool exists = false;
        if (!_problems.Try(name.File, () => exists = record == null ? Exists(name) : IsRecord(name.Name, record)))
            return;
        if (!exists)
        {
            var others = Known(name.Kind, record).Where(known => known != name.Name);
            _problems.Add(name.File, name.Line, $"there is no {KindOf(name)} \"{name.Name}\"{HomeOf(name)}{Spelling.Near(name.Name, others)}");
        }
        else if (name.FunctionTypes.Length > 0 && _scripts.Misfit(name.Name, name.FunctionTypes) is { } found)
            _problems.Add(name.File, name.Line, $"{name.Name} is a {found}, but it is called here as a {string.Join(" or ", name.FunctionTypes)}");
    }

    bool IsRecord(string name, SheafConfigAttribute wanted)
    {
        if (_data.IsBroken(name))
            return true;
        return _data.ClassOf(name) is { } type && wanted.Takes(type);
    }

    bool Exists(OutsideName name) => name.Kind switch
    {
        "script" => _scripts.Functions.ContainsKey(name.Name),
        "record" => _data.Has(name.Name),
        "state" => _data.States.Exists(state => state.Name == name.Name) || ScriptNames.AddedStates(_scripts).Contains(name.Name),
        "event" or "tutorial" => _codeTexts.Value.Contains(name.Name) || IsInAnotherLine(name),
        "object" => _objects.Value.Contains(name.Name) || _codeTexts.Value.Contains(name.Name) || Enum.TryParse<Bone>(name.Name, out _),
        "lesson" => Localization.Has("Teach/" + name.Name),
        "remote value" => Vosk.RemoteConfigs.GetFormat(name.Name) != null,
        "text" => Vosk.LocalizationHelper.GetTranslation(name.Name) != null,
        "sprite" => Resources.Load<Sprite>(name.Name) != null,
        "sound" => SoundNames.Contains(name.Name),
        "path" => !_families.Value.Contains(name.Name.Split('/')[0])
            || new[] { "template", "text", "sprite" }.Any(kind => Exists(name with { Kind = kind })),
        "template" or "scene" => Resources.Content.Has($"templates/{name.Name}.yaml") || Scenes.Exists(name.Name),
        "window" => IsWindow(name.Name) && Resources.Content.Has($"templates/UI/Windows/{name.Name}.yaml"),
        "color" => IsColor(name.Name),
        "place" => Tables.Has("places/" + name.Name),
        "light" => TableCheck.Has("daylight", name.Name),
        "shape" => TableCheck.Has("shapes", name.Name),
        "figure" => TableCheck.Has("figures", name.Name),
        "pose" => TableCheck.Has("poses", name.Name),
        "effect" => TableCheck.Has("effects", name.Name),
        _ => true,
    };

    /// <summary>Whether another line of the scripts contains the name, too. A name that occurs only once is probably misspelt.</summary>
    bool IsInAnotherLine(OutsideName name) => _scripts.Texts.Exists(text => text.Text == name.Name && (text.File, text.Line) != (name.File, name.Line));

    static bool IsWindow(string name) => typeof(Vosk.G).Assembly.GetTypes().Any(type => type.Name == name && type.IsSubclassOf(typeof(Window)));

    static IEnumerable<string> SoundNames => Resources.Load<SoundPack>("SoundPack")?.Clips.Select(static clip => clip.name) ?? [];

    static bool IsColor(string text)
    {
        try
        {
            Shades.Find(text);
            return true;
        }
        catch (ContentException)
        {
            return Palette.TryFind(text) != null;
        }
    }

    /// <summary>Returns the existing names of a kind, to suggest the one that was meant.</summary>
    IEnumerable<string> Known(string kind, SheafConfigAttribute? record)
    {
        if (record != null)
            return _data.Entries.Where(entry => record.Takes(entry.Type.Type)).Select(entry => entry.Name);
        return kind switch
        {
            "script" => _scripts.Functions.Keys,
            "record" => _data.Entries.Select(entry => entry.Name),
            "state" => _data.States.Select(state => state.Name),
            "template" or "path" => Files("templates/").Select(static file => file["templates/".Length..^".yaml".Length]),
            "sound" => SoundNames,
            "object" => _objects.Value,
            "event" => _codeTexts.Value,
            "tutorial" => _scripts.Texts.Where(static text => text.Function is "Save_IsTutorialCompleted" or "Save_SetTutorialCompleted").Select(static text => text.Text),
            _ => [],
        };
    }

    /// <summary>Returns the word that messages use for a kind of name: "icon" for "sprite".</summary>
    static string KindOf(OutsideName name) => name.Kind switch
    {
        "script" => "script function",
        "sprite" => "icon",
        "path" when name.Name.StartsWith("UI/Icons/", StringComparison.Ordinal) => "icon",
        "path" => Files($"templates/{name.Name.Split('/')[0]}/").Any() ? "template" : "text",
        _ => name.Kind,
    };

    /// <summary>Returns the end of a message about a missing name, such as " in icons". May be empty.</summary>
    static string HomeOf(OutsideName name) => name.Kind switch
    {
        "sprite" => " in icons",
        "sound" => " in assets/SoundPack.yaml",
        "object" when name.Name.Contains('/') => ": objects are found by their own name, without a path",
        "tutorial" => " anywhere else",
        "remote value" => " in the table of src/game/services/remote/RemoteConfigs.cs",
        "lesson" => ": texts have no \"Teach/\" with this name",
        _ => "",
    };

    /// <summary>Warns of script functions that are never called. Needs all files, because any of them may contain the call.</summary>
    void LookForIdleFunctions()
    {
        if (_scripts.Problems.Count > 0 || !_data.IsWhole)
            return;
        var called = _scripts.Calls.Where(static call => call.By != call.Function).Select(static call => call.Function).ToHashSet();
        foreach (string function in _scripts.Functions.Keys.Except([.. called, .. _lookedUp, .. _codeTexts.Value]))
            _problems.Add(new(FileOf(function), LineOf(FileOf(function), $"func {function.Split('.')[1]}("), $"{function} is never called", IsMistake: false));
    }

    void LookForIdleComponents()
    {
        var idle = typeof(G).Assembly.GetTypes().Where(static type => type.IsDefined(typeof(NotInUseAttribute), false)).Select(static type => type.Name).ToHashSet();
        foreach (var (by, function) in _scripts.Calls.Where(call => idle.Contains(call.Function.Split('_')[0])))
            _problems.Add(new(FileOf(by), LineOf(FileOf(by), function), $"{function} has no effect, because no system uses this component yet", IsMistake: false));
    }

    static string FileOf(string function) => Files("scripts/").First(file => Path.GetFileNameWithoutExtension(file) == function.Split('.')[0]);
}
