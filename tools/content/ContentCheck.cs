// The content check: every file is read by the game's own readers, which know every component and field, and everything that
// content names must exist.
using System.Numerics;
using System.Text.RegularExpressions;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Vosk.Core;
using YamlDotNet.RepresentationModel;
using static System.FormattableString;

namespace Korvel.Content;

public sealed partial class ContentCheck
{
    /// <summary>Of the terms that a language lacks; a new one lacks hundreds.</summary>
    const int MostNamed = 20;

    /// <summary>How far the model of a location reaches from its middle, in metres.</summary>
    const int WidestMap = 3, LongestMap = 5;

    readonly Problems _problems = new();
    readonly DesignData _data;
    readonly Quill.Program _scripts;

    /// <summary>Files that could not be read. Who names what should be in them is not to blame.</summary>
    readonly HashSet<string> _broken = [];

    readonly HashSet<string> _colorNames = [];

    /// <summary>Whatever a file of the content names outside itself.</summary>
    readonly HashSet<string> _named = [];

    /// <summary>Names of all objects in scenes and templates.</summary>
    readonly Lazy<HashSet<string>> _objects = new(static () => [.. Files("scenes/").Concat(Files("templates/"))
        .SelectMany(file => ObjectName().Matches(Resources.Content.ReadText(file)).Select(match => match.Groups[1].Value).Append(Path.GetFileNameWithoutExtension(file)))]);

    /// <summary>What paths of templates and terms begin with.</summary>
    readonly Lazy<HashSet<string>> _families = new(static () => [.. Files("templates/").Select(static file => file.Split('/')[1])
        .Concat(Localization.Current.Categories.Select(static term => term.Split('/')[0]))]);

    /// <summary>Texts in the game's own code: so it calls events, and the objects that it makes.</summary>
    readonly Lazy<HashSet<string>> _spoken = new(static () => [.. new[] { typeof(Vosk.G), typeof(Window), typeof(SceneObject) }.SelectMany(static type => CodeTexts.In(type.Assembly))]);

    ContentCheck(string content)
    {
        _data = new DesignData(Packing.Files(content, "configs", "*.yaml"), _problems);
        _data.CheckSavedNumbers();
        _data.CheckNeededFields();
        _scripts = Packing.Compile(content, _problems);
    }

    public static Problems Run(string content, string packed)
    {
        var check = new ContentCheck(content);
        Strangers.Check(content, check._problems);
        Vosk.G.AddComponentTypes();
        // Places take time to build, so that is done beside the rest, and only when something has changed there.
        string[] scenes = [.. check._data.All<ConfLevel>().Select(level => level.prefab).Concat(check._data.All<ConfSpecialOperation>().Select(operation => operation.scene)).Distinct()];
        var layout = Task.Run(() => Packing.OnceFor(content, packed, "layout", ["places", "scenes", "shapes"],
            (_, _) => LayoutCheck.Run(new FolderContent(content, packed), scenes), scenes));
        using var host = new Host(new HostOptions { Content = new FolderContent(content, packed) });
        check.Run();
        foreach (var problem in layout.GetAwaiter().GetResult().All)
            check._problems.Add(problem);
        return check._problems;
    }

    void Run()
    {
        // Whatever goes wrong in one step, the others still tell what they find.
        Action[] steps = [ReadTexts, ReadTrees, CompareMaps, new TableCheck(_problems, _colorNames).Run, () => ShaderCheck.Run(_problems), LookForNames, CompareSounds, new Outliers(_problems).Run,
            () => Counterparts.Check(_data, _scripts, [.. _named, .. _spoken.Value, .. _scripts.Parts]), LookForIdleFunctions, new Playable(_data).Check,
            () => Copies.Check(_data, [.. _scripts.Texts.Where(static text => text.Function == "Sound_PlayOneShot").Select(static text => text.Text)], _spoken.Value)];
        foreach (var step in steps)
            _problems.Try("", step);
    }

