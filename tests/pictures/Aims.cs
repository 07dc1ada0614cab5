// Checks that the player's own body does not hide enemies from the camera. From each of his covers, he aims at every enemy cover of the same
// stage. The test fails if his body would hide the head or the chest of an enemy there.
//
//   tests/reel aims [LEVEL..]     tests these levels, or all of them
//   pictures=yes                  saves an image of each test in aims-LEVEL.png
using Korvel.Engine.Entities;
using Korvel.Vosk;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Aims(int level, int seed, bool hasPictures)
{
    const float Resting = 1,        // seconds from the last check in a stage until the test kills all enemies, so that the next stage begins
        Aiming = 0.8f;              // seconds for which the player aims before each check

    /// <summary>Metres around an enemy within which obstacles are its own cover, and are ignored.</summary>
    const float Block = 1.3f;

    const int Width = 360, Height = 640;

    /// <summary>Metres above the ground: head and chest of an enemy that stands and fires, and the chest of one that crouches.</summary>
    static readonly float[] Heights = [1.6f, 1.15f, 0.75f];

    readonly HashSet<Entity> _done = [];
    readonly List<string> _hidden = [];
    readonly List<byte[]> _pictures = [];

    Sight? _sight;
    PictureCamera? _camera;
    Queue<(Entity Post, float Height)> _left = [];
    float _time;                // seconds since the player reached his cover, or since the last check there
    int _all;

    public static int Report(string[] words, IReadOnlyDictionary<string, string> options, string folder)
    {
        bool isGood = true;
        foreach (int level in words.Length > 0 ? words.Select(int.Parse) : LevelList.Numbers)
        {
            var aims = new Aims(level, int.Parse(options.GetValueOrDefault("seed", "1")), options.ContainsKey("pictures"));
            aims.Play(float.Parse(options.GetValueOrDefault("seconds", "200")));
            Console.WriteLine($"{level,5}  {aims._all,2} places, {aims._hidden.Count} of them covered by the player{string.Concat(aims._hidden.Select(static post => "\n       " + post))}");
            if (aims._pictures.Count > 0)
                PictureCamera.Save(aims._pictures, Width, Height, Path.Combine(folder, $"aims-{level}.png"), 6);
            isGood &= aims._hidden.Count == 0;
        }
        return isGood ? 0 : 1;
    }

    void Play(float longest)
    {
        new Reel(level, seed, longest, new(Width, Height)) { Stands = true, Control = Aim }.Play();
        _sight?.Dispose();
        _camera?.Dispose();
    }

    /// <summary>Lets the player aim at the next enemy cover. Returns false if no cover is left, or if he cannot aim now.</summary>
    bool Aim(GameDriver driver)
    {
        var unit = GameDriver.Unit;
        if (GameDriver.State(unit) is not ("cover" or "fire") || !GameDriver.Sees("PointAimWindow") || unit.Get<ecs.CurrentCover>().Entity is not { IsAlive: true } own)
        {
            _time = 0;
            return false;
        }
        _time += GameDriver.Frame;
        if (_done.Add(own))
            _left = new(new FilterQuery().With<ecs.Cover>().With<ecs.TargetLevelStage>().ToList(GameDriver.Level)
                .Where(post => !post.Has<ecs.CoverLink>() && post.Get<ecs.TargetLevelStage>().Index == own.Get<ecs.TargetLevelStage>().Index)
                .SelectMany(static post => Heights[1..].Select(height => (post, height))));
        if (_left.Count == 0)
        {
            if (_time > Resting && !WorldNavigator.Levels[level - 1].is_boss)
            {
                GameDriver.Enemies.ForEach(static enemy => GameDriver.Strike(enemy));       // so that the next stage begins
                _time = 0;
            }
            return false;
        }
        unit.Get<ecs.Health>().Current = unit.Get<ecs.Health>().Max;
        foreach (var enemy in GameDriver.Enemies)
            enemy.Get<ecs.Health>().Current = enemy.Get<ecs.Health>().Max;                  // so that the stage goes on until all enemy covers are checked
        var gun = unit.Get<ecs.ActiveWeapon>().Entity;
        gun.Get<ecs.WeaponClip>().Current = gun.Get<ecs.WeaponClip>().Max;
        var (post, height) = _left.Peek();
        var place = post.Get<ecs.Cover>().FirePoint?.Position ?? post.Get<ecs.TRS>().pos;
        driver.ComeOut();
        driver.AimAt(place + Vector3.UnitY * height);
        if (_time < Aiming || GameDriver.State(unit) != "fire")
            return true;
        Judge(unit, own, post, place, height);
        _left.Dequeue();
        _time = 0;
        return true;
    }

    void Judge(Entity unit, Entity own, Entity post, Vector3 place, float aim)
    {
        (_sight ??= new()).Look(unit.Get<ecs.UnitView>().Model!.Transform, unit.Get<ecs.ActiveWeapon>().Entity.Get<ecs.WeaponFirePoint>().Point!.Parent);
        _all++;
        float[] covered = Array.FindAll(Heights, IsCovered);
        if (hasPictures)
            _pictures.Add((_camera ??= new(Width, Height, 2)).Take());
        if (covered.Length > 0)
            _hidden.Add($"{post.Get<ecs.TRS>().tfm!.Name} from {own.Get<ecs.TRS>().tfm!.Name}, aimed at {aim:0.0#} m: {string.Join(" and ", covered.Select(static height => $"{height:0.0#} m"))}");

        bool IsCovered(float height)
        {
            var part = place + Vector3.UnitY * height;
            return _sight.Sees(part, Block) && !_sight.IsBeside(part);
        }
    }
}
