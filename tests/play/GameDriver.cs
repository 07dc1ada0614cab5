using System.Globalization;
using System.Numerics;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Engine.Entities;
using Korvel.Logs;
using Korvel.Vosk.Core;

namespace Korvel.Vosk.Tests;

/// <summary>Plays the game without a window, and touches the screen like a player. Throws an exception if the game logs an error.</summary>
sealed partial class GameDriver : IDisposable
{
    public const float Frame = 1 / 60f;

    readonly Host _host;
    readonly string? _ownFolder;
    readonly SmallScene? _scene;
    readonly List<string> _errors = [];
    Vector2 _finger;

    /// <param name="folder">The player's data folder. Null for a new player with a temporary folder.</param>
    /// <param name="scene">A small scene that replaces the level.</param>
    public GameDriver(string? folder = null, int seed = 1, SmallScene? scene = null)
    {
        folder ??= _ownFolder = Directory.CreateTempSubdirectory("game").FullName;
        _scene = scene;
        G.AddComponentTypes();
        _host = new(new() { Content = scene == null ? FolderContent.OfGame() : SmallScene.Content, Storage = new Storage(folder), Seed = seed, PhysicsStep = Frame });
        Log.OnError = _errors.Add;
        Scenes.Load("loader");
    }

    /// <summary>Errors that contain this text do not end the game.</summary>
    public string? Expected { get; set; }

    /// <summary>Called before the level begins.</summary>
    public Action? Prepare { get; set; }

    /// <summary>Seconds per frame.</summary>
    public float Pace { get; set; } = Frame;

    /// <summary>Seconds that a level may take to load.</summary>
    public float Patience { get; init; } = 20;

    /// <summary>Called for each frame, to measure how long it takes. The argument is an action that runs the frame, and must be called.</summary>
    public Action<Action>? Around { get; init; }

    public bool IsDown => Pointer.Current.IsDown;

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

    /// <summary>Runs frames until the condition is true. Throws an exception if that takes too long.</summary>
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

    /// <summary>The visible windows. Empty while the game starts.</summary>
    static IReadOnlyList<Window> Windows => G.ECS == null ? [] : UI.GetVisibleStack();

    public static bool Sees(string window) => Windows.Any(seen => seen.Name == window);

    /// <summary>Whether a fight is running: the level is loaded, and neither won nor lost.</summary>
    public static bool IsInLevel() => Sees("PlayerWindow") && !Sees("LoadLevelWindow");

    public static Transform Find(string window, string path) =>
        Windows.Single(seen => seen.Name == window).Transform.Find(path) ?? throw new ArgumentException($"{window} has no {path}");

    public static string Text(string window, string path) => Find(window, path).GetComponent<Label>()!.Text;

    /// <summary>Returns the first number in the text of a label.</summary>
    public static int Number(string window, string path) =>
        int.Parse(string.Concat(Text(window, path).SkipWhile(sign => !char.IsDigit(sign)).TakeWhile(char.IsDigit)), CultureInfo.InvariantCulture);

    /// <summary>Waits until a button is visible and enabled, and taps it.</summary>
    public void Press(string window, string path, float within = 10)
    {
        Until($"{window}/{path} can be pressed", within, () => Sees(window) && CanBePressed(Find(window, path)));
        Wait(0.2f);
        Touch(PixelOf(Find(window, path)));

        static bool CanBePressed(Transform part) =>
            part.Object.ActiveInScene && part.GetComponentInChildren<Button>() is { CanBePressed: true } && IsHit(part);
    }

    public void Touch(Transform element) => Touch(PixelOf(element));

    public void Touch(Vector2 pixel)
    {
        Pointer.Current.Press(pixel);
        Wait(0.05f);
        Pointer.Current.Release(pixel);
        Step();
    }

    /// <summary>The finger with which a lesson points at something, or null.</summary>
    public static Transform? Pointed => Sees("TutorialWindow") ? UI.GetWindow<TutorialWindow>()!.GetComponentInChildren<TutorialFinger>()?.Transform : null;

    /// <summary>Taps where the lesson points, until the lesson is over. Returns the number of taps.</summary>
    public int FollowLesson()
    {
        int touches = 0;
        for (; Pointed is { } finger; touches++)
        {
            if (touches > 30)
                throw new TimeoutException("The lesson leads nowhere");
            Touch(finger);
            Wait(1);
        }
        return touches;
    }