    void ReadTexts()
    {
        var languages = Localization.Current.Languages;
        var broken = languages.Where(language => !_problems.Try($"texts/{language}.txt", () => Localization.FindIn(language, ""))).ToList();
        if (broken.Contains(Localization.Current.Language))
            _broken.Add("term");
        else
            foreach (string language in languages.Except(broken))
            {
                if (Localization.MissingIn(language) is { Count: > 0 } missing)
                    _problems.Add(new($"texts/{language}.txt", 0, $"English stands in for {string.Join(", ", missing.Take(MostNamed))}"
                        + (missing.Count > MostNamed ? $" and {missing.Count - MostNamed} more" : ""), IsMistake: false));
                if (Localization.FindIn(language, "Language/" + language) == null)
                    _problems.Add($"texts/{language}.txt", 0, $"the settings don't know what to call it; it needs a line \"Language/{language} = ...\"");
                CheckLines(language);
            }
    }

    /// <summary>The game can show every letter, and fills in the same values in every language.</summary>
    void CheckLines(string language)
    {
        foreach (string file in Tables.Files($"texts/{language}"))
        {
            string[] lines = Resources.Content.ReadText(file).Split('\n');
            for (int i = 0; i < lines.Length; i++)
            {
                string term = lines[i].Split('=')[0].Trim();
                if (term.StartsWith('#'))
                    continue;
                if (lines[i].Trim().Except([.. Font.Letters, '\uFFFD']).ToArray() is { Length: > 0 } unknown)
                    _problems.Add(file, i + 1, $"'?' would stand for \"{string.Concat(unknown)}\"; Font.Letters in src/engine/canvas has the letters that are drawn");
                if (lines[i].Split('=', 2) is [_, var said] && said.Trim().Length == 0)
                    _problems.Add(file, i + 1, $"{term} says nothing");
                foreach (string name in Names(lines[i]).Select(static name => name.Trim('{', '}'))
                    .Where(name => !_data.HasNumber(name) && !_spoken.Value.Contains(name) && !_scripts.Texts.Exists(text => text.Text == name)))
                    _problems.Add(file, i + 1, $"nothing ever fills in {{{name}}}" + Spelling.Near(name, _spoken.Value.Where(static text => text.All(char.IsAsciiLetterUpper))));
                foreach (string mark in Marks().Matches(lines[i]).Select(static match => match.Groups[1].Value).Where(static mark => !Label.Marks.Contains(mark)))
                    _problems.Add(file, i + 1, $"a text knows no <{mark}>; it has {string.Join(", ", Label.Marks)}");
                foreach (Match value in ValuesOfMarks().Matches(lines[i]))
                    if (value.Groups[2].Value is var given && (value.Groups[1].Value == "color" ? !IsColor(given) : !given.All(char.IsAsciiDigit) && !Exists(new("sprite", given, file, i + 1))))
                        _problems.Add(file, i + 1, $"there is no {value.Groups[1]} \"{given}\"");
                if (Localization.Find(term) is { } first && Names(lines[i]) is var here && Names(first) is var there && !here.SetEquals(there))
                    _problems.Add(file, i + 1, $"{term} has {Said(here)} to fill in, and in {Localization.Current.Language} {Said(there)}");
            }
        }

        static HashSet<string> Names(string text) => [.. Placeholder().Matches(text).Select(match => match.Value)];

        static string Said(HashSet<string> names) => names.Count > 0 ? string.Join(", ", names) : "nothing";
    }

    [GeneratedRegex(@"\bname: *""?([^,}""\s]+)")]
    private static partial Regex ObjectName();

    [GeneratedRegex("<(/?[a-z]+)")]
    private static partial Regex Marks();

    [GeneratedRegex("<(color|sprite)=\"?#?([^\" >]+)")]
    private static partial Regex ValuesOfMarks();

    [GeneratedRegex(@"\{(\w+|@[^}]+)\}")]
    private static partial Regex Placeholder();

