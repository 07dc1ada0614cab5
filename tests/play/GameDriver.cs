using System.Globalization;
using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Logs;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>
/// Plays the whole game as a person does, without a window: it sees windows, texts and where things stand on the screen, and
/// has one finger. Any line of error in the log ends the game.
/// </summary>
sealed class GameDriver : IDisposable
{
    public const float Frame = 1 / 60f;

    readonly Host _host;
    readonly string? _ownFolder;
    readonly SmallScene? _scene;
    readonly List<string> _errors = [];
    Vector2 _finger;

    /// <param name="folder">Of the player's files, which stay there; without one he is new, and they go with the game.</param>
    /// <param name="scene">Is played in the place of the level that begins.</param>
    public GameDriver(string? folder = null, int seed = 1, SmallScene? scene = null)
    {
        folder ??= _ownFolder = Directory.CreateTempSubdirectory("game").FullName;
        _scene = scene;
        G.AddComponentTypes();
        _host = new(new() { Content = scene == null ? FolderContent.OfGame() : SmallScene.Content, Storage = new Storage(folder), Seed = seed, PhysicsStep = Frame });
        Log.OnError = _errors.Add;
        Scenes.Load("loader");
    }

    /// <summary>A failure that the test brings about itself: lines with this text do not end the game.</summary>
    public string? Expected { get; set; }

    /// <summary>What the player puts on or buys before the level begins.</summary>
    public Action? Prepare { get; set; }

    /// <summary>Seconds that a frame takes.</summary>
    public float Pace { get; set; } = Frame;

    /// <summary>Seconds that a level may load; more where its light is baked by few processors.</summary>
    public float Patience { get; init; } = 20;

    /// <summary>Called in place of each frame, with that frame.</summary>
    public Action<Action>? Around { get; init; }

    public bool IsDown => Pointer.Current.IsDown;

    /// <summary>False in the menu, where nothing of a level can be asked for.</summary>
    public static bool HasLevel => G.ECS?.Has(EnumWorld.LEVEL) == true;

    public static EntityWorld Level => G.ECS!.Get(EnumWorld.LEVEL).World;

    public static Entity Unit => new FilterQuery().With<ecs.Unit>().With<ecs.IsPlayerControlTag>().In(Level).First;

    public static List<Entity> Enemies
    {
        get
        {
            var found = new List<Entity>();
            foreach (var unit in new FilterQuery().With<ecs.Unit>().Without<ecs.IsPlayerControlTag>().In(Level))
                if (unit.Get<ecs.Health>().IsAlive && unit.Get<ecs.Party>().type == EnumParty.EVIL)
                    found.Add(unit);
            return found;
        }
    }

    /// <summary>Parts of machines and lamps that ask to be shot at: they are red.</summary>
    static readonly HashSet<string> Weak = ["@things/toll_tyre", "@things/toll_tank", "@things/hub", "@things/crawler", "@things/lamp"];

