// The content check: every file is read by the game's own readers, which know every component and field, and everything that
// content names must exist.
using System.Numerics;
using System.Text.RegularExpressions;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Shapes;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.EntityConversion;
using YamlDotNet.RepresentationModel;
using static System.FormattableString;

namespace Korvel.Content;

public sealed partial class ContentCheck
{
    /// <summary>How far the model of a location reaches from its middle, in metres.</summary>
    const int WidestMap = 3, LongestMap = 5;

    readonly Problems _problems = new();
    readonly DesignData _data;
    readonly Quill.Program _scripts;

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
        G.AddComponentTypes();
        // Places take time to build, so that is done beside the rest, and only when something has changed there.
        var scenes = check._data.All<ConfLevel>().Select(static level => level.prefab)
            .Concat(check._data.All<ConfSpecialOperation>().Select(static operation => operation.scene)).Distinct().ToList();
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
        Action[] steps =
        [
            ReadTexts,
            ReadTrees,
            CompareMaps,
            new TableCheck(_problems, _colorNames).Run,
            () => ShaderCheck.Run(_problems),
            LookForNames,
            CompareSounds,
            new Outliers(_problems).Run,
            () => new Counterparts(_data, _scripts).Check([.. _named, .. _spoken.Value, .. _scripts.Parts]),
            LookForIdleFunctions,
            new Playable(_data).Check,
            () => Copies.Check(_data, [.. SoundsPlayedOnce.Select(static text => text.Text)], _spoken.Value),
        ];
        // Whatever goes wrong in one step, the others still tell what they find.
        foreach (var step in steps)
            _problems.Try("", step);
    }

    IEnumerable<Quill.NamedText> SoundsPlayedOnce => _scripts.Texts.Where(static text => text.Function == "Sound_PlayOneShot");

    /// <summary>
    /// A sound that loops goes on until a script stops it, and one that does not cannot be stopped. How loud a sound is stands in its
    /// recipe; the pack only lowers it.
    /// </summary>
    void CompareSounds()
    {
        const string file = "assets/SoundPack.yaml";
        if (!Resources.Content.Has(file) || Resources.Load<SoundPack>("SoundPack") is not { } pack)
            return;
        string[] lines = Resources.Content.ReadText(file).Split('\n');
        var stopped = _scripts.Texts.Where(static text => text.Function == "Sound_Stop").Select(static text => text.Text).ToHashSet();
        foreach (var clip in pack.Clips)
        {
            int line = Array.FindIndex(lines, IsItsLine) + 1;
            if (!clip.loop && stopped.Contains(clip.name))
                _problems.Add(file, line, $"scripts stop {clip.name}, but it ends by itself: it needs \"loop: true\"");
            if (clip.loop && _scripts.Problems.Count == 0 && !stopped.Contains(clip.name) && !_spoken.Value.Contains(clip.name))
                _problems.Add(file, line, $"{clip.name} never ends: no script stops it");
            if (pack.Clips.First(other => other.name == clip.name) != clip)
                _problems.Add(file, Array.FindLastIndex(lines, IsItsLine) + 1, $"{clip.name} has a line already");
            if (clip.clip is { Name: var recipe } && recipe != clip.name && TableCheck.Has("sounds", clip.name))
                _problems.Add(new(file, line, $"this is the sound {recipe}, and {clip.name} has one of its own", IsMistake: false));
            if (clip.volume is not (>= 0 and <= 1))
                _problems.Add(file, line, "'volume' goes from 0 to 1");

            bool IsItsLine(string line) => line.Contains($"name: {clip.name},", StringComparison.Ordinal);
        }
        var loops = pack.Clips.Where(static clip => clip.loop).Select(static clip => clip.name).ToHashSet();
        // Records name the sounds of shots and blows.
        var playedOnce = SoundsPlayedOnce.Select(static text => (text.Text, text.File, text.Line))
            .Concat(_data.OutsideNames.Where(static name => name.Kind == "sound").Select(static name => (name.Name, name.File, name.Line)));
        foreach (var (name, where, line) in playedOnce.Where(played => loops.Contains(played.Item1)))
            _problems.Add(where, line, $"{name} is a sound that goes on until it is stopped, and here one is needed that ends by itself");
    }

    void ReadTrees()
    {
        foreach (string file in Resources.Content.Files.Where(file => file.EndsWith(".yaml", StringComparison.Ordinal)).Order(StringComparer.Ordinal))
            ReadTree(file);
    }

    void ReadTree(string file)
    {
        string folder = file.Split('/')[0], path = file[(folder.Length + 1)..^".yaml".Length];
        Action? read = folder switch
        {
            "templates" => () => ReadTemplate(file, path),
            "assets" => () => LookForGaps(file, [Resources.Load<DataAsset>(path)!]),
            "scenes" => () => ReadScene(file, path),
            _ => null,
        };
        if (read == null || !_problems.Try(file, read))
            return;
        var tree = Yaml.Read(file, Resources.Content.ReadText(file))!;
        new TreeNames(file, Look).Read(tree);
        if (tree is YamlMappingNode root)
            LookForStrangeParts(file, root, null);
    }

    void ReadTemplate(string file, string path)
    {
        var template = Resources.Load<SceneObject>(path)!;
        LookForGaps(file, template.GetComponentsInChildren<Component>(inactive: true));
        LookForDeadButtons(file, template);
        if (path.StartsWith("UI/Windows/", StringComparison.Ordinal))
            LookForLostButtons(file, template);
        foreach (string thing in template.GetComponentsInChildren<ShootableAC>(inactive: true).Select(static part => part.What))
            if (_data.Entries.Find(entry => entry.Name == thing) is { Record: ConfShootable { damage_resolver.fn: "" } } entry)
                _data.Fault(entry, "", $"no shot can break {thing}: it needs \"damage_resolver: damage.Resolve\"");
        _data.Each<ProtoUnit>((at, unit) =>
        {
            if (unit.prefab == path && template.GetComponent<UnitModelController>() == null)
                _data.Fault(at, "prefab", $"{path} is no body: it lacks the component UnitModelController");
        });
        _data.Each<ProtoWeapon>((at, weapon) =>
        {
            if (weapon.prefab == path)
                CompareWeapon(at, weapon, file, template);
        });
    }

    /// <summary>With a reload that is faster than its movement, the weapon would fire while the hands still hold the magazine.</summary>
    void CompareWeapon(DesignData.Entry at, ProtoWeapon weapon, string file, SceneObject template)
    {
        float seconds = weapon.tech_stats.duration_reload;
        if (template.GetComponent<Demo.Scripts.Runtime.Base.Weapon>() is not { } model || template.GetComponent<WeaponModelController>() == null)
            _data.Fault(at, "prefab", $"{weapon.prefab} is no weapon: it lacks what \"use: Weapons/Weapon\" brings");
        else if (model.ReloadClip == null && Playable.IsPlayers(weapon))
            _data.Fault(at, "prefab", Invariant($"nobody would see how it is reloaded: the Weapon in {file} needs \"_reloadClip: {{Seconds: {seconds}}}\""));
        else if (model.ReloadClip?.Seconds > seconds)
            _data.Fault(at, "tech_stats", Invariant($"it reloads in {seconds} s, and _reloadClip in {file} takes {model.ReloadClip.Seconds}"));
    }

    void ReadScene(string file, string path)
    {
        var parts = Scenes.Check(path).GetComponentsInChildren<Component>(inactive: true);
        LookForGaps(file, parts);
        foreach (var part in parts.Where(static part => part is ISpawnPostProcessor && part.GetComponent<ConvertToEntityBase>() == null))
            Fault(part.Object, $"has a {part.GetType().Name}, which does nothing without the component ConvertToEntity");

        // What a spawner has below it only tells the script how somebody comes from there.
        var marks = _scripts.Texts.Where(static text => text.Function == "TRS_FindChild").Select(static text => text.Text).ToList();
        foreach (var child in parts.OfType<ecs.SpawnerAC>().SelectMany(static spawner => spawner.Transform).Where(child => !marks.Contains(child.Name)))
            _problems.Add(file, LineOf(file, $"name: {child.Name}"), $"no script looks for \"{child.Name}\" below a spawner{Spelling.OneOf(child.Name, marks)}");

        var units = parts.OfType<UnitObject>().ToList();
        foreach (var unit in units.Where(static unit => unit.WeaponAlias.Length > 0))
            if (!unit.NeedSpawnWeapon)
                Fault(unit.Object, "holds his _weaponAlias only with \"_needSpawnWeapon: true\"");
            else if (_data.Entries.Exists(entry => entry.Name == unit.WeaponAlias && entry.Record is ProtoWeapon { capacity: 0 }))
                Fault(unit.Object, "holds a weapon that fires only for the player");

        int standing = units.Count(static unit => unit.Party == EnumParty.EVIL);
        if (standing > 0 && !parts.OfType<UnitEntityCreator>().Any())
            _problems.Add(file, 1, "whoever stands there from the beginning needs an object with the component UnitEntityCreator, or he stays a doll");
        _data.Campaign.CheckEnemies(path, [.. parts.OfType<SpawnedStateAuthoringComponent>().Select(static part => part.Who)], standing,
            (script, name) => ScriptNames.In(_scripts).Any(text => text.Name == name && Path.GetFileNameWithoutExtension(text.File) == script));

        void Fault(SceneObject at, string text) => _problems.Add(file, LineOf(file, $"name: {at.Name}"), $"{at.Name} {text}");
    }

    /// <summary>The model on which a location is shown has to have a point for each of its levels.</summary>
    void CompareMaps()
    {
        var shown = new Dictionary<string, string>();
        foreach (var entry in _data.Campaign.Locations)
        {
            var location = (ConfLocation)entry.Record;
            string file = $"templates/{location.map_path}.yaml";
            if (location.map_path.Length > 0 && !shown.TryAdd(location.map_path, entry.Name))
                _data.Fault(entry, "map_path", $"{shown[location.map_path]} is shown on this map, too");
            else if (Resources.Content.Has(file))       // if not, the name itself is reported
                _problems.Try(file, () => CompareMap(entry, location));
        }
    }

    void CompareMap(DesignData.Entry entry, ConfLocation location)
    {
        if (Resources.Load<SceneObject>(location.map_path)?.GetComponent<MapView>() is not { } view || !Tables.Has("places/" + view.Model))
            return;
        var road = Tables.Read("places/" + view.Model)["road"];
        var (points, levels) = (new MapRoad(road).Levels.Count(), location.finish_level_index + 1 - location.start_level_index);
        if (points != levels)
            _data.Fault(entry, "levels", $"each level needs its point on the map: here are {levels}, and the road of places/{view.Model}.txt has {points} lines \"level X Y Z\"");
        foreach (var point in road.Below.Where(static point => point.Word == "level"))
            if (Vector3.Abs(point.Vector(0)) is { X: > WidestMap } or { Z: > LongestMap })
                throw point.Wrong($"this level lies off the map, where nobody can touch it: X goes from -{WidestMap} to {WidestMap}, Z from -{LongestMap} to {LongestMap}");
    }

    static IEnumerable<string> Files(string folder) => Resources.Content.Files.Where(file => file.StartsWith(folder, StringComparison.Ordinal));

    /// <summary>The object that a file is, and those that it names.</summary>
    static IEnumerable<string> ObjectsIn(string file) =>
        ObjectName().Matches(Resources.Content.ReadText(file)).Select(static match => match.Groups[1].Value).Append(Path.GetFileNameWithoutExtension(file));

    [GeneratedRegex(@"\bname: *""?([^,}""\s]+)")]
    private static partial Regex ObjectName();

    /// <summary>From 1; 0 when the file has it from another one.</summary>
    static int LineOf(string file, string text) =>
        Array.FindIndex(Resources.Content.ReadText(file).Split('\n'), line => line.Contains(text, StringComparison.Ordinal)) + 1;

    /// <summary>A field that is never null in the code must be filled in the file that has the component.</summary>
    void LookForGaps(string file, IEnumerable<object> parts)
    {
        foreach (object part in parts)
        {
            string type = part.GetType().Name;
            foreach (string gap in part is ShootableAC { CanBreak: false } ? ["_cols, and _health above 0, or no shot can break it"] : Authored.GapsIn(part))
                Fault(type, $"{type} needs its {gap}");
            foreach (var (members, button) in Authored.TwinsIn(part))
                Fault(type, $"{members} are one button, \"{button}\", and it can do only one thing");
        }

        // Searches the file only when there is a problem: it has hundreds of components.
        void Fault(string type, string text)
        {
            if (LineOf(file, type) is > 0 and var line)
                _problems.Add(file, line, text);
        }
    }

    /// <summary>Below "use" a child changes the part that has its name. With a typo in the name it would be a new one, and the part stay as it was.</summary>
    /// <param name="model">The part of the template that this node changes, if there is one.</param>
    void LookForStrangeParts(string file, YamlMappingNode node, Transform? model)
    {
        if (node.Text("use") is { Length: > 0 } used)
            model = Resources.Load<SceneObject>(used)?.Transform;
        var children = node.List("children").ToList();
        var named = children.Select(static child => child.Text("name")).ToHashSet();
        foreach (var child in children)
        {
            string name = child.Text("name");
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
        {
            var targets = button.Object.GetComponentsInChildren<Graphic>(inactive: true).FindAll(static graphic => graphic.IsTarget);
            if (targets.TrueForAll(HasNoSize) && LineOf(file, $"name: {button.Object.Name}") is > 0 and var line)
                _problems.Add(file, line, $"nobody can press the button \"{button.Object.Name}\": " + (targets.Count > 0 ? "it has no size" : "a Panel or Image on it needs \"IsTarget: true\""));
        }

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
                if (!canvas.Rect.Contains(new(button.Transform.Position.X, button.Transform.Position.Y)))
                    _problems.Add(file, LineOf(file, $"name: {button.Object.Name}"),
                        $"the button \"{button.Object.Name}\" lies outside some screens, where nobody can press it; \"wide: {{..}}\" in its rect places it on those that are wider than high");
        }
        Host.Current.ScreenSize = usual;
        window.Transform.SetParent(null, keepWorldPose: false);
    }
}