    /// <summary>What a script has to stop goes on until then, and so begins again and again. How loud a sound is stands in its recipe; here it is only lowered.</summary>
    void CompareSounds()
    {
        const string file = "assets/SoundPack.yaml";
        if (!Resources.Content.Has(file) || Resources.Load<SoundPack>("SoundPack") is not { } pack)
            return;
        string[] lines = Resources.Content.ReadText(file).Split('\n');
        var stopped = _scripts.Texts.Where(static text => text.Function == "Sound_Stop").Select(static text => text.Text).ToHashSet();
        foreach (var clip in pack.Clips)
        {
            int line = Array.FindIndex(lines, line => line.Contains($"name: {clip.name},", StringComparison.Ordinal)) + 1;
            if (!clip.loop && stopped.Contains(clip.name))
                _problems.Add(file, line, $"scripts stop {clip.name}, but it ends by itself: it needs \"loop: true\"");
            if (clip.loop && _scripts.Problems.Count == 0 && !stopped.Contains(clip.name) && !_spoken.Value.Contains(clip.name))
                _problems.Add(file, line, $"{clip.name} never ends: no script stops it");
            if (pack.Clips.First(other => other.name == clip.name) != clip)
                _problems.Add(file, Array.FindLastIndex(lines, line => line.Contains($"name: {clip.name},", StringComparison.Ordinal)) + 1, $"{clip.name} has a line already");
            if (clip.clip is { Name: var recipe } && recipe != clip.name && TableCheck.Has("sounds", clip.name))
                _problems.Add(new(file, line, $"this is the sound {recipe}, and {clip.name} has one of its own", IsMistake: false));
            if (clip.volume is not (>= 0 and <= 1))
                _problems.Add(file, line, "'volume' goes from 0 to 1");
        }
        // A shot, a blow, a click.
        var heardOnce = _scripts.Texts.Where(static text => text.Function == "Sound_PlayOneShot").Select(static text => (text.Text, text.File, text.Line))
            .Concat(_data.OutsideNames.Where(static name => name.Kind == "sound").Select(static name => (name.Name, name.File, name.Line)));
        foreach (var (name, where, line) in heardOnce)
            if (Array.Exists(pack.Clips, clip => clip.loop && clip.name == name))
                _problems.Add(where, line, $"{name} is a sound that goes on until it is stopped, and here one is needed that ends by itself");
    }

    void LookForNames()
    {
        foreach (var name in _data.OutsideNames.Concat(ScriptNames.In(_scripts)))
            Look(name, null);
    }

    /// <summary>A call was forgotten, or taken out for a trial. Who is still writing the function may play all the same; a record that cannot be read may call it.</summary>
    void LookForIdleFunctions()
    {
        if (_scripts.Problems.Count > 0 || !_data.IsWhole)
            return;
        var called = _scripts.Calls.Where(static call => call.By != call.Function).Select(static call => call.Function).Concat(_named).Concat(_spoken.Value).ToHashSet();
        foreach (string function in _scripts.Functions.Keys.Where(function => !called.Contains(function)))
        {
            string[] parts = function.Split('.');
            string file = Resources.Content.Files.First(file => file.StartsWith("scripts/", StringComparison.Ordinal) && Path.GetFileNameWithoutExtension(file) == parts[0]);
            _problems.Add(new(file, LineOf(file, $"func {parts[1]}("), $"nobody calls {function}", IsMistake: false));
        }
    }

    void ReadTrees()
    {
        foreach (string file in Resources.Content.Files.Where(file => file.EndsWith(".yaml", StringComparison.Ordinal)).Order(StringComparer.Ordinal))
            ReadTree(file);
    }

    void ReadTree(string file)
    {
        string folder = file.Split('/')[0], path = file[(folder.Length + 1)..^".yaml".Length];
        if (folder is not ("templates" or "assets" or "scenes"))
            return;
        bool isRead = _problems.Try(file, () =>
        {
            if (folder == "templates")
            {
                var template = Resources.Load<SceneObject>(path)!;
                LookForGaps(file, template.GetComponentsInChildren<Component>(inactive: true));
                LookForDeadButtons(file, template);
                if (path.StartsWith("UI/Windows/", StringComparison.Ordinal))
                    LookForLostButtons(file, template);
                CompareRecords(file, path, template);
            }
            else if (folder == "assets")
                LookForGaps(file, [Resources.Load<DataAsset>(path)!]);
            else
                ReadScene(file, path);
        });
        if (!isRead)
            return;
        var tree = Yaml.Read(file, Resources.Content.ReadText(file))!;
        new TreeNames(file, Look).Read(tree);
        LookForStrangeParts(file, tree, null);
    }

