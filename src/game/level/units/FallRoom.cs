// Chooses how a killed unit falls, so that its body does not end inside a wall or a cover, or in the air beside a roof.
using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <param name="Move">Name of the animation that shows the fall.</param>
/// <param name="Turn">Degrees by which the whole body turns to the right while it falls.</param>
/// <param name="Offset">Metres by which the whole body moves while it falls, along its own axes.</param>
readonly record struct Fall(string Move, float Turn = 0, Vector3 Offset = default);

static class FallRoom
{
    const float Reach = 2.6f;

    /// <summary>Height and distance of covers onto which a body can fall, in metres.</summary>
    const float LowestCover = 0.75f, HighestCover = 1.1f, FurthestCover = 1;

    /// <summary>Smallest depth of a cover on which the upper body can lie, in metres.</summary>
    const float Deep = 0.4f;

    /// <summary>Largest distance between a body and the visible top of the cover on which it lies, in metres.</summary>
    const float Gap = 0.12f;

    /// <summary>Points below the chest, in metres to the right and from the edge of the cover. Half of them have to touch the cover.</summary>
    static readonly Vector2[] ChestParts = [new(-0.2f, 0.2f), new(0, 0.2f), new(0.2f, 0.2f), new(-0.2f, 0.3f), new(0, 0.3f), new(0.2f, 0.3f)];

    /// <summary>Height of the cover for which the animations "death-cover" and "death-on-cover" were made, and its distance from the unit, in metres.</summary>
    const float CoverHeight = 0.9f, CoverAhead = 0.45f;

    /// <summary>How far the ground under a lying body may be below the unit's feet, in metres.</summary>
    const float Step = 0.3f;

    /// <summary>Degrees by which a falling body may turn to find room. Small turns are tried first.</summary>
    static readonly float[][] Turns = [[0, 20, -20, 40, -40, 60, -60], [80, -80, 100, -100, 120, -120, 140, -140, 160, -160, 180]];

    /// <summary>Directions in which a limp body may tip over, in degrees from straight ahead. The first ones keep it close to its cover.</summary>
    static readonly float[] LimpTurns = [100, -100, 120, -120, 140, -140, 160, -160];

    /// <summary>Distances from the unit at which a limp body needs room, in metres. Its legs stretch away from the direction of its fall.</summary>
    static readonly float[] LimpParts = [-0.6f, -0.3f, 0.3f, 0.6f, 0.9f];

    /// <summary>Height and radius of the room that a limp body needs, in metres.</summary>
    const float LimpHeight = 0.3f, LimpRadius = 0.15f;

    /// <summary>Spheres that cover a body and its weapon. Each center is relative to its bone.</summary>
    static readonly (Bone Bone, Vector3 Middle, float Radius)[] Parts =
    [
        (Bone.Head, new(0, 0.1f, 0), 0.17f), (Bone.Chest, new(0, 0.14f, 0), 0.18f), (Bone.Hips, default, 0.17f),
        (Bone.LeftThigh, new(0, -0.3f, 0), 0.09f), (Bone.LeftShin, new(0, -0.2f, 0), 0.08f), (Bone.LeftFoot, new(0, -0.04f, -0.06f), 0.1f),
        (Bone.RightThigh, new(0, -0.3f, 0), 0.09f), (Bone.RightShin, new(0, -0.2f, 0), 0.08f), (Bone.RightFoot, new(0, -0.04f, -0.06f), 0.1f),
        (Bone.LeftForearm, default, 0.07f), (Bone.LeftHand, new(0, -0.06f, 0), 0.07f),
        (Bone.RightForearm, default, 0.07f), (Bone.RightHand, new(0, -0.06f, 0), 0.07f),
        (Bone.Weapon, new(0, 0, 0.1f), 0.05f), (Bone.Weapon, new(0, 0, -0.15f), 0.05f),
        (Bone.Weapon, new(0, 0, -0.4f), 0.05f), (Bone.Weapon, new(0, 0, -0.62f), 0.05f),
    ];

    /// <summary>Number of spheres for the head, the chest and the hips. They come first in the list.</summary>
    const int Trunk = 3;

    /// <summary>Returns the first of these death animations for which there is room, or null.</summary>
    public static Fall? Find(Transform body, params ReadOnlySpan<string> moves)
    {
        var things = ThingsNear(body);
        bool isInAir = !HasGround(body.Position + Vector3.UnitY * Step, Step);      // for example during a jump
        foreach (float[] turns in Turns)
            foreach (string move in moves)
                foreach (float turn in turns)
                    if (IsFree(body, new(move, turn), things, 1) && (isInAir || HasGround(body, new(move, turn))))
                        return new(move, turn);
        return null;
    }

