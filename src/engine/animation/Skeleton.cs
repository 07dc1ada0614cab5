// Calculates the position of each bone from a pose. For arms and legs,
// the pose says only where hands and feet are (inverse kinematics).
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
    static readonly Matrix4x4 Mirror = Matrix4x4.CreateScale(-1, 1, 1);

    // Metres, for a figure of 1.84 m.
    const float ArmLength = 0.285f, ForearmLength = 0.255f, ThighLength = 0.43f, ShinLength = 0.42f, AnkleHeight = 0.09f;
    static readonly Vector3 Shoulder = new(0.205f, 0.185f, 0), HipJoint = new(0.098f, -0.03f, 0);

    /// <summary>Metres that a hand can reach before its shoulder moves, and metres that the shoulder can move towards the hand.</summary>
    const float EasyReach = 0.49f, ShoulderGives = 0.05f;

    // Positions and rotations of both hands on a weapon, relative to the weapon.
    static readonly Vector3 RightGrip = new(0.034f, -0.040f, 0.110f), LeftGrip = new(-0.030f, -0.060f, -0.235f);
    static readonly Matrix4x4 RightHold = Angles.Turn(-75) * Angles.Turn(0, 85), LeftHold = Angles.Turn(35, 0, 60) * Angles.Turn(0, 104);

    // Positions of both hands on a pistol, and the rotation of the left hand, which closes around the right hand.
    static readonly Vector3 RightClosed = new(0.034f, -0.020f, 0.115f), LeftClosed = new(-0.058f, -0.045f, 0.055f);
    static readonly Matrix4x4 LeftClosedHold = Angles.Turn(75) * Angles.Turn(-38, 76);

    // Position of the right hand on a mounted gun, which has a handle for each hand.
    static readonly Vector3 RightHandle = new(0.119f, 0.020f, 0.135f);

    // Parts that are larger than in reality, so that the player recognises them from far away.
    static readonly (Bone, float)[] Enlarged =
    [
        (Bone.Head, 1.10f), (Bone.LeftHand, 1.16f), (Bone.RightHand, 1.16f),
        (Bone.LeftFoot, 1.12f), (Bone.RightFoot, 1.12f), (Bone.Weapon, 1.12f),
    ];

    /// <summary>Whether both hands hold the grip, as with a pistol.</summary>
    public bool HandsTogether { get; set; }

    /// <summary>Whether the weapon is a mounted gun with two handles.</summary>
    public bool HasTwoHandles { get; set; }

    public Matrix4x4[] Bones { get; } = new Matrix4x4[(int)Bone.Count];

    public ref Matrix4x4 this[Bone bone] => ref Bones[(int)bone];

    /// <summary>Calculates position and rotation of all bones. As in content/poses.txt, forward is −z.</summary>
    public void Solve(Pose pose)
    {
        SolveTrunk(pose);
        SolveArm(pose, Bone.LeftArm, Handle.LeftHand, Handle.LeftElbow, pose[Handle.Grip].Y, pose[Handle.LeftHanded].X);
        SolveArm(pose, Bone.RightArm, Handle.RightHand, Handle.RightElbow, pose[Handle.Grip].Z, 1 - pose[Handle.LeftHanded].X);
        SolveLeg(Bone.LeftThigh, Mirrored(HipJoint), pose[Handle.LeftFoot], pose[Handle.LeftFootTurn], pose[Handle.LeftKnee]);
        SolveLeg(Bone.RightThigh, HipJoint, pose[Handle.RightFoot], pose[Handle.RightFootTurn], pose[Handle.RightKnee]);

        foreach (var (bone, size) in Enlarged)
            this[bone] = Matrix4x4.CreateScale(size) * this[bone];
    }

    /// <summary>Calculates hips, back, head and weapon.</summary>
    internal void SolveTrunk(Pose pose)
    {
        this[Bone.Hips] = Angles.Turn(pose[Handle.HipsTurn]) * Move(pose[Handle.Hips]);
        this[Bone.Spine] = Angles.Turn(pose[Handle.SpineTurn]) * Move(new(0, 0.10f, 0)) * this[Bone.Hips];
        this[Bone.Chest] = Angles.Turn(pose[Handle.ChestTurn]) * Move(new(0, 0.17f, 0)) * this[Bone.Spine];
        this[Bone.Neck] = Move(new(0, 0.275f, 0.01f)) * this[Bone.Chest];
        // the head does not bend with the neck, so that the figure keeps looking ahead
        this[Bone.Head] = Angles.Turn(pose[Handle.HeadTurn]) * Move(Vector3.Transform(new(0, 0.085f, -0.012f), this[Bone.Neck]));
        this[Bone.Weapon] = Angles.Turn(pose[Handle.WeaponTurn]) * Move(pose[Handle.Weapon]);
    }

    /// <param name="free">0 if the hand holds the weapon, 1 if it is free.</param>
    /// <param name="trigger">1 if this hand is at the trigger, 0 if it holds the weapon further forward.</param>
    void SolveArm(Pose pose, Bone first, Handle hand, Handle elbow, float free, float trigger)
    {
        var (chest, weapon) = (this[Bone.Chest], this[Bone.Weapon]);
        if (HasTwoHandles)
            trigger = 1;
        float held = Math.Clamp(pose[Handle.Grip].X * (1 - free), 0, 1);
        bool left = first == Bone.LeftArm;
        var (behind, ahead) = HandsTogether ? (RightClosed, LeftClosed) : (RightGrip, LeftGrip);
        if (HasTwoHandles)
            behind = RightHandle;
        var grip = Vector3.Lerp(left ? ahead : Mirrored(ahead), left ? Mirrored(behind) : behind, trigger);
        var wrist = Vector3.Lerp(pose[hand], Vector3.Transform(grip, weapon), held);
        var joint = Vector3.Transform(left ? Mirrored(Shoulder) : Shoulder, chest);
        var toWrist = wrist - joint;
        float length = toWrist.Length();
        if (length > EasyReach)
            joint += toWrist / length * MathF.Min(length - EasyReach, ShoulderGives);
        var end = SolveLimb(first, joint, wrist, ArmLength, ForearmLength, Vector3.TransformNormal(pose[elbow], chest));

        var turn = Angles.Turn(pose[hand + 1]) * this[first + 1];
        if (held > 0)
        {
            var leftHold = HandsTogether ? LeftClosedHold : LeftHold;
            var hold = trigger > 0.5f ? RightHold : leftHold;
            // This condition is true for both hands of a left-handed figure, and false for both hands of a right-handed one.
            if (left == trigger > 0.5f)
                hold = Mirror * hold * Mirror;
            turn = held >= 1 ? hold * weapon : Matrix4x4.CreateFromQuaternion(Quaternion.Slerp(TurnOf(turn), TurnOf(hold * weapon), held));
        }
        turn.Translation = end;
        this[first + 2] = turn;
    }

    static Quaternion TurnOf(Matrix4x4 frame) => Quaternion.CreateFromRotationMatrix(frame);

    void SolveLeg(Bone first, Vector3 joint, Vector3 sole, Vector3 turn, Vector3 knee)
    {
        var foot = Angles.Turn(turn);
        var target = sole + Vector3.TransformNormal(new(0, AnkleHeight, 0), foot);
        foot.Translation = SolveLimb(first, Vector3.Transform(joint, this[Bone.Hips]), target, ThighLength, ShinLength, knee);
        this[first + 2] = foot;
    }

    /// <summary>Places the two bones of an arm or a leg. Returns the position of the wrist or ankle.</summary>
    /// <param name="pole">The direction in which the elbow or knee points.</param>
    Vector3 SolveLimb(Bone first, Vector3 from, Vector3 target, float upper, float lower, Vector3 pole)
    {
        var direction = Vector3.Normalize(target - from);
        float length = MathF.Min(Vector3.Distance(from, target), (upper + lower) * 0.998f);
        float along = (upper * upper + length * length - lower * lower) / (2 * length);     // law of cosines
        float aside = MathF.Sqrt(MathF.Max(0, upper * upper - along * along));
        pole = Vector3.Normalize(pole - direction * Vector3.Dot(pole, direction));
        var (joint, end) = (from + direction * along + pole * aside, from + direction * length);
        this[first] = Segment(from, joint, pole);
        this[first + 1] = Segment(joint, end, pole);
        return end;
    }

    /// <summary>Returns position and rotation of a bone between two joints.</summary>
    static Matrix4x4 Segment(Vector3 top, Vector3 end, Vector3 pole)
    {
        var y = Vector3.Normalize(top - end);
        var z = -Vector3.Normalize(pole - y * Vector3.Dot(pole, y));
        var x = Vector3.Cross(y, z);
        return new(x.X, x.Y, x.Z, 0, y.X, y.Y, y.Z, 0, z.X, z.Y, z.Z, 0, top.X, top.Y, top.Z, 1);
    }

    static Vector3 Mirrored(Vector3 point) => point with { X = -point.X };
    static Matrix4x4 Move(Vector3 offset) => Matrix4x4.CreateTranslation(offset);
}