    void ReadScene(string file, string path)
    {
        var parts = Scenes.Check(path).GetComponentsInChildren<Component>(inactive: true);
        LookForGaps(file, parts);
        foreach (var part in parts.Where(static part => part is Vosk.EntityConversion.ISpawnPostProcessor && part.GetComponent<Vosk.EntityConversion.ConvertToEntityBase>() == null))
            _problems.Add(file, LineOf(file, $"name: {part.Object.Name}"),
                $"{part.Object.Name} has a {part.GetType().Name}, which does nothing without the component ConvertToEntity");
        // What a spawner has below it only tells the script how somebody comes from there.
        var marks = _scripts.Texts.Where(static text => text.Function == "TRS_FindChild").Select(static text => text.Text).ToList();
        foreach (var child in parts.OfType<ecs.SpawnerAC>().SelectMany(static spawner => spawner.Transform).Where(child => !marks.Contains(child.Name)))
            _problems.Add(file, LineOf(file, $"name: {child.Name}"),
                $"no script looks for \"{child.Name}\" below a spawner{Spelling.OneOf(child.Name, marks)}");
        foreach (var unit in parts.OfType<Vosk.UnitObject>().Where(static unit => unit.WeaponAlias.Length > 0))
            if (!unit.NeedSpawnWeapon || _data.Entries.Exists(entry => entry.Name == unit.WeaponAlias && entry.Record is ProtoWeapon { capacity: 0 }))
                _problems.Add(file, LineOf(file, $"name: {unit.Object.Name}"),
                    !unit.NeedSpawnWeapon ? $"{unit.Object.Name} holds his _weaponAlias only with \"_needSpawnWeapon: true\"" : $"{unit.Object.Name} holds a weapon that fires only for the player");
        int standing = parts.OfType<Vosk.UnitObject>().Count(static unit => unit.Party == EnumParty.EVIL);
        if (standing > 0 && !parts.OfType<Vosk.UnitEntityCreator>().Any())
            _problems.Add(file, 1, "whoever stands there from the beginning needs an object with the component UnitEntityCreator, or he stays a doll");
        _data.Campaign.CheckEnemies(path, [.. parts.OfType<Vosk.SpawnedStateAuthoringComponent>().Select(static part => part.Who)],
            standing,
            (script, name) => ScriptNames.In(_scripts).Any(text => text.Name == name && Path.GetFileNameWithoutExtension(text.File) == script));
    }

    /// <summary>The model on which a location is shown has to have a point for each of its levels.</summary>
    void CompareMaps()
    {
        var shown = new Dictionary<string, string> { [""] = "" };
        foreach (var entry in _data.Campaign.Locations)
        {
            var location = (ConfLocation)entry.Record;
            string map = location.map_path;
            if (!shown.TryAdd(map, entry.Name) && map.Length > 0)
                _data.Fault(entry, "map_path", $"{shown[map]} is shown on this map, too");
            // A name that leads nowhere is told where it stands.
            else if (Resources.Content.Has($"templates/{map}.yaml"))
                _problems.Try($"templates/{map}.yaml", () =>
                {
                    if (Resources.Load<SceneObject>(map)?.GetComponent<Vosk.MapView>() is not { } view || !Tables.Has("places/" + view.Model))
                        return;
                    var road = Tables.Read("places/" + view.Model)["road"];
                    var (points, levels) = (new MapRoad(road).Levels.Count(), location.finish_level_index + 1 - location.start_level_index);
                    if (points != levels)
                        _data.Fault(entry, "levels", $"each level needs its point on the map: here are {levels}, and the road of places/{view.Model}.txt has {points} lines \"level X Y Z\"");
                    if (road.Below.Find(static point => point.Word == "level" && (MathF.Abs(point.Vector(0).X) > WidestMap || MathF.Abs(point.Vector(0).Z) > LongestMap)) is { } lost)
                        throw lost.Wrong($"this level lies off the map, where nobody can touch it: X goes from -{WidestMap} to {WidestMap}, Z from -{LongestMap} to {LongestMap}");
                });
        }
    }

