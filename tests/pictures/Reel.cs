// Plays a level of the game, and draws strips of images of it:
//
//   tests/reel LEVEL                    plays the level once, and lists its events, such as "shot" and "kill", with their times
//   tests/reel LEVEL shot kill:3 12.5   also draws three strips: one of the first "shot", one of the third "kill", and one that begins after 12.5 seconds
//   tests/reel LEVEL whole              draws one strip of the whole fight, in which the player cannot fall
//   tests/reel LongWatch whole          does the same for the operation LongWatch
//   tests/reel views                    checks what the camera shows during fights; see Views.cs
//   tests/reel runs                     measures how the camera moves while the player runs; see Runs.cs
//   tests/reel aims                     finds covers where the player's own body hides enemies; see Aims.cs
//   tests/reel falls                    finds covers where the player cannot be seen after his fall; see Fallen.cs
//   tests/reel ends                     finds levels where the player cannot be seen after his victory; see Endings.cs
//   tests/reel firsts                   finds frames that are too slow in a newly installed game; see FirstTimes.cs
//
// LEVEL can also be a small scene in tests/pictures/content, such as thing-gate, with these options:
//
//   as=1           the number of the level that the scene replaces      script=level.Level   the script of the scene
//   strength=1     how strong the enemies are                           at=OBJECT/CHILD      an object at which the player shoots whenever he can
//
// Levels, operations and small scenes have these options. Seconds are counted from the beginning of the loading screen.
//
//   seed=1         the same seed gives the same fight                  seconds=180     stops longer fights after this time
//   pictures=12    images in each strip                                apart=33        milliseconds between them
//   size=360x640   size of an image; piece=.3,.2,.4,.4 cuts out a part (left, top, width, height)
//   weapon=pistol  the player's only weapon                            language=de     the language of all texts
//   falls=SECOND   the player falls at the first hit after this second
//   hides=SECOND   from this second on, the player stays in cover
//   stands=yes     the player cannot fall                              quality=0       from 0, the best, to 3
//   to=FOLDER      the folder for the strips
//   cost=yes       draws no strips, but prints how long the frame at each given SECOND takes at the lowest quality
//   triangles=yes  draws no strips, but prints how many triangles a frame has at the lowest quality
using System.Globalization;
using Korvel.Autogen;
using Korvel.Desktop;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Reel(int level, int seed, float longest, Vector2 screen)
{
    /// <summary>The small scene that is played instead of the level, or null.</summary>
    public SmallScene? Scene { get; init; }

    /// <summary>The object at which the player shoots whenever he can, such as "Gate/Panel". Empty if there is none.</summary>
    public string Aim { get; init; } = "";

    /// <summary>Whether the player's health is restored when it is low, so that he does not fall.</summary>
    public bool Stands { get; init; }

    /// <summary>The player's only weapon, such as "pistol". Empty to leave his weapons unchanged.</summary>
    public string Weapon { get; init; } = "";

    /// <summary>The language of all texts, such as "de".</summary>
    public string Language { get; init; } = "en";

    /// <summary>Seconds from the beginning of the loading screen until the player loses nearly all his health. The next hit then makes him fall.</summary>
    public float Falls { get; init; } = float.MaxValue;

    /// <summary>Seconds from the beginning of the loading screen until the player goes into cover and stays there.</summary>
    public float Hides { get; init; } = float.MaxValue;

    /// <summary>Whether the player gets up after a fall, so that the fight goes on.</summary>
    public bool GetsUp { get; init; }

    /// <summary>The strip of images for an event, such as a kill, begins this many images before the event.</summary>
    const int Before = 2;

    /// <summary>Called in each frame of the fight, to control the player. If it returns false, the bot controls him.</summary>
    public Func<GameDriver, bool>? Control { get; init; }

    /// <summary>Seconds that are played after the end of the fight.</summary>
    const float Epilogue = 8;

    /// <summary>The operation that is played instead of the level, such as "LongWatch", or null.</summary>
    public string? Operation { get; set; }

    /// <summary>The folder of the game's cache, or null for the one that all runs share.</summary>
    public string? Cache { get; init; }

    /// <summary>Called for each frame, to measure how long it takes. The argument is an action that runs the frame, and must be called.</summary>
    public Action<Action>? Around { get; init; }

    /// <summary>The folder for images, unless the user chooses another one.</summary>
    static readonly string Pictures = Path.Combine(AppContext.BaseDirectory, "..", "..", "..", "pictures");

    public static int Make(string[] words, IReadOnlyDictionary<string, string> options)
    {
        if (words is ["views", ..])
            return Views.Report(words[1..], options);
        if (words is ["runs", ..])
            return Runs.Report(words[1..], options);
        if (words is ["aims", ..])
            return Aims.Report(words[1..], options, Pictures);
        if (words is ["falls", ..])
            return Fallen.Report(words[1..], options, Pictures);
        if (words is ["ends", ..])
            return Endings.Report(words[1..], options, Pictures);
        if (words is ["firsts", ..])
            return FirstTimes.List(words[1..], options);
        if (words.Length == 0)
        {
            Console.Error.WriteLine("reel LEVEL [WHAT[:NUMBER] | SECOND]..");
            return 2;
        }
        bool Has(string scene) => SmallScene.Content.Has($"scenes/{scene}.yaml");
        bool isOperation = Has("Operations/" + words[0]), isWhole = words[1..] is ["whole"];
        bool isLevel = int.TryParse(words[0], out int level) || isOperation;
        if (!isLevel && !Has(words[0]))
        {
            Console.Error.WriteLine($"\"{words[0]}\" is neither the number of a level (8), nor an operation (LongWatch), nor a scene in tests/pictures/content (thing-gate)");
            return 2;
        }
        if (isWhole)
            options = new Dictionary<string, string>(options) { ["stands"] = "yes" };
        int[] size = [.. Option("size", "360x640").Split('x').Select(int.Parse)];
        var reel = new Reel(isLevel ? level : int.Parse(Option("as", "1")), int.Parse(Option("seed", "1")), float.Parse(Option("seconds", "180")), new(size[0], size[1]))
        {
            Scene = isLevel ? null : new(words[0], Option("script", "level.Level"), uint.Parse(Option("strength", "1"))), Aim = Option("at", ""),
            Stands = Option("stands", "no") == "yes", Weapon = Option("weapon", ""), Falls = float.Parse(Option("falls", "1000")),
            Hides = float.Parse(Option("hides", "1000")), Language = Option("language", "en"),
        };
        if (isOperation)
            reel.Operation = words[0];
        if (options.ContainsKey("triangles"))
        {
            reel.CountTriangles(size[0], size[1]);
            return 0;
        }
        int count = int.Parse(Option("pictures", "12")), apart = Math.Max(1, (int)MathF.Round(float.Parse(Option("apart", "33")) / 1000 / GameDriver.Frame));
        float[] piece = [.. Option("piece", "0,0,1,1").Split(',').Select(float.Parse)];
        if (options.ContainsKey("cost"))
        {
            reel.PrintCosts([.. words[1..].Select(word => (int)(float.Parse(word, CultureInfo.InvariantCulture) / GameDriver.Frame))], size[0], size[1]);
            return 0;
        }
        string folder = Option("to", Pictures);
        PictureCamera? camera = null;           // created later, because it needs the running game
        int width = 0, height = 0;
        byte[] Take()
        {
            camera ??= new PictureCamera(size[0], size[1], int.Parse(Option("quality", "0")));
            (byte[] picture, width, height) = PictureCamera.Cut(camera.Take(), size[0], size[1], new(piece[0], piece[1], piece[2], piece[3]));
            return picture;
        }

        var all = new List<byte[]>();           // one image for each second of the fight
        var seen = reel.Play(!isWhole ? null : frame =>
        {
            if (frame % 60 == 30)
                all.Add(Take());
        });
        foreach (var (frame, what, details) in seen)
            Console.WriteLine($"{frame,6} {frame * GameDriver.Frame,7:F2} s  {what,-10} {details}");
        if (words.Length == 1)
            return 0;

        var strips = words[1..].Select(word => (Word: word, First: isWhole ? 0 : Math.Max(0, FrameOf(seen, word) - Before * apart), Pictures: new List<byte[]>())).ToList();
        if (isWhole)
            strips[0].Pictures.AddRange(Enumerable.Range(0, count).Select(i => all[(int)((i + 0.5f) * Math.Min(all.Count, seen[^1].Second) / count)]));
        else
            reel.Play(frame =>
            {
                var due = strips.FindAll(strip => frame >= strip.First && (frame - strip.First) % apart == 0 && strip.Pictures.Count < count);
                byte[] picture = due.Count > 0 ? Take() : [];
                due.ForEach(strip => strip.Pictures.Add(picture));
            }, strips.Max(strip => strip.First) + count * apart);
        foreach (var (word, _, pictures) in strips.Where(strip => strip.Pictures.Count > 0))
        {
            string file = Path.GetFullPath(Path.Combine(folder, $"reel-{words[0]}-{word.Replace(':', '-')}.png"));
            PictureCamera.Save(pictures, width, height, file, Math.Max(1, (count + 1) / 2));
            Console.WriteLine(file);
        }
        camera?.Dispose();
        return 0;

        string Option(string name, string otherwise) => options.GetValueOrDefault(name, otherwise);
    }

    void PrintCosts(int[] frames, int width, int height)
    {
        PictureCamera? camera = null;
        Play(frame =>
        {
            if (!frames.Contains(frame))
                return;
            camera ??= new PictureCamera(width, height, Quality.Levels.Length - 1);
            Costs.PrintLeast($"{frame * GameDriver.Frame:F1} s", camera, static () => { });
        }, frames.Max() + 1);
        camera?.Dispose();
    }

    void CountTriangles(int width, int height)
    {
        const int Apart = 20;
        PictureCamera? camera = null;
        var counts = new List<(long All, float Second, string Parts)>();
        Play(frame =>
        {
            if (frame % Apart != 0)
                return;
            camera ??= new PictureCamera(width, height, Quality.Levels.Length - 1);
            var first = GpuMesh.Drawn;
            var before = first;
            string parts = "";
            camera.Renderer.AfterStep = step =>
            {
                parts += GpuMesh.Drawn > before ? $"  {step} {GpuMesh.Drawn - before:N0}" : "";
                before = GpuMesh.Drawn;
            };
            camera.Draw();
            counts.Add((GpuMesh.Drawn - first, frame * GameDriver.Frame, parts));
        });
        camera?.Dispose();
        counts.Sort();
        foreach (var (name, part) in new[] { ("median", 0.5f), ("95 % below", 0.95f), ("maximum", 1) })
        {
            var (all, second, parts) = counts[(int)((counts.Count - 1) * part)];
            Console.WriteLine($"{name,-17}{all,8:N0} triangles, in second {second:F1}:{parts}");
        }
    }

    /// <param name="onFrame">Called with the number of each frame. Frame 0 is the first of the loading screen.</param>
    /// <param name="last">The number of the frame at which the game stops.</param>
    /// <param name="onStart">Called once, before the menu appears.</param>
    /// <param name="draw">Called in every frame, also while the menu is shown.</param>
    public List<Happening> Play(Action<int>? onFrame = null, int last = int.MaxValue, Action? onStart = null, Action? draw = null)
    {
        string folder = Installation.Make(Cache);
        try
        {
            using var driver = new GameDriver(folder, seed, Scene) { Around = Around, Patience = 120 };
            Host.Current.ScreenSize = screen;
            Localization.Current.Language = Language;
            onStart?.Invoke();
            if (Weapon.Length > 0)
                driver.Prepare = GiveWeapon;
            var watcher = new Watcher();
            int frame = 0, end = Math.Min(last, (int)(longest / GameDriver.Frame));
            Host.Current.Draw = () =>
            {
                draw?.Invoke();
                if (frame == 0 && !GameDriver.Sees("LoadLevelWindow"))
                    return;
                onFrame?.Invoke(frame);
                bool isOver = watcher.Look(frame);
                frame++;
                bool canGetUp = GetsUp && isOver && watcher.Seen[^1].What != "window";
                if (isOver && !canGetUp)
                    end = Math.Min(end, frame + (int)(Epilogue / GameDriver.Frame));
            };
            if (Operation != null)
                driver.BeginOperation(Operation);
            else if (!driver.Begin(level))
                throw new ArgumentException($"There is no level {level}");
            var person = new HumanBot(driver, seed) { UsesAbilities = true };
            while (frame < end && GameDriver.HasLevel)      // a won operation leads back to the menu
            {
                if (GameDriver.Unit is { IsAlive: true } unit && unit.Get<ecs.Health>().IsAlive)
                    ChangeHealth(ref unit.Get<ecs.Health>(), frame * GameDriver.Frame);
                if (frame * GameDriver.Frame > Hides)
                    driver.Hide();
                else if (GameDriver.Sees("PlayerWindow") && Control?.Invoke(driver) != true && !ShootsAtThing(driver))
                    person.Fight();
                driver.Step();
            }
            return watcher.Seen;
        }
        finally
        {
            try
            {
                Directory.Delete(folder, recursive: true);
            }
            catch (IOException)
            {
                // The game may still write into the folder on another thread. The operating system deletes temporary files later.
            }
        }
    }

    void ChangeHealth(ref ecs.Health health, float second)
    {
        if (Stands && health.Current < health.Max * 0.4f)
            health.Current = health.Max * 0.6f;
        if (second > Falls)
            health.Current = 1;
    }

    void GiveWeapon()
    {
        var worn = G.Character.Equipment;
        foreach (var slot in worn.FindSlots(EnumUnitEquipmentSlot.WEAPON_1, EnumUnitEquipmentSlot.WEAPON_2))
            slot.Reset();
        worn.Equip(LootSpawn.Create(G.Configs.Get<ProtoEquipment>($"@weapons/{Weapon}/tier_1").id, 1));
    }

    bool ShootsAtThing(GameDriver driver)
    {
        if (Aim.Length == 0 || GameDriver.State(GameDriver.Unit) is not ("cover" or "fire"))
            return false;
        string[] names = Aim.Split('/', 2);
        var thing = SceneObject.Find(names[0])?.Transform;
        thing = names.Length > 1 ? thing?.Find(names[1]) : thing;
        if (thing == null || thing.GetComponent<Collider>() is not { } body)
            return false;
        if (thing.GetComponentInParent<Vosk.EntityConversion.EntityProvider>() is not { Entity.IsAlive: true } provider || !provider.Entity.Get<ecs.Health>().IsAlive)
            return false;
        var eye = CameraManager.Main.Transform.Position;
        if (CameraManager.Main.WorldToViewport(body.Bounds.Center) is not { X: > 0.06f and < 0.94f, Y: > 0 and < 1, Z: > 0 })
            return false;
        if (!Physics.Raycast(eye, body.Bounds.Center - eye, out var hit) || !ReferenceEquals(hit.Collider, body))
            return false;
        driver.ComeOut();
        driver.AimAt(body.Bounds.Center);
        return true;
    }

    /// <param name="word">A time in seconds, or an event: "kill" for the first kill, "kill:3" for the third.</param>
    static int FrameOf(List<Happening> seen, string word)
    {
        if (float.TryParse(word, CultureInfo.InvariantCulture, out float second))
            return (int)(second / GameDriver.Frame);
        string[] parts = word.Split(':');
        var found = seen.Where(happening => happening.What == parts[0]).ToList();
        int number = parts.Length > 1 ? int.Parse(parts[1]) : 1;
        return number <= found.Count ? found[number - 1].Frame
            : throw new ArgumentException($"\"{parts[0]}\" happens {found.Count} times in this fight, not {number} times");
    }
}
