// Checks what the camera shows during fights. For each level, it prints:
//
//   runs       how many seconds each run from cover to cover takes. The player has to be visible all the time
//   weapon     how often his weapon and its muzzle are visible while he fires
//   hidden     how often his own body hides an enemy's head while he fires
//   weapon on  how often his weapon hides the head or the chest of an enemy while he fires
//   covered    how often an enemy that is not running is behind the buttons of the abilities, or outside the screen
//   helmet cut how often the left side of the player's helmet is not visible
//
// tests/reel views [LEVEL..] plays these levels, or all of them, and fails if the player was not visible during a run. With seconds=60,
// each fight ends after 60 seconds. The player cannot fall. The report names the seconds in which something was wrong. To draw one of them,
// use tests/reel LEVEL SECOND stands=yes, so that the player cannot fall there, either.
using Korvel.Autogen;
using Korvel.Engine.Animation;
using Korvel.Engine.Entities;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Korvel.Vosk.Tests;

namespace Korvel.Pictures;

sealed class Views(int level, int seed, float longest, string weapon)
{
    /// <summary>Seconds for which the camera still moves after the player has stopped running.</summary>
    const float Arriving = 0.4f;

    /// <summary>Metres from the middle of the helmet to its side.</summary>
    const float Helmet = 0.15f;

    /// <summary>Frames from one check to the next while the player is at a cover. While he runs, every frame is checked.</summary>
    const int Apart = 8;

    /// <summary>The player counts as visible if his head, his chest, or two other parts of his body can be seen.</summary>
    static readonly Bone[] Body = [Bone.Head, Bone.Chest, Bone.Hips, Bone.LeftForearm, Bone.RightForearm, Bone.LeftShin, Bone.RightShin];

    readonly RunWatch _run = new(Arriving);
    readonly List<string> _lost = [];
    readonly List<float> _runs = [];

    /// <summary>Counts the frames in which an enemy was not visible. The key says which enemy, at which cover, and why.</summary>
    readonly Dictionary<string, (int Frames, float FirstSecond)> _unseen = [];

    int _fired, _weapon, _hidden, _behindWeapon, _covered, _stands, _cut;
    float _second;

    public static int Report(string[] words, IReadOnlyDictionary<string, string> options)
    {
        int[] levels = words.Length > 0 ? [.. words.Select(int.Parse)] : [.. LevelList.Numbers];
        int seed = int.Parse(options.GetValueOrDefault("seed", "1"));
        float longest = float.Parse(options.GetValueOrDefault("seconds", "300"));
        bool isGood = true;
        Console.WriteLine("level  runs                       weapon seen  enemies hidden  weapon on  covered  helmet cut");
        foreach (int level in levels)
            isGood &= new Views(level, seed, longest, options.GetValueOrDefault("weapon", "")).Play();
        return isGood ? 0 : 1;
    }

    bool Play()
    {
        Sight? sight = null;                        // created later, because it needs the running game
        new Reel(level, seed, longest, new(360, 640)) { Stands = true, Weapon = weapon }.Play(frame => Look(frame, sight ??= new()));
        sight?.Dispose();
        Console.WriteLine($"{level,5}  {string.Join(' ', _runs.Select(static run => $"{run:0.0}")),-26} {Part(_weapon, _fired)} of {_fired,-5} {Part(_hidden, _fired)}"
            + $"          {Part(_behindWeapon, _fired)}     {Part(_covered, _stands)}   {Part(_cut, _stands)}");
        foreach (var (place, (count, second)) in _unseen.Where(place => place.Value.Frames * 100 > _stands).OrderByDescending(static place => place.Value.Frames))
            Console.WriteLine($"       {Part(count, _stands)} {place}, first in {second:0.00}");
        foreach (string lost in _lost)
            Console.WriteLine($"       player not visible in second {lost}");
        return _lost.Count == 0;

        static string Part(int some, int all) => $"{100f * some / Math.Max(all, 1),4:0} %";
    }