    static IEnumerable<string> Files(string folder) => Resources.Content.Files.Where(file => file.StartsWith(folder, StringComparison.Ordinal));

    /// <summary>From 1; 0 when the file has it from another one.</summary>
    static int LineOf(string file, string text) =>
        Array.FindIndex(Resources.Content.ReadText(file).Split('\n'), line => line.Contains(text, StringComparison.Ordinal)) + 1;

    /// <summary>A field that is never null in the code must be filled in the file that has the component.</summary>
    void LookForGaps(string file, IEnumerable<object> parts)
    {
        foreach (object part in parts)
            foreach (string gap in part is Vosk.ShootableAC { CanBreak: false } ? ["_cols, and _health above 0, or no shot can break it"] : Authored.GapsIn(part))
                if (LineOf(file, part.GetType().Name) is > 0 and var line)
                    _problems.Add(file, line, $"{part.GetType().Name} needs its {gap}");
        foreach (object part in parts)
            foreach (var (members, button) in Authored.TwinsIn(part))
                if (LineOf(file, part.GetType().Name) is > 0 and var line)
                    _problems.Add(file, line, $"{members} are one button, \"{button}\", and it can do only one thing");
    }

    /// <summary>Below "use" a child changes the part that has its name. With a slip in the name it would be a new one, and the part stay as it was.</summary>
    void LookForStrangeParts(string file, YamlNode node, Transform? model)
    {
        if (node is not YamlMappingNode tree)
            return;
        if (tree.Children.TryGetValue("use", out var used))
            model = Resources.Load<SceneObject>($"{used}")?.Transform;
        if (!tree.Children.TryGetValue("children", out var below) || below is not YamlSequenceNode children)
            return;
        var named = children.OfType<YamlMappingNode>().Select(static child => child.Children.TryGetValue("name", out var name) ? $"{name}" : "").ToHashSet();
        foreach (var child in children.OfType<YamlMappingNode>())
        {
            string name = child.Children.TryGetValue("name", out var given) ? $"{given}" : "";
            var part = model?.Find(name);
            if (model != null && part == null && Spelling.Slip(name, model.Select(static known => known.Name).Except(named)) is { } meant)
                _problems.Add(file, child.Start.Line, $"the template has no part \"{name}\" to change; did you mean \"{meant}\"?");
            LookForStrangeParts(file, child, part);
        }
    }

    /// <summary>A button is pressed through what is drawn on it.</summary>
    void LookForDeadButtons(string file, SceneObject template)
    {
        foreach (var button in template.GetComponentsInChildren<Button>(inactive: true))
            if (button.Object.GetComponentsInChildren<Graphic>(inactive: true).FindAll(static graphic => graphic.IsTarget) is var targets && targets.TrueForAll(HasNoSize)
                && LineOf(file, $"name: {button.Object.Name}") is > 0 and var line)
                _problems.Add(file, line, $"nobody can press the button \"{button.Object.Name}\": " + (targets.Count > 0 ? "it has no size" : "a Panel or Image on it needs \"IsTarget: true\""));

        static bool HasNoSize(Graphic graphic) => graphic.Transform is RectTransform rect
            && (rect.SizeDelta.X <= 0 && rect.AnchorMin.X == rect.AnchorMax.X || rect.SizeDelta.Y <= 0 && rect.AnchorMin.Y == rect.AnchorMax.Y);
    }