    /// <summary>They, and what a sign points at.</summary>
    public static List<Entity> RedParts
    {
        get
        {
            var found = new List<Entity>();
            var signs = Scenes.FindAll<UIFollowItem>().Select(static sign => sign.GetComponent<UpdatedAnchorToTarget>()!.Target).ToList();
            foreach (var part in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                if (part.Get<ecs.Health>().IsAlive && (Weak.Contains(part.Get<ecs.Shootable>().Config!.strid)
                    || signs.Exists(target => target is not null && target.IsAlive() && Vector3.Distance(target.Position, part.Get<ecs.TRS>().pos) < 0.1f)))
                    found.Add(part);
            return found;
        }
    }

    /// <summary>What could be taken for this enemy from afar.</summary>
    public static int CountDolls(Entity enemy)
    {
        int count = 0;
        if (enemy.Has<ecs.Unit>() && enemy.Get<ecs.Unit>().proto!.strid == "@units/heron")
            foreach (var thing in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                count += thing.Get<ecs.Health>().IsAlive && thing.Get<ecs.Shootable>().Config!.strid == "@things/straw_heron" ? 1 : 0;
        return count;
    }

    /// <summary>What does the work of a magazine when it is shot: barrels, hooks, panels, balconies.</summary>
    public static List<Entity> Things
    {
        get
        {
            var found = new List<Entity>();
            foreach (var part in new FilterQuery().With<ecs.Shootable>().With<ecs.Health>().In(Level))
                if (part.Get<ecs.Health>().IsAlive && !part.Has<ecs.CoverLink>() && !Weak.Contains(part.Get<ecs.Shootable>().Config!.strid))
                    found.Add(part);
            return found;
        }
    }

    public static string State(Entity unit) => unit.Get<ecs.State>().name ?? "";

    /// <summary>Hits a unit harder than anybody can bear; it falls in the next frame.</summary>
    /// <param name="by">Otherwise the player.</param>
    /// <param name="push">Where its body is thrown, and how hard.</param>
    public static void Strike(Entity unit, Entity? by = null, Vector3 push = default) => unit.World!.NewEntity().Set(new ecs.DamageEvent
    {
        receiver = unit, inflictor = by ?? Unit,
        data = new() { Amount = 100000, Force = push, Collider = unit.Has<ecs.UnitView>() ? unit.Get<ecs.UnitView>().Model?.GetColliderFromEffector("Chest") : null },
    });

    /// <summary>Gives the player all of his health back: done in each frame, nobody beats him.</summary>
    public static void Heal() => Unit.Get<ecs.Health>().Current = Unit.Get<ecs.Health>().Max;

    public void Step()
    {
        if (Around == null)
            _host.Step(Pace);
        else
            Around(() => _host.Step(Pace));
        _errors.RemoveAll(line => Expected != null && line.Contains(Expected, StringComparison.Ordinal));
        if (_errors.Count > 0)
            throw new InvalidOperationException(string.Join('\n', _errors));
    }

    public void Wait(float seconds)
    {
        for (float left = seconds; left > 0; left -= Pace)
            Step();
    }

    /// <summary>Plays on until something has happened; fails when it takes longer.</summary>
    public void Until(string what, float seconds, Func<bool> done, Action? meanwhile = null)
    {
        for (float left = seconds; !done(); left -= Pace)
        {
            if (left <= 0)
                throw new TimeoutException($"Not within {seconds} s: {what}. Seen: {string.Join(", ", Windows.Select(window => window.Name))}");
            meanwhile?.Invoke();
            Step();
        }
    }

    /// <summary>None before start-up has come to them.</summary>
    static IReadOnlyList<Window> Windows => G.ECS == null ? [] : UI.GetVisibleStack();

    public static bool Sees(string window) => Windows.Any(seen => seen.Name == window);

    /// <summary>A level has loaded, and nobody has won or lost it.</summary>
    public static bool IsInLevel() => Sees("PlayerWindow") && !Sees("LoadLevelWindow");

    public static Transform Find(string window, string path) =>
        Windows.Single(seen => seen.Name == window).Transform.Find(path) ?? throw new ArgumentException($"{window} has no {path}");

    public static string Text(string window, string path) => Find(window, path).GetComponent<Label>()!.Text;

    /// <summary>The first number of a text.</summary>
    public static int Number(string window, string path) =>
        int.Parse(string.Concat(Text(window, path).SkipWhile(sign => !char.IsDigit(sign)).TakeWhile(char.IsDigit)), CultureInfo.InvariantCulture);

    /// <summary>Waits until the button can be hit where it is seen, and touches it there.</summary>
    public void Press(string window, string path, float within = 10)
    {
        Until($"{window}/{path} can be pressed", within, () => Sees(window) && Find(window, path) is { Object.ActiveInScene: true } button
            && button.GetComponentInChildren<Button>() is { CanBePressed: true } && IsHit(button));
        Wait(0.2f);
        Touch(PixelOf(Find(window, path)));
    }

    public void Touch(Transform element) => Touch(PixelOf(element));

    public void Touch(Vector2 pixel)
    {
        Pointer.Current.Press(pixel);
        Wait(0.05f);
        Pointer.Current.Release(pixel);
        Step();
    }

    /// <summary>From the first start to the fight of a level, as if those before it had been won. False when there is no such level.</summary>
    /// <param name="harder">The enemies are as strong as if they were so many levels higher.</param>
    public bool Begin(int level, float harder = 0)
    {
        Press("GDPRWindow", "Card/Accept");
        Until("the menu", Patience, static () => Sees("MainWindow") && !G.MainLoaderIsVisible);
        if (level > WorldNavigator.Levels.Count)
            return false;
        _scene?.Replace(WorldNavigator.Levels[level - 1]);
        HaveWon(level - 1);
        Prepare?.Invoke();
        if (harder != 0)
        {
            var enemies = G.Configs.Get<ConfLevelDifficulty>($"@difficulty/level_{level}");
            enemies.hp_mult *= MathF.Pow(1.06f, harder);
            enemies.damage_mult *= MathF.Pow(1.09f, harder);
        }
        Press("MainWindow", "Pages/Content/Level/Card/Play");
        if (WorldNavigator.Levels[level - 1].is_boss)
            Press("BossDescriptionWindow", "Card/Close");
        Until("the level", Patience, IsInLevel);
        return true;
    }

    /// <param name="level">Its file in configs/levels: other levels may join those before it.</param>
    public bool Begin(string level) => Begin(LevelList.NumberOf(level));

    /// <summary>A new player hides in this level, and somebody is there to shoot at.</summary>
    public static GameDriver InFight(string level, Action? prepare = null)
    {
        var driver = new GameDriver { Prepare = prepare };
        driver.Begin(level);
        driver.AwaitEnemies();
        return driver;
    }

    /// <summary>From the menu into the level that it offers.</summary>
    public void Play()
    {
        Press("MainWindow", "Pages/Content/Level/Card/Play", 20);
        Until("the level", Patience, IsInLevel);
    }

    /// <summary>From the first start to the fight of a special operation, in the order of their cards.</summary>
    /// <param name="won">So many levels have been won before.</param>
    public void BeginOperation(string card, int won = 18)
    {
        Press("GDPRWindow", "Card/Accept");
        Until("the menu", Patience, static () => Sees("MainWindow") && !G.MainLoaderIsVisible);
        HaveWon(won);
        Wait(1.5f);
        Press("MainWindow", "Menu/Operations");
        Wait(1);
        string button = Find("MainWindow", $"Pages/Content/Operations/List/Cards/{card}").GetComponentsInChildren<Button>()
            .First(static button => button.Name.StartsWith("PlayOperationButton", StringComparison.Ordinal)).Name;
        Press("MainWindow", $"Pages/Content/Operations/List/Cards/{card}/{button}");
        Until("the operation", Patience, static () => Sees("OperationWindow") && !Sees("LoadLevelWindow"));
    }

    static void HaveWon(int levels)
    {
        for (int i = 0; i < levels; i++)
            Save.Progress.SetCompleted(WorldNavigator.Locations.Find(location => i <= location.finish_level_index)!.id, WorldNavigator.Levels[i].id, true);
        if (levels > 0)
            Save.Tutorial.AddCompleted("FirstFight");
        Belongings.Give(levels);
    }

    /// <summary>Plays on until the unit hides and there is somebody to shoot at.</summary>
    public void AwaitEnemies() => Until("enemies", 30, static () => Enemies.Count > 0 && State(Unit) == "cover");

    /// <summary>Gives a level or an operation up; the menu comes, or what the operation pays.</summary>
    public void Leave()
    {
        Press("LevelPauseWindow", "Pause");
        Press("LevelPauseWindow", "Panel/Card/Map");
    }

    public void LeaveForMenu()
    {
        Leave();
        Until("the menu", 10, static () => Sees("MainWindow"));
        Wait(2);
    }

    /// <summary>Puts the finger down beside every button: the unit leaves its cover.</summary>
    public void ComeOut()
    {
        if (IsDown)
            return;
        _finger = _host.ScreenSize * new Vector2(0.5f, 0.35f);
        Pointer.Current.Press(_finger);
        Step();
    }

    public void Hide()
    {
        if (IsDown)
            Pointer.Current.Release(_finger);
        Step();
    }

    /// <summary>Draws the aim toward a point of the world, as far as a finger gets in one frame.</summary>
    /// <param name="miss">So many units of the canvas beside it.</param>
    public void AimAt(Vector3 point, Vector2 miss = default)
    {
        var seen = CameraManager.Main.WorldToScreen(point) + new Vector3(miss * UI.Canvas.ScaleFactor, 0);
        var aim = UI.GetWindow<PointAimWindow>()!.GetScreenAimPos();
        _finger += (new Vector2(seen.X, seen.Y) - new Vector2(aim.X, aim.Y)) * (Pace == Frame ? 0.15f : 1 - MathF.Pow(0.85f, Pace / Frame));
        Pointer.Current.Move(_finger);
    }

    /// <summary>Shoots at whoever can be seen, and stays in its own cover while there is nobody.</summary>
    public void Fight(string part = "Head")
    {
        var target = Enemies.Where(static enemy => Look(enemy) != null)
            .OrderBy(enemy => Vector3.Distance(enemy.Get<ecs.TRS>().pos, Unit.Get<ecs.TRS>().pos)).FirstOrDefault();
        if (!target.IsAlive || State(Unit) is "run" or "dead")
        {
            if (IsDown)
                Hide();
            return;
        }
        var point = IsSeen(target, part) ? PartOf(target, part) : Look(target)!.Value;
        ComeOut();                                  // a frame passes, and he may hide
        AimAt(point);
        if (WaitsForRelease && !Unit.Has<ecs.BlockShotTag>())
            Hide();
    }

    /// <summary>The weapon in his hand fires when the finger lifts.</summary>
    public static bool WaitsForRelease => Unit.Get<ecs.ActiveWeapon>().Entity is { IsAlive: true } weapon && weapon.Get<ecs.Weapon>().Proto!.shoot_type == EnumWeaponShootType.RELEASE_TO_SHOT;

    /// <summary>What one would aim at of this enemy: the largest part that can be seen from the camera; none when he is hidden.</summary>
    public static Vector3? Look(Entity enemy)
    {
        if (enemy.Has<ecs.Shootable>())
            return LookAtPart(enemy);
        foreach (string part in (ReadOnlySpan<string>)["Chest", "Head", "Hips"])
            if (IsSeen(enemy, part))
                return PartOf(enemy, part);
        return null;
    }

    static Vector3? LookAtPart(Entity part)
    {
        var camera = CameraManager.Main;
        foreach (var collider in part.Get<ecs.DamageableColliders>().Colliders)
        {
            var point = collider.Bounds.Center;
            if (camera.WorldToViewport(point) is { X: > 0.06f and < 0.94f, Y: > 0 and < 1, Z: > 0 }
                && Physics.Raycast(camera.Transform.Position, point - camera.Transform.Position, out var hit) && ReferenceEquals(hit.Collider, collider))
                return point;
        }
        return null;
    }

    /// <summary>It is in the picture, and nothing stands before its middle, not even the player's own body.</summary>
    public static bool IsSeen(Entity enemy, string part)
    {
        var camera = CameraManager.Main;
        if (enemy.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part) == null)       // machines have one part only
            return false;
        var point = PartOf(enemy, part);
        if (camera.WorldToViewport(point) is not { X: > 0.06f and < 0.94f, Y: > 0 and < 1, Z: > 0 })      // the aim gets no further
            return false;
        return Physics.Raycast(camera.Transform.Position, point - camera.Transform.Position, out var hit)
            && hit.Collider!.Object.Layer != Layers.IndexOf("Wall")                             // a door that somebody carries
            && ReferenceEquals(hit.Collider.GetComponentInParent<UnitModelController>(), enemy.Get<ecs.UnitView>().Model);
    }

    public static Vector3 PartOf(Entity unit, string part) => unit.Get<ecs.UnitView>().Model!.GetColliderFromEffector(part)!.Bounds.Center;

    /// <summary>Another window comes to the front, or this one again.</summary>
    public void Focus(bool focused)
    {
        _host.Focus(focused);
        Step();
    }

    /// <summary>Closes the game as its window does.</summary>
    public void Quit() => _host.Quit();

    public void Dispose()
    {
        Log.OnError = null;
        _host.Dispose();
        if (_ownFolder != null)
            Directory.Delete(_ownFolder, recursive: true);
    }

    static Vector2 PixelOf(Transform element) => UI.Canvas.ToScreen(element.Position + new Vector3(((RectTransform)element).Rect.Center, 0));

    /// <summary>Nothing else lies over its middle.</summary>
    public static bool IsHit(Transform element)
    {
        for (Transform? at = Pointer.Find(PixelOf(element))?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at, element))
                return true;
        return false;
    }
}
