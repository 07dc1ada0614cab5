// Checks that the player's body is visible after a deadly hit: at least half of it, including the head or the chest. The test hits him
// twice at each cover, once while he hides and once while he shoots, and lets him get up after each hit.
//
//   tests/reel falls [LEVEL..]    tests these levels, or all of them
//   broken=yes                    before each hit, breaks all objects that can break
//   pictures=yes                  saves an image after each hit in falls-LEVEL.png
//   size=640x360                  the size of the screen
using Korvel.Autogen;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Fallen(int level, int seed, Vector2 screen, bool hasPictures, bool isBroken)
{
    const float Standing = 1.5f,    // seconds that the player spends at a cover before he falls
        Lying = 2;                  // seconds from his fall until the test checks whether he is visible

    /// <summary>How hard a bullet pushes what it hits.</summary>
    const float Force = 3;

    static readonly string[] States = ["cover", "fire"];

    static readonly Bone[] Body = [Bone.Head, Bone.Chest, Bone.Hips, Bone.LeftForearm, Bone.RightForearm, Bone.LeftShin, Bone.RightShin, Bone.LeftFoot, Bone.RightFoot];

    /// <summary>The falls that are tested already. "PlayerCover0, fire" is a fall while the player shoots from his first cover.</summary>
    readonly HashSet<string> _done = [];

    readonly List<byte[]> _pictures = [];
    readonly List<string> _hidden = [];

    Sight? _sight;
    PictureCamera? _camera;
    string _now = "";           // the fall that is being tested, such as "PlayerCover0, fire"; empty between two falls
    float _time;                // seconds since the player reached his cover, got up or fell
    int _all;

    public static int Report(string[] words, IReadOnlyDictionary<string, string> options, string folder)
    {
        int[] levels = words.Length > 0 ? [.. words.Select(int.Parse)] : [.. LevelList.Numbers];
        int[] size = [.. options.GetValueOrDefault("size", "360x640").Split('x').Select(int.Parse)];
        bool isGood = true;
        foreach (int level in levels)
        {
            var falls = new Fallen(level, int.Parse(options.GetValueOrDefault("seed", "1")), new(size[0], size[1]), options.ContainsKey("pictures"), options.ContainsKey("broken"));
            falls.Play(float.Parse(options.GetValueOrDefault("seconds", "300")));
            Console.WriteLine($"{level,5}  {falls._all,2} falls, {falls._hidden.Count} of them not visible{string.Concat(falls._hidden.Select(static fall => "\n       " + fall))}");
            if (falls._pictures.Count > 0)
                PictureCamera.Save(falls._pictures, size[0], size[1], Path.Combine(folder, $"falls-{level}.png"), (falls._pictures.Count + 1) / 2);
            isGood &= falls._hidden.Count == 0;
        }
        return isGood ? 0 : 1;
    }

    void Play(float longest)
    {
        new Reel(level, seed, longest, screen) { Stands = true, GetsUp = true }.Play(Look);
        _sight?.Dispose();
        _camera?.Dispose();
    }

    void Look(int frame)
    {
        if (!G.ECS!.Has(EnumWorld.LEVEL) || GameDriver.Unit is not { IsAlive: true } unit || unit.Get<ecs.UnitView>().Model is not { Skin: { } body } model)
            return;
        _time += GameDriver.Frame;
        if (_now.Length > 0)
        {
            if (_time < Lying)
                return;
            Judge(frame, body, model);
            GameEventsService.MakeEvent("Revive_Accept");
            (_now, _time) = ("", 0);
            return;
        }
        string state = GameDriver.State(unit);
        if (isBroken && _time > Standing / 3 && state != "run")
            GameDriver.Things.ForEach(static thing => Hit(thing, Vector3.Zero));
        unit.TryGet(out ecs.CurrentCover current);
        var cover = current.Entity;
        if (state == "run" || !GameDriver.Sees("PointAimWindow") || !cover.IsAlive)
            _time = 0;
        else if (_time > Standing && Array.TrueForAll(States, how => _done.Contains(Case(cover, how))))
        {
            GameDriver.Enemies.ForEach(Kill);       // so that the next stage begins
            _time = 0;
        }
        else if (_time > Standing && States.Contains(state) && _done.Add(Case(cover, state)))
        {
            (_now, _time) = (Case(cover, state), 0);
            G.VM.Renew(G.VM.Modules.First(static script => script.name == "second_life"));                 // otherwise the player could get up only once
            unit.Get<ecs.Health>().IsImmortal = false;
            var from = GameDriver.Enemies.FirstOrDefault();
            Hit(unit, from.IsAlive ? (unit.Get<ecs.TRS>().pos - from.Get<ecs.TRS>().pos).Normalized() : -model.Transform.Forward);
        }

        static string Case(Entity cover, string how) => $"{cover.Get<ecs.TRS>().tfm!.Name}, {how}";

        void Kill(Entity enemy) => Hit(enemy, model.Transform.Forward);
    }

    static void Hit(Entity unit, Vector3 way) => GameDriver.Strike(unit, GameDriver.Unit, way * Force);

    void Judge(int frame, ISkin body, UnitModelController model)
    {
        (_sight ??= new()).Look(model.Transform, null);
        Bone[] seen = Array.FindAll(Body, bone => _sight.Sees(body.Bones[(int)bone].Position));
        _all++;
        if (seen.Length * 2 < Body.Length || !(seen.Contains(Bone.Head) || seen.Contains(Bone.Chest)))
            _hidden.Add($"{_now} in second {frame * GameDriver.Frame:0.00}: {(seen.Length > 0 ? "only " + string.Join(", ", seen) : "nothing visible")}");
        if (hasPictures)
            _pictures.Add((_camera ??= new((int)screen.X, (int)screen.Y, 0)).Take());
    }
}