    /// <summary>Starts a new game and begins a level, as if all earlier levels were won. Returns false if there is no such level.</summary>
    /// <param name="harder">1 makes the enemies about as strong as in the next level, -1 as in the level before.</param>
    public bool Begin(int level, float harder = 0)
    {
        EnterMenu();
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

    /// <param name="level">The name of the level's file in configs/levels.</param>
    public bool Begin(string level) => Begin(LevelList.NumberOf(level));

    /// <summary>Begins a level in a new game, and waits until the player is in cover and there is an enemy.</summary>
    public static GameDriver InFight(string level, Action? prepare = null)
    {
        var driver = new GameDriver { Prepare = prepare };
        driver.Begin(level);
        driver.AwaitEnemies();
        return driver;
    }

    /// <summary>Begins the next level from the menu.</summary>
    public void Play()
    {
        Press("MainWindow", "Pages/Content/Level/Card/Play", 20);
        Until("the level", Patience, IsInLevel);
    }

    /// <param name="next">The player's next level: the name of its file in configs/levels.</param>
    public void BeginOperation(string card, string next = "river_1") => BeginOperation(card, LevelList.NumberOf(next) - 1);

    /// <summary>Starts a new game and begins an operation, as if the player had won the first levels.</summary>
    /// <param name="won">How many levels count as won.</param>
    public void BeginOperation(string card, int won)
    {
        EnterMenu();
        HaveWon(won);
        Prepare?.Invoke();
        PlayOperation(card);
    }

    /// <param name="card">The name of the operation's card in the menu, such as "LongWatch".</param>
    public void PlayOperation(string card)
    {
        Wait(1.5f);
        Press("MainWindow", "Menu/Operations");
        Wait(1);
        string button = Find("MainWindow", $"Pages/Content/Operations/List/Cards/{card}").GetComponentsInChildren<Button>()
            .First(static button => button.Name.StartsWith("PlayOperationButton", StringComparison.Ordinal)).Name;
        Press("MainWindow", $"Pages/Content/Operations/List/Cards/{card}/{button}");
        Until("the operation", Patience, static () => Sees("OperationWindow") && !Sees("LoadLevelWindow"));
    }

    /// <summary>Answers the question at the first start, and waits for the menu.</summary>
    void EnterMenu()
    {
        Press("GDPRWindow", "Card/Accept");
        Until("the menu", Patience, static () => Sees("MainWindow") && !G.MainLoaderIsVisible);
    }

    static void HaveWon(int levels)
    {
        for (int i = 0; i < levels; i++)
            Save.Progress.SetCompleted(WorldNavigator.Locations.Find(location => i <= location.finish_level_index)!.id, WorldNavigator.Levels[i].id, true);
        if (levels > 0)
            Save.Tutorial.AddCompleted("FirstFight");
        Belongings.Give(levels);
    }

    public void AwaitEnemies() => Until("enemies", 30, static () => Enemies.Count > 0 && State(Unit) == "cover");

    /// <summary>Leaves a fight that is not won yet.</summary>
    public void Leave()
    {
        Press("LevelPauseWindow", "Pause");
        Press("LevelPauseWindow", "Panel/Card/Map");
        Press("SimpleConfirmationWindow", "Card/Answers/Yes");
    }

    public void LeaveForMenu()
    {
        Leave();
        Until("the menu", 10, static () => Sees("MainWindow"));
        Wait(2);
    }

    /// <summary>Touches the screen where there is no button, so that the player comes out of cover.</summary>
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

    /// <summary>Moves the crosshair towards a point in the world, as far as a finger gets in one frame.</summary>
    /// <param name="miss">How far beside the point the crosshair should go, in canvas units.</param>
    public void AimAt(Vector3 point, Vector2 miss = default)
    {
        var seen = CameraManager.Main.WorldToScreen(point) + new Vector3(miss * UI.Canvas.ScaleFactor, 0);
        var aim = UI.GetWindow<PointAimWindow>()!.GetScreenAimPos();
        float part = Pace == Frame ? 0.15f : 1 - MathF.Pow(0.85f, Pace / Frame);        // of the distance, so that the speed does not depend on the frame rate
        _finger += (new Vector2(seen.X, seen.Y) - new Vector2(aim.X, aim.Y)) * part;
        Pointer.Current.Move(_finger);
    }

    /// <summary>Shoots at the nearest visible enemy. If there is none, the player stays in cover.</summary>
    public void Fight(string part = "Head")
    {
        var target = Enemies.Where(static enemy => Look(enemy) != null)
            .OrderBy(enemy => Vector3.Distance(enemy.Get<ecs.TRS>().pos, Unit.Get<ecs.TRS>().pos)).FirstOrDefault();
        if (!target.IsAlive || State(Unit) is "run" or "done")
        {
            if (IsDown)
                Hide();
            return;
        }
        var point = IsSeen(target, part) ? PartOf(target, part) : Look(target)!.Value;      // before ComeOut(), because the enemy may hide in the meantime
        ComeOut();
        AimAt(point);
        if (WaitsForRelease && !Unit.Has<ecs.BlockShotTag>())
            Hide();
    }

    /// <summary>Switches to another program, or back to the game.</summary>
    public void Focus(bool focused)
    {
        if (!focused && IsDown)
            Pointer.Current.Release(_finger);       // as the game's window does
        _host.Focus(focused);
        Step();
    }

    /// <summary>Closes the game, as if the player had closed its window.</summary>
    public void Quit() => _host.Quit();

    public void Dispose()
    {
        Log.OnError = null;
        _host.Dispose();
        if (_ownFolder != null)
            Directory.Delete(_ownFolder, recursive: true);
    }

    public static Vector2 PixelOf(Transform element) => UI.Canvas.ToScreen(element.Position + new Vector3(((RectTransform)element).Rect.Center, 0));

    /// <summary>Whether the element can be touched: nothing covers its middle.</summary>
    public static bool IsHit(Transform element)
    {
        for (Transform? at = Pointer.Find(PixelOf(element))?.Transform; at is not null; at = at.Parent)
            if (ReferenceEquals(at, element))
                return true;
        return false;
    }
}
