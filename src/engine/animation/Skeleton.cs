// Turns a pose into one matrix a bone. Hips, back and head are a chain; arms and legs are solved backwards from where the
// hand and the foot have to be, by two-bone inverse kinematics.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public enum Bone
{
    Hips, Spine, Chest, Neck, Head,
    LeftArm, LeftForearm, LeftHand, RightArm, RightForearm, RightHand,
    LeftThigh, LeftShin, LeftFoot, RightThigh, RightShin, RightFoot,
    Weapon, Count,
}

public sealed class Skeleton
{
    // Lengths of a figure of 1.84 m.
    const float ArmLength = 0.285f, ForearmLength = 0.255f, ThighLength = 0.43f, ShinLength = 0.42f, AnkleHeight = 0.09f;
    static readonly Vector3 Shoulder = new(0.205f, 0.185f, 0), HipJoint = new(0.098f, -0.03f, 0);

    // In the frame of the weapon: where the hands hold it and how they are turned there.
    static readonly Vector3 RightGrip = new(0.012f, -0.055f, 0.075f), LeftGrip = new(-0.035f, -0.055f, -0.235f);
    static readonly Matrix4x4 RightHold = Turn(new(0, 70, 0)), LeftHold = Turn(new(0, 0, 60)) * Turn(new(0, 104, 0));

    // A pistol: the left hand closes around the right one.
    static readonly Vector3 RightClosed = new(0.012f, -0.035f, 0.08f), LeftClosed = new(-0.058f, -0.052f, 0.062f);
    static readonly Matrix4x4 LeftClosedHold = Turn(new(-38, 66, 0));

    // Some parts are a little too large, so that they still read at 20 m.
    static readonly (Bone, float)[] Enlarged =
    [
        (Bone.Head, 1.10f), (Bone.LeftHand, 1.16f), (Bone.RightHand, 1.16f),
        (Bone.LeftFoot, 1.12f), (Bone.RightFoot, 1.12f), (Bone.Weapon, 1.12f),
    ];

    /// <summary>For short weapons.</summary>
    public bool HandsTogether { get; set; }

    public Matrix4x4[] Bones { get; } = new Matrix4x4[(int)Bone.Count];

    public ref Matrix4x4 this[Bone bone] => ref Bones[(int)bone];

    /// <summary>The frames of all bones, in the space of tables.</summary>
    public void Solve(Pose pose)
    {
        this[Bone.Hips] = Turn(pose[Handle.HipsTurn]) * Move(pose[Handle.Hips]);
        this[Bone.Spine] = Turn(pose[Handle.SpineTurn]) * Move(new(0, 0.10f, 0)) * this[Bone.Hips];
        this[Bone.Chest] = Turn(pose[Handle.ChestTurn]) * Move(new(0, 0.17f, 0)) * this[Bone.Spine];
        this[Bone.Neck] = Move(new(0, 0.275f, 0.01f)) * this[Bone.Chest];
        // The head moves with the neck but does not bend with it, so the eyes stay ahead.
        this[Bone.Head] = Turn(pose[Handle.HeadTurn]) * Move(Vector3.Transform(new(0, 0.085f, -0.012f), this[Bone.Neck]));
        this[Bone.Weapon] = Turn(pose[Handle.WeaponTurn]) * Move(pose[Handle.Weapon]);

        float held = pose[Handle.Grip].X;
        SolveArm(Bone.LeftArm, Mirrored(Shoulder), HandsTogether ? LeftClosed : LeftGrip, HandsTogether ? LeftClosedHold : LeftHold, held, pose[Handle.LeftHand], pose[Handle.LeftElbow]);
        SolveArm(Bone.RightArm, Shoulder, HandsTogether ? RightClosed : RightGrip, RightHold, held, pose[Handle.RightHand], pose[Handle.RightElbow]);
        SolveLeg(Bone.LeftThigh, Mirrored(HipJoint), pose[Handle.LeftFoot], pose[Handle.LeftFootTurn], pose[Handle.LeftKnee]);
        SolveLeg(Bone.RightThigh, HipJoint, pose[Handle.RightFoot], pose[Handle.RightFootTurn], pose[Handle.RightKnee]);

        foreach (var (bone, size) in Enlarged)
            this[bone] = Matrix4x4.CreateScale(size) * this[bone];
    }

    /// <param name="held">1: the hand holds the weapon; 0: it is where the pose wants the free hand.</param>
    void SolveArm(Bone first, Vector3 joint, Vector3 grip, Matrix4x4 hold, float held, Vector3 freeHand, Vector3 elbow)
    {
        var (chest, weapon) = (this[Bone.Chest], this[Bone.Weapon]);
        var wrist = Vector3.Lerp(freeHand, Vector3.Transform(grip, weapon), held);
        elbow = Vector3.TransformNormal(elbow, chest);
        var end = SolveLimb(first, Vector3.Transform(joint, chest), wrist, ArmLength, ForearmLength, elbow);
        var hand = held > 0.5f ? hold * weapon : this[first + 1];
        hand.Translation = end;
        this[first + 2] = hand;
    }

    void SolveLeg(Bone first, Vector3 joint, Vector3 place, Vector3 turn, Vector3 knee)
    {
        var foot = Turn(turn);
        var target = place + Vector3.TransformNormal(new(0, AnkleHeight, 0), foot);
        foot.Translation = SolveLimb(first, Vector3.Transform(joint, this[Bone.Hips]), target, ThighLength, ShinLength, knee);
        this[first + 2] = foot;
    }

    /// <summary>Places two bones so that their end comes as near to the target as it can, and returns that end.</summary>
    /// <param name="pole">Where the elbow or knee points.</param>
    Vector3 SolveLimb(Bone first, Vector3 from, Vector3 target, float upper, float lower, Vector3 pole)
    {
        var way = Vector3.Normalize(target - from);
        float length = MathF.Min(Vector3.Distance(from, target), (upper + lower) * 0.998f);
        float along = (upper * upper + length * length - lower * lower) / (2 * length);     // law of cosines
        float aside = MathF.Sqrt(MathF.Max(0, upper * upper - along * along));
        pole = Vector3.Normalize(pole - way * Vector3.Dot(pole, way));
        var (joint, end) = (from + way * along + pole * aside, from + way * length);
        this[first] = Segment(from, joint, pole);
        this[first + 1] = Segment(joint, end, pole);
        return end;
    }

    /// <summary>The frame of a limb's bone: it hangs down from its joint, and its back looks where the elbow points.</summary>
    static Matrix4x4 Segment(Vector3 top, Vector3 end, Vector3 pole)
    {
        var y = Vector3.Normalize(top - end);
        var z = -Vector3.Normalize(pole - y * Vector3.Dot(pole, y));
        var x = Vector3.Cross(y, z);
        return new(x.X, x.Y, x.Z, 0, y.X, y.Y, y.Z, 0, z.X, z.Y, z.Z, 0, top.X, top.Y, top.Z, 1);
    }

    static Vector3 Mirrored(Vector3 point) => point with { X = -point.X };
    static Matrix4x4 Turn(Vector3 angles) => Angles.Turn(angles.X, angles.Y, angles.Z);
    static Matrix4x4 Move(Vector3 way) => Matrix4x4.CreateTranslation(way);
}
