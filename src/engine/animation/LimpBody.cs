// Lets a defeated figure fall. Its bones become rigid bodies that are connected by joints.
namespace Korvel.Engine.Animation;

public sealed class LimpBody
{
    /// <param name="Widest">Degrees by which the joint can bend. No joint is bent in a figure that stands upright with hanging arms.</param>
    /// <param name="Length">Length of the limb in metres. 0 if its bone already has a collider.</param>
    /// <param name="IsHinge">Whether the joint bends to one side only, such as an elbow.</param>
    readonly record struct Part(Bone Bone, Bone Above, float Kilos, float Widest, float Length = 0, bool IsHinge = false);

    /// <summary>The rigid bodies of a falling figure, from the hips outwards.</summary>
    static readonly Part[] Parts =
    [
        new(Bone.Hips, Bone.Hips, 14, 0), new(Bone.Chest, Bone.Hips, 20, 25), new(Bone.Head, Bone.Chest, 5, 35),
        new(Bone.LeftArm, Bone.Chest, 2.5f, 70, 0.285f), new(Bone.LeftForearm, Bone.LeftArm, 2, 60, 0.27f, IsHinge: true),
        new(Bone.RightArm, Bone.Chest, 2.5f, 70, 0.285f), new(Bone.RightForearm, Bone.RightArm, 2, 60, 0.27f, IsHinge: true),
        new(Bone.LeftThigh, Bone.Hips, 8, 35, 0.43f), new(Bone.LeftShin, Bone.LeftThigh, 5, 30, 0.46f, IsHinge: true),
        new(Bone.RightThigh, Bone.Hips, 8, 35, 0.43f), new(Bone.RightShin, Bone.RightThigh, 5, 30, 0.46f, IsHinge: true),
    ];

    /// <summary>Bones without a rigid body, each with the bone that it follows.</summary>
    static readonly (Bone Bone, Bone With)[] Carried =
    [
        (Bone.Spine, Bone.Hips), (Bone.Neck, Bone.Chest), (Bone.LeftHand, Bone.LeftForearm), (Bone.RightHand, Bone.RightForearm),
        (Bone.LeftFoot, Bone.LeftShin), (Bone.RightFoot, Bone.RightShin),
    ];

    /// <summary>Speed at which a dropped weapon turns, in radians per second, so that it does not stay upright on its end.</summary>
    const float Tilt = 3;

    readonly FigureBody _figure;
    readonly List<RigidBody> _bodies = [];
    readonly List<Collider> _colliders = [];

    /// <summary>Lets the figure fall. It ignores poses and movements until <see cref="End"/> is called.</summary>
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
            float end = part.Length > 0 ? -1 : 1;       // arms and legs point down, chest and head point up
            var (straight, direction) = (above.Transform.Up * end, bone.Up * end);
            if (part.IsHinge)
                Joints.Hinge(above, body, bone.Position, bone.Right, straight, direction, part.Widest);
            else
                Joints.Ball(above, body, bone.Position, straight, direction, part.Widest);
        }
        foreach (var (bone, with) in Carried)
            figure[bone].SetParent(figure[with]);
        var weapon = figure[Bone.Weapon].Object;
        AddBox(weapon, new(0.07f, 0.16f, 0.8f), new(0, 0.03f, 0.2f));
        foreach (float end in (ReadOnlySpan<float>)[-0.2f, 0.6f])
            AddBall(weapon, 0.05f, new(0, 0.03f, end));         // a weapon cannot stand on a round end
        if (figure.HasWideWeapon)
            AddBox(weapon, new(0.62f, 0.04f, 0.2f), new(0, 0.06f, 0.36f));      // the bow of a crossbow
        var falls = weapon.AddComponent<RigidBody>();
        (falls.Mass, falls.Damping) = (3, 0.3f);
        falls.AddTorque(-figure.Transform.Forward * Tilt, ForceMode.VelocityChange);
        _bodies.Add(falls);
    }

    public void Topple(Vector3 speed)
    {
        foreach (var bone in (ReadOnlySpan<Bone>)[Bone.Chest, Bone.Head])
            _figure[bone].GetComponent<RigidBody>()?.AddForce(speed, ForceMode.VelocityChange);
    }

    public Vector3 Position => _figure[Bone.Hips].Position;

    /// <summary>The horizontal direction from the hips to the head.</summary>
    public Vector3 Lean => (_figure[Bone.Head].Position - Position).WithY(0).Normalized();

    /// <summary>Whether the figure lies, instead of sitting, kneeling or standing on its head.</summary>
    public bool Lies => MathF.Abs(_figure[Bone.Chest].Position.Y - Position.Y) < 0.18f;

    /// <summary>Whether any part of the figure, or its weapon, still moves.</summary>
    public bool Moves => _bodies.Exists(static body => body.Velocity.Length() > 0.25f);

    /// <summary>Removes the rigid bodies, so that the figure no longer moves.</summary>
    public void Rest()
    {
        foreach (var body in _bodies)
            if (body.IsAlive())
                EngineObject.DestroyNow(body);
        _bodies.Clear();
    }

    /// <summary>Lets the figure take poses again, and moves its scene object to where it lies. Its feet point ahead, as after an animated fall.</summary>
    /// <param name="ground">The ground below the hips.</param>
    public void End(Vector3 ground)
    {
        Rest();
        foreach (var collider in _colliders)
            if (collider.IsAlive())
                EngineObject.DestroyNow(collider);
        foreach (var (bone, _) in Carried)
            _figure[bone].SetParent(_figure.Transform);
        _figure.EndLimp(ground, -Lean);
    }

    void AddBox(SceneObject thing, Vector3 size, Vector3 center)
    {
        var shape = thing.AddComponent<BoxCollider>();
        (shape.Size, shape.Center) = (size, center);
        _colliders.Add(shape);
    }

    void AddBall(SceneObject thing, float radius, Vector3 center)
    {
        var shape = thing.AddComponent<SphereCollider>();
        (shape.Radius, shape.Center) = (radius, center);
        _colliders.Add(shape);
    }

    void AddCapsule(Transform bone, float length)
    {
        var shape = bone.Object.AddComponent<CapsuleCollider>();
        shape.Radius = 0.055f;
        shape.Height = length;
        shape.Center = new(0, -length / 2, 0);
        _colliders.Add(shape);
    }
}
