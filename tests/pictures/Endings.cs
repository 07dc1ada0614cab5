// Checks that the player is visible after a victory: both his head and his chest. In each level, the last enemy falls while the player
// hides, reloads or aims to one side. Levels with a boss are played normally.
//
//   tests/reel ends [LEVEL..]     tests these levels, or all of them, and saves an image of each test in ends.png
//   ways=hidden,left              tests only these situations
//   seed=0                        another number gives other fights
//   size=640x360                  the size of the screen
using Korvel.Engine.Animation;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Endings(int level, string way, int seed, Vector2 screen)
{
    static readonly string[] Ways = ["hidden", "reloading", "left", "right"];

    /// <summary>Seconds from the victory until the test checks whether the player is visible.</summary>
    const float Standing = 0.7f;

    string _state = "";
    float _time;                // seconds for which the player has been in his current state
    bool _hasShot;
    float _won;
    byte[]? _picture;
    string _seen = "NOT WON";

    public static int Report(string[] words, IReadOnlyDictionary<string, string> options, string folder)
    {
        int[] levels = words.Length > 0 ? [.. words.Select(int.Parse)] : [.. LevelList.Numbers];
        int[] size = [.. options.GetValueOrDefault("size", "360x640").Split('x').Select(int.Parse)];
        string[] ways = options.TryGetValue("ways", out string? some) ? some.Split(',') : Ways;
        var pictures = new List<byte[]>();
        int seed = int.Parse(options.GetValueOrDefault("seed", "0"));
        bool isGood = true;
        foreach (int level in levels)
            foreach (string way in ways)
            {
                seed++;
                var ending = new Endings(level, way, seed, new(size[0], size[1]));
                ending.Play();
                Console.WriteLine($"{level,5}  {way,-10} {ending._seen}");
                isGood &= ending._seen == "seen";
                pictures.Add(ending._picture ?? new byte[size[0] / 2 * (size[1] / 2) * 4]);
            }
        PictureCamera.Save(pictures, size[0] / 2, size[1] / 2, Path.Combine(folder, "ends.png"), ways.Length);
        return isGood ? 0 : 1;
    }

    void Play() => new Reel(level, seed, 300, screen) { Stands = true, Control = Control }.Play(Look);

    /// <summary>Brings the player into the tested situation, and then makes all enemies fall. Returns false in frames in which the bot controls him.</summary>
    bool Control(GameDriver driver)
    {
        var unit = GameDriver.Unit;
        string state = GameDriver.State(unit);
        (_time, _state) = (state == _state ? _time + GameDriver.Frame : 0, state);
        if (LevelList.IsBoss(level) || state is not ("cover" or "fire") || !GameDriver.Sees("PointAimWindow"))
            return false;
        bool isDue = way switch
        {
            "hidden" => Hides(1.5f),
            "reloading" => HasShot() && Hides(1),
            "left" => ComesOut(1, -0.4f),
            "right" => ComesOut(1, 0.4f),
            _ => throw new ArgumentException($"There is no situation \"{way}\"; there are {string.Join(", ", Ways)}"),
        };
        if (!isDue)
            return true;
        foreach (var enemy in GameDriver.Enemies.Concat(GameDriver.RedParts))
            GameDriver.Strike(enemy, unit);
        _hasShot = false;
        return true;

        bool HasShot()
        {
            _hasShot = _hasShot || ComesOut(0.8f, 0);
            return _hasShot;
        }

        bool Hides(float seconds)
        {
            if (driver.IsDown)
                driver.Hide();
            return state == "cover" && _time > seconds;
        }

        bool ComesOut(float seconds, float aside)
        {
            driver.ComeOut();
            var eye = CameraManager.Main.Transform;
            driver.AimAt(eye.Position + (eye.Forward + eye.Right * aside) * 20);
            return state == "fire" && _time > seconds;
        }
    }

    void Look(int frame)
    {
        if (_picture != null || !GameDriver.Sees("WinWindow"))
            return;
        _won += GameDriver.Frame;
        if (_won < Standing)
            return;
        if (GameDriver.Unit is not { IsAlive: true } unit || unit.Get<ecs.UnitView>().Model is not { Skin: { } body } model)
            return;
        using (var sight = new Sight())
        {
            sight.Look(model.Transform, null);
            _seen = sight.Sees(body.Bones[(int)Bone.Head].Position) && sight.Sees(body.Bones[(int)Bone.Chest].Position) ? "seen" : "NOT SEEN";
        }
        using var camera = new PictureCamera((int)screen.X / 2, (int)screen.Y / 2, 2);
        _picture = camera.Take();
    }
}
