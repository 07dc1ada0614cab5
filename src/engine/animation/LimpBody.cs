// A figure whose muscles are gone: its bones become bodies with joints, fall, and stay where they come to rest.
namespace Korvel.Engine.Animation;

public sealed class LimpBody
{
    /// <param name="Kilos">What it weighs.</param>
    /// <param name="Length">Of a limb without a collider of its own.</param>
    readonly record struct Part(Bone Bone, Bone Above, float Kilos, float Widest, float Length = 0);

    /// <summary>The parts of a limp body, from the hips outwards. Those with 0 degrees are hinges.</summary>
    static readonly Part[] Parts =
    [
        new(Bone.Hips, Bone.Hips, 14, 0), new(Bone.Chest, Bone.Hips, 20, 35), new(Bone.Head, Bone.Chest, 5, 45),
        new(Bone.LeftArm, Bone.Chest, 2.5f, 80, 0.285f), new(Bone.LeftForearm, Bone.LeftArm, 2, 0, 0.27f),
        new(Bone.RightArm, Bone.Chest, 2.5f, 80, 0.285f), new(Bone.RightForearm, Bone.RightArm, 2, 0, 0.27f),
        new(Bone.LeftThigh, Bone.Hips, 8, 60, 0.43f), new(Bone.LeftShin, Bone.LeftThigh, 5, 0, 0.46f),
        new(Bone.RightThigh, Bone.Hips, 8, 60, 0.43f), new(Bone.RightShin, Bone.RightThigh, 5, 0, 0.46f),
    ];

    /// <summary>Bones without a body go with another one.</summary>
    static readonly (Bone Bone, Bone With)[] Carried =
    [
        (Bone.Spine, Bone.Hips), (Bone.Neck, Bone.Chest), (Bone.LeftHand, Bone.LeftForearm), (Bone.RightHand, Bone.RightForearm),
        (Bone.LeftFoot, Bone.LeftShin), (Bone.RightFoot, Bone.RightShin),
    ];

    /// <summary>Turn of a dropped weapon, in radians a second. Without it a weapon that was held upright would stay standing on its flat end.</summary>
    const float Tilt = 3;

    readonly FigureBody _figure;
    readonly List<RigidBody> _bodies = [];
    readonly List<Collider> _colliders = [];

    /// <summary>Makes a figure limp: it shows no pose any more, its bones go their own way.</summary>
    public LimpBody(FigureBody figure)
    {
        _figure = figure;
        figure.IsLimp = true;
        var bodies = new Dictionary<Bone, RigidBody>();
        foreach (var part in Parts)
        {
            var bone = figure[part.Bone];
            if (bone.Object.GetComponent<Collider>() == null)
                AddCapsule(bone, part.Length);
            var body = bone.Object.AddComponent<RigidBody>();
            (body.Mass, body.Damping) = (part.Kilos, 0.6f);
            bodies[part.Bone] = body;
            _bodies.Add(body);
            if (part.Bone == part.Above)
                continue;
            var above = bodies[part.Above];
            if (part.Widest > 0)
                Joints.Ball(above, body, bone.Position, part.Length > 0 ? -bone.Up : bone.Up, part.Widest);
            else
                Joints.Hinge(above, body, bone.Position, bone.Right, -above.Transform.Forward, -bone.Up);
        }
        foreach (var (bone, with) in Carried)
            figure[bone].SetParent(figure[with]);
        var weapon = figure[Bone.Weapon].Object;
        var shape = weapon.AddComponent<BoxCollider>();
        (shape.Size, shape.Center) = (new(0.07f, 0.16f, 0.8f), new(0, 0.03f, 0.2f));
        _colliders.Add(shape);
        var falls = weapon.AddComponent<RigidBody>();
        (falls.Mass, falls.Damping) = (3, 0.3f);
        falls.AddTorque(-figure.Transform.Forward * Tilt, ForceMode.VelocityChange);
        _bodies.Add(falls);
    }

    /// <summary>Throws it over: chest and head get this speed on top, whatever hit it.</summary>
    public void Topple(Vector3 speed)
    {
        foreach (var bone in (ReadOnlySpan<Bone>)[Bone.Chest, Bone.Head])
            _figure[bone].GetComponent<RigidBody>()?.AddForce(speed, ForceMode.VelocityChange);
    }

    public Vector3 Position => _figure[Bone.Hips].Position;

    /// <summary>Leaves the body as it lies; it costs nothing any more.</summary>
    public void Rest()
    {
        foreach (var body in _bodies)
            if (body.IsAlive())
                EngineObject.DestroyNow(body);
        _bodies.Clear();
    }

    /// <summary>The figure takes its poses again.</summary>
    public void End()
    {
        Rest();
        foreach (var collider in _colliders)
            if (collider.IsAlive())
                EngineObject.DestroyNow(collider);
        foreach (var (bone, _) in Carried)
            _figure[bone].SetParent(_figure.Transform);
        _figure.IsLimp = false;
    }

    void AddCapsule(Transform bone, float length)
    {
        var shape = bone.Object.AddComponent<CapsuleCollider>();
        (shape.Radius, shape.Height, shape.Center) = (0.055f, length, new(0, -length / 2, 0));
        _colliders.Add(shape);
    }
}
