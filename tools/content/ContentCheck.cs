// Checks all content. Reads every file as the game does. Then looks for names that lead nowhere, and for files that contradict each other.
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
    /// <summary>Each level has a point on the map in the menu. These are the largest X and Z that such a point can have.</summary>
    const int MapEdgeX = 3, MapEdgeZ = 5;

    const string SoundList = "assets/SoundPack.yaml";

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
        // Checking the layout of levels takes seconds. So it runs on another thread, and only after changes.
        var scenes = check._data.All<ConfLevel>().Select(static level => level.prefab)
            .Concat(check._data.All<ConfSpecialOperation>().Select(static operation => operation.scene)).Distinct().ToList();
        var layout = Task.Run(() => Packing.OnceFor(content, packed, "layout", ["places", "scenes", "shapes", "templates"],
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
            () => new Counterparts(_data, _scripts).Check([.. _lookedUp, .. _codeTexts.Value, .. _scripts.Parts]),
            LookForIdleFunctions,
            LookForIdleComponents,
            new Playable(_data).Check,
            () => Copies.Check(_data, [.. SoundsPlayedOnce.Select(static text => text.Text)], _codeTexts.Value),
        ];
        // An exception in one check must not hide what the others find.
        foreach (var step in steps)
            _problems.Try("", step);
    }

    IEnumerable<Quill.NamedText> SoundsPlayedOnce => _scripts.Texts.Where(static text => text.Function == "Sound_PlayOneShot");

    void CompareSounds()
    {
        if (!Resources.Content.Has(SoundList) || Resources.Load<SoundPack>("SoundPack") is not { } pack)
            return;
        CheckSoundList(pack);
        CheckLoopsAreStopped(pack);
    }

    void CheckSoundList(SoundPack pack)
    {
        string[] lines = Resources.Content.ReadText(SoundList).Split('\n');
        foreach (var clip in pack.Clips)
        {
            int line = Array.FindIndex(lines, IsItsLine) + 1;
            if (pack.Clips.First(other => other.name == clip.name) != clip)
                _problems.Add(SoundList, Array.FindLastIndex(lines, IsItsLine) + 1, $"{clip.name} is listed twice");
            if (clip.clip is { Name: var recipe } && recipe != clip.name && TableCheck.Has("sounds", clip.name))
                _problems.Add(new(SoundList, line, $"this plays the sound {recipe}, although there is one called {clip.name}", IsMistake: false));
            if (clip.volume is not (>= 0 and <= 1))
                _problems.Add(SoundList, line, "'volume' has to be 0 to 1");

            bool IsItsLine(string line) => line.Contains($"name: {clip.name},", StringComparison.Ordinal);
        }
    }

    /// <summary>Checks that scripts stop all looping sounds, and no others.</summary>
    void CheckLoopsAreStopped(SoundPack pack)
    {
        var stopped = _scripts.Texts.Where(static text => text.Function == "Sound_Stop").Select(static text => text.Text).ToHashSet();
        foreach (var clip in pack.Clips)
        {
            int line = LineOf(SoundList, $"name: {clip.name},");
            bool mayBeStopped = stopped.Contains(clip.name) || _codeTexts.Value.Contains(clip.name);
            if (!clip.loop && stopped.Contains(clip.name))
                _problems.Add(SoundList, line, $"scripts stop {clip.name}, but it ends by itself: it needs \"loop: true\"");
            if (clip.loop && !mayBeStopped && _scripts.Problems.Count == 0)
                _problems.Add(SoundList, line, $"{clip.name} never ends: no script stops it");
        }

        var loops = pack.Clips.Where(static clip => clip.loop).Select(static clip => clip.name).ToHashSet();
        // Nothing stops these sounds, so they must not loop.
        var playedOnce = SoundsPlayedOnce.Select(static text => (text.Text, text.File, text.Line))
            .Concat(_data.OutsideNames.Where(static name => name.Kind == "sound").Select(static name => (name.Name, name.File, name.Line)));
        foreach (var (name, where, line) in playedOnce.Where(played => loops.Contains(played.Item1)))
            _problems.Add(where, line, $"{name} is a looping sound, but a sound that ends by itself is needed here");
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
                _data.Fault(at, "prefab", $"{path} cannot be the body of a unit: it has no component UnitModelController");
        });
        _data.Each<ProtoWeapon>((at, weapon) =>
        {
            if (weapon.prefab == path)
                CompareWeapon(at, weapon, file, template);
        });
    }

    /// <summary>Checks that a weapon has an animation for its reload, and that the reload is not shorter than the animation.</summary>
    void CompareWeapon(DesignData.Entry at, ProtoWeapon weapon, string file, SceneObject template)
    {
        float seconds = weapon.tech_stats.duration_reload;
        if (template.GetComponent<Demo.Scripts.Runtime.Base.Weapon>() is not { } model || template.GetComponent<WeaponModelController>() == null)
            _data.Fault(at, "prefab", $"{weapon.prefab} is no weapon: its template needs \"use: Weapons/Weapon\"");
        else if (model.ReloadClip == null && Playable.IsPlayers(weapon))
            _data.Fault(at, "prefab", Invariant($"its reload would have no animation: the Weapon in {file} needs \"_reloadClip: {{Seconds: {seconds}}}\""));
        else if (model.ReloadClip?.Seconds > seconds)
            _data.Fault(at, "tech_stats", Invariant($"it reloads in {seconds} s, but the animation in {file} (_reloadClip) takes {model.ReloadClip.Seconds} s"));
    }

    void ReadScene(string file, string path)
    {
        var parts = Scenes.Check(path).GetComponentsInChildren<Component>(inactive: true);
        LookForGaps(file, parts);
        foreach (var part in parts.Where(static part => part is ISpawnPostProcessor && part.GetComponent<ConvertToEntityBase>() == null))
            Fault(file, part, $"has a {part.GetType().Name}, which does nothing without the component ConvertToEntity");
        CheckMarks(file, parts);
        CheckHeldWeapons(file, parts);

        int standing = parts.OfType<UnitObject>().Count(static unit => unit.Party == EnumParty.EVIL);
        if (standing > 0 && !parts.OfType<UnitEntityCreator>().Any())
            _problems.Add(file, 1, "the enemies in this scene need an object with the component UnitEntityCreator, or they never move");
        _data.Campaign.CheckEnemies(path, [.. parts.OfType<SpawnedStateAuthoringComponent>().Select(static part => part.Who)], standing, Names);

        bool Names(string script, string enemy) =>
            ScriptNames.In(_scripts).Any(text => text.Name == enemy && Path.GetFileNameWithoutExtension(text.File) == script);
    }

    /// <summary>Reports children of spawners if no script uses their names. The names are probably misspelt.</summary>
    void CheckMarks(string file, List<Component> parts)
    {
        var known = _scripts.Texts.Where(static text => text.Function == "TRS_FindChild").Select(static text => text.Text).ToList();
        foreach (var mark in parts.OfType<ecs.SpawnerAC>().SelectMany(static spawner => spawner.Transform).Where(mark => !known.Contains(mark.Name)))
            _problems.Add(file, LineOf(file, $"name: {mark.Name}"), $"no script looks for \"{mark.Name}\" below a spawner{Spelling.OneOf(mark.Name, known)}");
    }

    void CheckHeldWeapons(string file, List<Component> parts)
    {
        foreach (var unit in parts.OfType<UnitObject>().Where(static unit => unit.WeaponAlias.Length > 0))
            if (!unit.NeedSpawnWeapon)
                Fault(file, unit, "gets its _weaponAlias only with \"_needSpawnWeapon: true\"");
            else if (_data.Entries.Exists(entry => entry.Name == unit.WeaponAlias && entry.Record is ProtoWeapon { capacity: 0 }))
                Fault(file, unit, "has a weapon that only the player can fire");
    }

    void Fault(string file, Component at, string text) => _problems.Add(file, LineOf(file, $"name: {at.Object.Name}"), $"{at.Object.Name} {text}");

    /// <summary>Checks that each level has a point on the map of its location.</summary>
    void CompareMaps()
    {
        var shown = new Dictionary<string, string>();
        foreach (var entry in _data.Campaign.Locations)
        {
            var location = (ConfLocation)entry.Record;
            string file = $"templates/{location.map_path}.yaml";
            if (location.map_path.Length > 0 && !shown.TryAdd(location.map_path, entry.Name))
                _data.Fault(entry, "map_path", $"{shown[location.map_path]} has the same map");
            else if (Resources.Content.Has(file))       // if the map's file is missing, another check reports it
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
            _data.Fault(entry, "levels", $"each level needs a point on the map: the location has {levels}, but the road in places/{view.Model}.txt has {points} lines \"level X Y Z\"");
        foreach (var point in road.Below.Where(static point => point.Word == "level"))
            if (Vector3.Abs(point.Vector(0)) is { X: > MapEdgeX } or { Z: > MapEdgeZ })
                throw point.Wrong($"this level is off the map, where it cannot be tapped: X has to be -{MapEdgeX} to {MapEdgeX}, and Z -{MapEdgeZ} to {MapEdgeZ}");
    }

    static IEnumerable<string> Files(string folder) => Resources.Content.Files.Where(file => file.StartsWith(folder, StringComparison.Ordinal));

    /// <summary>Returns the name of a scene or template, and the names of all objects in it.</summary>
    static IEnumerable<string> ObjectsIn(string file) =>
        ObjectName().Matches(Resources.Content.ReadText(file)).Select(static match => match.Groups[1].Value).Append(Path.GetFileNameWithoutExtension(file));

    [GeneratedRegex(@"\bname: *""?([^,}""\s]+)")]
    private static partial Regex ObjectName();

    /// <summary>Returns the number of the first line with this text, counted from 1, or 0 if there is none.</summary>
    static int LineOf(string file, string text) =>
        Array.FindIndex(Resources.Content.ReadText(file).Split('\n'), line => line.Contains(text, StringComparison.Ordinal)) + 1;

    /// <summary>Reports components that lack a needed field.</summary>
    void LookForGaps(string file, IEnumerable<object> parts)
    {
        foreach (object part in parts)
        {
            string type = part.GetType().Name;
            IEnumerable<string> gaps = part is ShootableAC { CanBreak: false } ? ["_cols, and _health above 0, or no shot can break it"] : Authored.GapsIn(part);
            foreach (string gap in gaps)
                Fault(type, $"{type} needs its {gap}");
            foreach (var (members, button) in Authored.TwinsIn(part))
                Fault(type, $"{members} are the same button, \"{button}\", but it can do only one thing");
        }

        // If a component comes from a template, only the check of the template reports the fault.
        void Fault(string type, string text)
        {
            if (LineOf(file, type) is > 0 and var line)
                _problems.Add(file, line, text);
        }
    }

    /// <summary>Finds typos in the names of template parts. With a typo, the file adds a new object instead of changing the part.</summary>
    /// <param name="model">The object of the template that this node changes, or null if the node adds a new one.</param>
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

    /// <summary>Reports buttons that cannot be tapped, because they have no image that takes touches.</summary>
    void LookForDeadButtons(string file, SceneObject template)
    {
        foreach (var button in template.GetComponentsInChildren<Button>(inactive: true))
        {
            var targets = button.Object.GetComponentsInChildren<Graphic>(inactive: true).FindAll(static graphic => graphic.IsTarget);
            if (targets.TrueForAll(HasNoSize) && LineOf(file, $"name: {button.Object.Name}") is > 0 and var line)
                _problems.Add(file, line, $"the button \"{button.Object.Name}\" cannot be tapped: " + (targets.Count > 0 ? "it has no size" : "a Panel or Image on it needs \"IsTarget: true\""));
        }

        static bool HasNoSize(Graphic graphic)
        {
            if (graphic.Transform is not RectTransform rect)
                return false;
            bool hasWidth = rect.SizeDelta.X > 0 || rect.AnchorMin.X != rect.AnchorMax.X;
            bool hasHeight = rect.SizeDelta.Y > 0 || rect.AnchorMin.Y != rect.AnchorMax.Y;
            return !hasWidth || !hasHeight;
        }
    }

    /// <summary>Checks that all buttons of a window are inside the screen, both on upright and on wide screens.</summary>
    void LookForLostButtons(string file, SceneObject window)
    {
        if (Resources.Load<SceneObject>("Main/Windows")?.Transform is not RectTransform canvas)
            return;
        var usual = Host.Current.ScreenSize;
        window.Transform.SetParent(canvas, keepWorldPose: false);
        foreach (var screen in new[] { usual, new(usual.Y, usual.X) })
        {
            Host.Current.ScreenSize = screen;
            canvas.SizeDelta = Vector2.Zero;            // makes the window fit the new screen
            window.GetComponentsInChildren<LayoutGroup>(inactive: true).ForEach(static group => group.Arrange());
            foreach (var button in window.GetComponentsInChildren<Button>(inactive: true).Where(static button => button.GetComponentInParent<ScrollView>() == null))
                if (!canvas.Rect.Contains(new(button.Transform.Position.X, button.Transform.Position.Y)))
                    _problems.Add(file, LineOf(file, $"name: {button.Object.Name}"),
                        $"the button \"{button.Object.Name}\" is outside the screen on some devices; \"wide: {{..}}\" in its rect sets its place on screens that are wider than high");
        }
        Host.Current.ScreenSize = usual;
        window.Transform.SetParent(null, keepWorldPose: false);
    }
}
