// Where somebody who falls has room. The movement of a fall says where he will lie; if a wall or his own cover is there, he turns
// on the way down, or falls in another way.
using Korvel.Engine.Animation;

namespace Korvel.Vosk;

/// <summary>A movement, and how the body goes besides: degrees to its right, metres as it sees them.</summary>
readonly record struct Fall(string Move, float Turn = 0, Vector3 Way = default);

static class FallRoom
{
    const float Reach = 2.6f;

    /// <summary>Covers on which somebody can hang; whatever is longer than a chest is deep.</summary>
    const float LowestCover = 0.75f, HighestCover = 1.1f, FurthestCover = 1, Deep = 0.4f;

    /// <summary>For which cover "slump" and "slump-on" were made: its height, and the way to it.</summary>
    const float CoverHeight = 0.9f, CoverAhead = 0.45f;

    /// <summary>Small turns first, for every movement: they look like the shot. Large ones are for narrow places.</summary>
    static readonly float[][] Turns = [[0, 20, -20, 40, -40, 60, -60], [80, -80, 100, -100, 120, -120, 140, -140, 160, -160, 180]];

    /// <summary>Balls around the parts of a body: bone, middle in its frame, radius.</summary>
    static readonly (Bone Bone, Vector3 Middle, float Radius)[] Parts =
    [
        (Bone.Head, new(0, 0.1f, 0), 0.17f), (Bone.Chest, new(0, 0.14f, 0), 0.18f), (Bone.Hips, default, 0.17f),
        (Bone.LeftThigh, new(0, -0.3f, 0), 0.09f), (Bone.LeftShin, new(0, -0.2f, 0), 0.08f), (Bone.LeftFoot, new(0, -0.04f, -0.06f), 0.1f),
        (Bone.RightThigh, new(0, -0.3f, 0), 0.09f), (Bone.RightShin, new(0, -0.2f, 0), 0.08f), (Bone.RightFoot, new(0, -0.04f, -0.06f), 0.1f),
        (Bone.LeftForearm, default, 0.07f), (Bone.LeftHand, new(0, -0.06f, 0), 0.07f),
        (Bone.RightForearm, default, 0.07f), (Bone.RightHand, new(0, -0.06f, 0), 0.07f),
        (Bone.Weapon, new(0, 0, 0.1f), 0.05f), (Bone.Weapon, new(0, 0, -0.15f), 0.05f), (Bone.Weapon, new(0, 0, -0.4f), 0.05f), (Bone.Weapon, new(0, 0, -0.62f), 0.05f),
    ];

    /// <summary>The first of these movements that ends where nothing is; none in a place too narrow to lie down.</summary>
    public static Fall? Find(Transform body, params ReadOnlySpan<string> moves)
    {
        var things = ThingsNear(body);
        foreach (float[] turns in Turns)
            foreach (string move in moves)
                foreach (float turn in turns)
                    if (IsFree(body, new(move, turn), things, 1))
                        return new(move, turn);
        return null;
    }

    /// <summary>How somebody falls onto the low cover before him: with his arms over it, or with his chest on it where it is deep.</summary>
    public static Fall? FindOnCover(Transform body)
    {
        int walls = Layers.MaskOf("Wall");
        if (!Physics.Raycast(body.Position + Vector3.UnitY * (LowestCover - 0.1f), body.Forward, out var side, FurthestCover, walls)
            || HeightAt(0.06f) is not { } height || height is < LowestCover or > HighestCover)
            return null;
        var fall = new Fall(HeightAt(Deep) is { } behind && behind > height - 0.1f ? "death-on-cover" : "death-cover", 0,
            new(0, height - CoverHeight, side.Distance - CoverAhead));
        return IsFree(body, fall, ThingsNear(body), 0.5f) ? fall : null;        // he does touch it

        float? HeightAt(float further) =>
            Physics.Raycast((body.Position + body.Forward * (side.Distance + further)).WithY(body.Position.Y + 1.7f), -Vector3.UnitY, out var top, 1.6f, walls)
                ? top.Point.Y - body.Position.Y : null;
    }

    static List<Collider> ThingsNear(Transform body)
    {
        var things = Physics.OverlapSphere(body.Position + Vector3.UnitY * 0.5f, Reach, Layers.MaskOf("Wall"));
        things.RemoveAll(static thing => thing.GetComponentInParent<UnitModelController>() != null);
        return things;
    }

    /// <param name="size">Of the balls, against their own.</param>
    static bool IsFree(Transform body, Fall fall, List<Collider> things, float size)
    {
        var turned = Maths.AngleAxis(fall.Turn, Vector3.UnitY);
        foreach (var (middle, radius) in Lying(fall.Move))
        {
            var at = body.ToWorldPoint(middle.Turned(turned) + fall.Way);
            foreach (var thing in things)
                if (Vector3.Distance(thing.ClosestPoint(at), at) < radius * size)
                    return false;
        }
        return true;
    }

    /// <summary>A body at the end of a movement, seen from where it began.</summary>
    static (Vector3 Middle, float Radius)[] Lying(string name)
    {
        var known = Host.Current.Store<Known>().Bodies;
        if (known.TryGetValue(name, out var parts))
            return parts;
        var move = BodyMove.Read(name);
        var (pose, skeleton) = (new Pose(), new Skeleton());
        move.Sample(move.Length + BodyMove.LongestDelay, pose);
        skeleton.Solve(pose);
        return known[name] = Array.ConvertAll(Parts, part =>
            ((Vector3.Transform(part.Middle, skeleton[part.Bone]) + move.End) * new Vector3(1, 1, -1), part.Radius));       // tables have what is ahead at negative z
    }

    sealed class Known
    {
        public readonly Dictionary<string, (Vector3 Middle, float Radius)[]> Bodies = [];
    }
}