    /// <summary>Whoever cannot reach the button that closes a window has to end the game. Lists may be longer than the screen.</summary>
    void LookForLostButtons(string file, SceneObject window)
    {
        if (Resources.Load<SceneObject>("Main/Windows")?.Transform is not RectTransform canvas)
            return;
        var usual = Host.Current.ScreenSize;
        window.Transform.SetParent(canvas, keepWorldPose: false);
        foreach (var screen in new[] { usual, new(usual.Y, usual.X) })
        {
            Host.Current.ScreenSize = screen;
            canvas.SizeDelta = Vector2.Zero;            // everything is placed anew
            window.GetComponentsInChildren<LayoutGroup>(inactive: true).ForEach(static group => group.Arrange());
            foreach (var button in window.GetComponentsInChildren<Button>(inactive: true).Where(static button => button.GetComponentInParent<ScrollView>() == null))
                if (button.Transform.Position is var at && !canvas.Rect.Contains(new(at.X, at.Y)))
                    _problems.Add(file, LineOf(file, $"name: {button.Object.Name}"),
                        $"the button \"{button.Object.Name}\" lies outside some screens, where nobody can press it; \"wide: {{..}}\" in its rect places it on those that are wider than high");
        }
        Host.Current.ScreenSize = usual;
        window.Transform.SetParent(null, keepWorldPose: false);
    }

    /// <summary>A record and its template need each other's halves. A faster reload needs a faster movement, or the weapon fires while the hands still hold the magazine.</summary>
    void CompareRecords(string file, string path, SceneObject template)
    {
        foreach (string thing in template.GetComponentsInChildren<Vosk.ShootableAC>(inactive: true).Select(static part => part.What))
            if (_data.Entries.Find(entry => entry.Name == thing) is { Record: ConfShootable { damage_resolver.fn: "" } } entry)
                _data.Fault(entry, "", $"no shot can break {thing}: it needs \"damage_resolver: damage.Resolve\"");
        var model = template.GetComponent<Demo.Scripts.Runtime.Base.Weapon>();
        foreach (var entry in _data.Entries)
            if (entry.Record is ProtoUnit unit && unit.prefab == path && template.GetComponent<Vosk.UnitModelController>() == null)
                _data.Fault(entry, "prefab", $"{path} is no body: it lacks the component UnitModelController");
            else if (entry.Record is not ProtoWeapon weapon || weapon.prefab != path)
                continue;
            else if (model == null || template.GetComponent<Vosk.WeaponModelController>() == null)
                _data.Fault(entry, "prefab", $"{path} is no weapon: it lacks what \"use: Weapons/Weapon\" brings");
            else if (model.ReloadClip == null && Playable.IsPlayers(weapon))
                _data.Fault(entry, "prefab", Invariant($"nobody would see how it is reloaded: the Weapon in {file} needs \"_reloadClip: {{Seconds: {weapon.tech_stats.duration_reload}}}\""));
            else if (model.ReloadClip?.Seconds > weapon.tech_stats.duration_reload)
                _data.Fault(entry, "tech_stats", Invariant($"it reloads in {weapon.tech_stats.duration_reload} s, and _reloadClip in {file} takes {model.ReloadClip.Seconds}"));
    }

    void Look(OutsideName name, SheafConfigAttribute? record)
    {
        _named.Add(name.Name);
        bool exists = false;
        if (_broken.Contains(name.Kind) || !_problems.Try(name.File, () => exists = record != null
                ? _data.IsBroken(name.Name) || _data.ClassOf(name.Name) is { } type && record.Takes(type) : Exists(name)))
            return;
        if (!exists)
            _problems.Add(name.File, name.Line, $"there is no {KindOf(name)} \"{name.Name}\"{HomeOf(name)}{Spelling.Near(name.Name, Known(name.Kind, record).Where(known => known != name.Name))}");
        else if (name.Calls.Length > 0 && _scripts.Misfit(name.Name, name.Calls) is { } found)
            _problems.Add(name.File, name.Line, $"{name.Name} is a {found}; here it is called as a {string.Join(" or ", name.Calls)}");
    }