    /// <summary>Returns a fall onto the low cover in front of the unit. Null if that is not possible.</summary>
    public static Fall? FindOnCover(Transform body)
    {
        int walls = Layers.MaskOf("Wall");
        if (!Physics.Raycast(body.Position + Vector3.UnitY * (LowestCover - 0.1f), body.Forward, out var side, FurthestCover, walls))
            return null;
        if (HeightAt(0.06f) is not (>= LowestCover and <= HighestCover and var height))
            return null;
        bool isDeep = HeightAt(Deep) > height - 0.1f;
        if (isDeep && !HasVisibleTop())
            return null;
        var fall = new Fall(isDeep ? "death-on-cover" : "death-cover", Offset: new(0, height - CoverHeight, side.Distance - CoverAhead));
        // A body that lies on a cover overlaps the cover a little, so the check uses half the body's size.
        return IsFree(body, fall, ThingsNear(body), 0.5f) ? fall : null;

        float? HeightAt(float behindEdge)
        {
            var above = (body.Position + body.Forward * (side.Distance + behindEdge)).WithY(body.Position.Y + 1.7f);
            return Physics.Raycast(above, -Vector3.UnitY, out var top, 1.6f, walls) ? top.Point.Y - body.Position.Y : null;
        }

        // The colliders of props are boxes. On a prop with a jagged top, such as broken ice, a body would lie in the air.
        bool HasVisibleTop()
        {
            if (side.Collider!.GetComponent<Surface>() == null)
                return true;
            var edge = body.Position + body.Forward * side.Distance + Vector3.UnitY * (height + 0.01f);
            var surfaces = new NearSurfaces();
            surfaces.Find(edge, Deep);
            int touching = ChestParts.Count(part => surfaces.Meet(edge + body.Right * part.X + body.Forward * part.Y, -Vector3.UnitY, Gap) != null);
            return touching >= ChestParts.Length / 2;
        }
    }

    /// <summary>Returns the direction in which a limp unit can tip over and lie beside its cover. Straight back if there is no room.</summary>
    /// <param name="lean">The direction in which the unit already leans. That side is tried first.</param>
    public static Vector3 DirectionBesideCover(Transform body, Vector3 lean)
    {
        float side = Vector3.Dot(lean, body.Right) < 0 ? -1 : 1;
        var things = ThingsNear(body);
        bool isInAir = !HasGround(body.Position + Vector3.UnitY * Step, Step);
        foreach (float turn in LimpTurns)
        {
            var direction = body.Forward.Turned(Maths.AngleAxis(turn * side, Vector3.UnitY));
            if (Array.TrueForAll(LimpParts, part => HasRoom(body.Position + direction * part + Vector3.UnitY * LimpHeight)))
                return direction;
        }
        return -body.Forward;

        bool HasRoom(Vector3 point) =>
            things.TrueForAll(thing => Vector3.Distance(thing.ClosestPoint(point), point) > LimpRadius) && (isInAir || HasGround(point, LimpHeight));
    }

    static List<Collider> ThingsNear(Transform body)
    {
        var things = Physics.OverlapSphere(body.Position + Vector3.UnitY * 0.5f, Reach, Layers.MaskOf("Wall"));
        things.RemoveAll(static thing => thing.GetComponentInParent<UnitModelController>() != null);
        return things;
    }

    /// <param name="size">Factor for the size of the body. Below 1, the body may overlap other objects a little.</param>
    static bool IsFree(Transform body, Fall fall, List<Collider> things, float size)
    {
        var turned = Maths.AngleAxis(fall.Turn, Vector3.UnitY);
        foreach (var (middle, radius) in Lying(fall.Move))
        {
            var at = body.ToWorldPoint(middle.Turned(turned) + fall.Offset);
            foreach (var thing in things)
                if (Vector3.Distance(thing.ClosestPoint(at), at) < radius * size)
                    return false;
        }
        return true;
    }

    /// <summary>Whether there is ground below the head, the chest and the hips at the end of a fall.</summary>
    static bool HasGround(Transform body, Fall fall)
    {
        var turned = Maths.AngleAxis(fall.Turn, Vector3.UnitY);
        return Array.TrueForAll(Lying(fall.Move)[..Trunk], part => HasGround(body.ToWorldPoint(part.Middle.Turned(turned)), part.Middle.Y));
    }

    /// <param name="height">How high the point is above the feet, in metres.</param>
    static bool HasGround(Vector3 point, float height) =>
        Physics.Raycast(point, -Vector3.UnitY, out _, height + Step, Layers.MaskOf("Wall", "Ground"));

    /// <summary>Returns spheres that cover a unit's body at the end of a death animation, relative to the position where the unit stood.</summary>
    static (Vector3 Middle, float Radius)[] Lying(string name)
    {
        var known = Host.Current.Store<Known>().Bodies;
        if (known.TryGetValue(name, out var parts))
            return parts;
        var move = BodyMove.Read(name);
        var (pose, skeleton) = (new Pose(), new Skeleton());
        move.Sample(move.Length + BodyMove.LongestDelay, pose);
        skeleton.Solve(pose);
        return known[name] = Array.ConvertAll(Parts, part => (Place(part), part.Radius));

        // In the files of content/moves, the body faces negative z. In a scene, it faces positive z.
        Vector3 Place((Bone Bone, Vector3 Middle, float Radius) part) =>
            (Vector3.Transform(part.Middle, skeleton[part.Bone]) + move.End) * new Vector3(1, 1, -1);
    }

    sealed class Known
    {
        public readonly Dictionary<string, (Vector3 Middle, float Radius)[]> Bodies = [];
    }
}
