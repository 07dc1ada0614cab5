// Draws movements of bodies as strips: tests/picture poses [MOVE..]. Each movement has twelve images from the front and twelve from the side.
// Fast parts of a movement get more images than slow ones.
using Korvel.Autogen;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Vosk;

namespace Korvel.Pictures;

static class Strips
{
    /// <summary>Names for two falls without an animation: physics moves the body.</summary>
    const string Limp = "limp", LimpKneeling = "limp-kneeling";

    const int Pictures = 12, Rows = 4, Width = 260, Height = 220;

    /// <summary>The body and the weapon for each movement. A movement uses the first row whose Prefix fits its name.</summary>
    static readonly (string Prefix, string Look, string Weapon, EnumItemType Type)[] Actors =
    [
        ("strike", "cutter", "Cleaver", EnumItemType.MACHETE), ("slash", "cutter", "Cleaver", EnumItemType.MACHETE),
        ("parried", "cutter", "Cleaver", EnumItemType.MACHETE), ("death-kneeling", "cutter", "Cleaver", EnumItemType.MACHETE),
        ("throw", "grenadier", "", EnumItemType.NONE),
        ("heal", "medic", "", EnumItemType.NONE), ("captive", "hostage", "", EnumItemType.NONE),
        ("reload-pistol", "player", "Pistol", EnumItemType.PISTOL), ("reload-revolver", "player", "Anvil", EnumItemType.PISTOL),
        ("reload-shotgun", "player", "Doorman", EnumItemType.SHOTGUN), ("reload-sniper", "player", "Lighthouse", EnumItemType.SNIPER_RIFLE),
        ("reload-launcher", "player", "Breakwater", EnumItemType.ROCKET_LAUNCHER), ("rocket", "rocketeer", "RocketPipe", EnumItemType.ROCKET_LAUNCHER),
        ("reload-crossbow", "player", "Reed", EnumItemType.CROSSBOW), ("reload-machine-gun", "breaker", "MachineGun", EnumItemType.CHAIN_GUN),
        ("reload", "player", "Rifle", EnumItemType.ASSAULT_RIFLE), ("victory", "player", "Rifle", EnumItemType.ASSAULT_RIFLE),
        ("", "raider", "Rifle", EnumItemType.ASSAULT_RIFLE),
    ];

    public static void Draw(string[] names, Func<HostOptions> options, PictureCamera camera, string folder)
    {
        camera.Size = new(Width, Height);
        if (names.Length == 0)
            names = [.. Tables.Read("moves").Below.Select(line => line.Word), Limp, LimpKneeling];
        foreach (var (part, index) in names.Chunk(Rows).Select((part, index) => (part, index)))
        {
            var pictures = new List<byte[]>();
            foreach (string name in part)
            {
                using var host = new Host(options());
                foreach (var row in Play(host, name, camera))
                    pictures.AddRange(row);
            }
            string file = Path.Combine(folder, $"poses-{index + 1}.png");
            PictureCamera.Save(pictures, Width, Height, file, Pictures);
            Console.WriteLine($"{file}: {string.Join(", ", part)}");
        }
    }

    static byte[][][] Play(Host host, string name, PictureCamera camera)
    {
        Stage.Load("studio", new Dictionary<string, string> { ["light"] = "studio" });
        var ground = new SceneObject("Ground") { Layer = Layers.IndexOf("Ground") };
        ground.Transform.Position = new(0, -0.5f, 0);
        ground.AddComponent<BoxCollider>().Size = new(40, 1, 40);
        var eye = new SceneObject("Eye");
        eye.SetActive(false);
        (eye.AddComponent<Camera>().IsMain, eye.GetComponent<Camera>()!.FieldOfView) = (true, 27);
        eye.SetActive(true);
        var actor = Actors.First(each => name.StartsWith(each.Prefix, StringComparison.Ordinal));
        var body = EngineObject.Instantiate(Resources.Load<UnitModelController>("Characters/GunnerBody")!);
        body.Transform.LocalEuler = new(0, 180, 0);
        var figure = body.GetComponent<FigureBody>()!;
        figure.Look = actor.Look;
        body.Init([], []);
        if (actor.Weapon.Length > 0)
        {
            var weapon = EngineObject.Instantiate(Resources.Load<SceneObject>("Weapons/" + actor.Weapon)!, body.Transform.Find("WeaponBone"));
            body.EquipWeapon(weapon.Transform, actor.Type);
        }
        body.Enabled = false;       // otherwise this component would change the pose, as in a fight
        var move = name is Limp or LimpKneeling ? null : BodyMove.Read(name);
        figure.SetPose(move is { IsAdded: false } ? "stand" : "aim", 0);
        host.Step(0.01f);
        if (name == LimpKneeling)
        {
            figure.SetPose("hide", 0);
            body.SetSit(true);
            host.Step(0.01f);
        }
        if (move == null)
            body.Death(new() { Force = -body.Transform.Forward * 4, NoAnim = true });
        else if (move.IsAdded)
            figure.Add(name, 1);
        else
            figure.Play(name, 0, 0);
        host.Step(0.0001f);
        byte[][] front = new byte[Pictures][], side = new byte[Pictures][];
        float[] moments = move?.Moments(Pictures) ?? [.. Enumerable.Range(0, Pictures).Select(i => i * 0.12f)];
        float time = 0;
        for (int i = 0; i < Pictures; i++)
        {
            float next = moments[i];
            for (; time < next - 0.001f; time += 0.005f)
                host.Step(0.005f);
            front[i] = Take(new(-0.9f, 1, -6.2f), 8);
            side[i] = Take(new(-6.2f, 1, figure[Bone.Hips].Position.Z), 90);
        }
        if (host.Errors.Count > 0)
            throw new InvalidOperationException($"{name}: {host.Errors[0]}");
        return [front, side];

        byte[] Take(Vector3 from, float yaw)
        {
            (eye.Transform.Position, eye.Transform.LocalEuler) = (from, new(1.5f, yaw, 0));
            return camera.Take();
        }
    }
}