    /// <summary>What could have been meant, of the kinds that have their names at hand.</summary>
    IEnumerable<string> Known(string kind, SheafConfigAttribute? record) =>
        record != null ? _data.Entries.Where(entry => record.Takes(entry.Type.Type)).Select(entry => entry.Name) : kind switch
        {
            "script" => _scripts.Functions.Keys,
            "record" => _data.Entries.Select(entry => entry.Name),
            "state" => _data.States.Select(state => state.Name),
            "template" or "path" => Files("templates/").Select(static file => file["templates/".Length..^".yaml".Length]),
            "sound" => Resources.Load<SoundPack>("SoundPack")?.Clips.Select(static clip => clip.name) ?? [],
            "object" => _objects.Value,
            "event" => _spoken.Value,
            "tutorial" => _scripts.Texts.Where(static text => text.Function is "Save_IsTutorialCompleted" or "Save_SetTutorialCompleted").Select(static text => text.Text),
            _ => [],
        };

    /// <summary>A path in a variable may be of anything: what it begins with tells.</summary>
    static string KindOf(OutsideName name) => name.Kind != "path" ? name.Kind
        : name.Name.StartsWith("UI/Icons/", StringComparison.Ordinal) ? "sprite"
        : Resources.Content.Files.Any(file => file.StartsWith($"templates/{name.Name.Split('/')[0]}/", StringComparison.Ordinal)) ? "template" : "term";

    /// <summary>Where it would stand, if its name does not say that.</summary>
    static string HomeOf(OutsideName name) => name.Kind switch
    {
        "sprite" => " in icons",
        "sound" => " in assets/SoundPack.yaml",
        "object" when name.Name.Contains('/') => ": it is found by its own name, however deep it lies",
        "tutorial" => " anywhere else",
        "remote value" => " in the table of src/game/services/remote/RemoteConfigs.cs",
        "lesson" => ": texts have no \"Teach/\" with this name",
        _ => "",
    };

    bool Exists(OutsideName name) => name.Kind switch
    {
        "script" => _scripts.Functions.ContainsKey(name.Name),
        "record" => _data.Has(name.Name),
        "state" => _data.States.Exists(state => state.Name == name.Name) || ScriptNames.AddedStates(_scripts).Contains(name.Name),
        "event" => _spoken.Value.Contains(name.Name) || _scripts.Texts.Exists(text => text.Text == name.Name && (text.File, text.Line) != (name.File, name.Line)),
        "tutorial" => _spoken.Value.Contains(name.Name) || _scripts.Texts.Exists(text => text.Text == name.Name && (text.File, text.Line) != (name.File, name.Line)),
        "object" => _objects.Value.Contains(name.Name) || _spoken.Value.Contains(name.Name) || Enum.TryParse<Bone>(name.Name, out _),
        "lesson" => Localization.Has("Teach/" + name.Name),
        "remote value" => Vosk.RemoteConfigs.GetWanted(name.Name) != null,
        "term" => Vosk.LocalizationHelper.GetTranslation(name.Name) != null,
        "sprite" => Resources.Load<Sprite>(name.Name) != null,
        "sound" => Resources.Load<SoundPack>("SoundPack") is { } pack && Array.Exists(pack.Clips, clip => clip.name == name.Name),
        "path" => !_families.Value.Contains(name.Name.Split('/')[0])
            || new[] { "template", "term", "sprite" }.Any(kind => Exists(name with { Kind = kind })),
        // A broken one is reported where it stands.
        "template" or "scene" => Resources.Content.Has($"templates/{name.Name}.yaml") || Scenes.Exists(name.Name),
        "window" => typeof(Vosk.G).Assembly.GetTypes().Any(type => type.Name == name.Name && type.IsSubclassOf(typeof(Window)))
            && Resources.Content.Has($"templates/UI/Windows/{name.Name}.yaml"),
        "name of a color" => _colorNames.Add(name.Name) || true,
        "color" => IsColor(name.Name),
        "place" => Tables.Has("places/" + name.Name),
        "light" => TableCheck.Has("daylight", name.Name),
        "shape" => TableCheck.Has("shapes", name.Name),
        "figure" => TableCheck.Has("figures", name.Name),
        "pose" => TableCheck.Has("poses", name.Name),
        "effect" => TableCheck.Has("effects", name.Name),
        _ => true,
    };

    /// <summary>Whether a text is a color, as the interface reads it, or a shape does.</summary>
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
}