    void Look(int frame, Sight sight)
    {
        if (GameDriver.Sees("WinWindow") || !G.ECS!.Has(EnumWorld.LEVEL))
            return;
        if (GameDriver.Unit is not { IsAlive: true } unit || unit.Get<ecs.UnitView>().Model is not { Skin: { } body } model)
            return;
        _second = frame * GameDriver.Frame;
        string state = GameDriver.State(unit);
        bool isFollowed = GameDriver.Sees("PointAimWindow");
        _run.Look(state);
        bool runs = _run.IsRunning || _run.IsArriving;
        if (_run.Ends)
            _runs.Add(_run.Lasted);
        var gun = unit.Get<ecs.ActiveWeapon>().Entity;
        bool isEyeAtGlass = CameraManager.GetActiveCamera()?.type == EnumCameraType.FIRST_PERSON;
        bool canFire = gun.IsAlive && gun.Get<ecs.WeaponClip>().Current > 0 && !unit.Has<ecs.BlockShotTag>();
        bool fires = state == "fire" && isFollowed && !isEyeAtGlass && canFire;
        bool hides = state == "cover" && isFollowed && !runs;
        bool stands = fires || hides;
        bool isDue = runs || (stands && frame % Apart == 0);
        if (!isDue)
            return;
        var weapon = gun.IsAlive ? gun.Get<ecs.WeaponFirePoint>().Point!.Parent : null;
        sight.Look(model.Transform, weapon);
        bool[] seen = [.. Body.Select(bone => sight.Sees(body.Bones[(int)bone].Position))];
        bool isLost = !seen[0] && !seen[1] && seen.Count(static part => part) < 2;
        if (isFollowed && runs && isLost)
            _lost.Add($"{_second:0.00}");
        if (stands)
        {
            _stands++;
            _cut += sight.Sees(body.Bones[(int)Bone.Head].Position - CameraManager.Main.Transform.Right * Helmet) ? 0 : 1;
            // Count() instead of Exists(), because IsCovered() and IsBehindWeapon() also note each enemy for the report.
            _covered += GameDriver.Enemies.Count(enemy => IsCovered(enemy, sight)) > 0 ? 1 : 0;
        }
        if (!fires)
            return;
        _fired++;
        var (muzzle, grip) = (gun.Get<ecs.WeaponFirePoint>().Point!.Position, body.Bones[(int)Bone.Weapon].Position);
        int parts = Enumerable.Range(0, 8).Count(i => IsClear(Vector3.Lerp(muzzle, grip, i / 8f)));
        _weapon += IsClear(muzzle) && parts >= 4 ? 1 : 0;
        _hidden += GameDriver.Enemies.Exists(HidesHeadOf) ? 1 : 0;
        _behindWeapon += GameDriver.Enemies.Count(enemy => IsBehindWeapon(enemy, sight)) > 0 ? 1 : 0;

        bool IsClear(Vector3 point) => sight.Sees(point) && sight.IsBeside(point);

        bool HidesHeadOf(Entity enemy) => enemy.Get<ecs.UnitView>().Model is { Skin: { } other } && IsBehindPlayer(other.Bones[(int)Bone.Head].Position, sight);
    }

    static bool IsBehindPlayer(Vector3 point, Sight sight) => sight.Sees(point, 0.3f) && !sight.IsBeside(point);

    bool IsBehindWeapon(Entity enemy, Sight sight)
    {
        if (enemy.Has<ecs.PilotTag>() || enemy.Get<ecs.UnitView>().Model is not { Skin: { } body })
            return false;
        bool isBehind = new[] { Bone.Head, Bone.Chest }.Select(bone => body.Bones[(int)bone].Position).Any(part => sight.Sees(part, 0.3f) && !sight.IsBesideWeapon(part));
        if (isBehind)
            Count("behind the weapon", enemy);
        return isBehind;
    }

    void Count(string how, Entity enemy)
    {
        enemy.TryGet(out ecs.CurrentCover current);
        string? cover = current.Entity.IsAlive ? current.Entity.Get<ecs.TRS>().tfm?.Name : "no cover";
        string place = $"{how}, {GameDriver.State(GameDriver.Unit)}: {enemy.Get<ecs.TRS>().tfm?.Name} at {cover}";
        var (count, first) = _unseen.GetValueOrDefault(place, (0, _second));
        _unseen[place] = (count + 1, first);
    }

    bool IsCovered(Entity enemy, Sight sight)
    {
        if (enemy.Has<ecs.PilotTag>() || enemy.Get<ecs.UnitView>().Model is not { Skin: { } body })
            return false;
        var head = body.Bones[(int)Bone.Head].Position;
        var seen = CameraManager.Main.WorldToViewport(head);
        bool runs = GameDriver.State(enemy) == "run";
        bool isOutside = seen.Z < 0 || seen.X is < 0 or > 1 || seen.Y is < 0 or > 1;
        if (!runs && isOutside)
        {
            Count("outside", enemy);
            return true;
        }
        if (!runs && (IsUnderButton(head) || IsUnderButton(body.Bones[(int)Bone.Chest].Position)))
        {
            Count("behind the abilities", enemy);
            return true;
        }
        if (IsBehindPlayer(head, sight))
            Count(runs ? "runs behind the player" : "behind the player", enemy);
        return false;
    }

    static bool IsUnderButton(Vector3 point)
    {
        var seen = UI.Canvas.FromViewport(CameraManager.Main.WorldToViewport(point));
        return Scenes.FindAll<BoosterView>().Exists(view => view.Object.ActiveInScene && view.Transform is RectTransform button && Covers(button));

        bool Covers(RectTransform button)
        {
            var middle = new Vector2(button.Position.X, button.Position.Y) + button.Rect.Center;
            return Vector2.Distance(new(seen.X, seen.Y), middle) < button.Rect.Width / 2;
        }
    }
}
