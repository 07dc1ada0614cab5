// Brings a pose to life: solves the skeleton each frame and writes it into bone objects, so that colliders, weapons and
// health bars are where the player sees the body. What the game wants of the body is a few plain numbers.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public sealed class FigureBody : Component
{
    static readonly string[] BoneNames = [.. Enum.GetNames<Bone>()[..^2], "WeaponBone"];

    readonly Skeleton _skeleton = new();
    readonly Transform[] _bones = new Transform[(int)Bone.Count];
    readonly Pose _pose = new(), _from = new();
    string _poseName = "stand";
    float _blendTime = 1, _blendLength = 1;
    float _stride;

    /// <summary>Who it is, in content/figures.txt.</summary>
    [Authored] public string Look = "player";

    /// <summary>Both hands at the handle, for weapons without a place for the left one.</summary>
    [Authored]
    public bool HandsTogether
    {
        get => _skeleton.HandsTogether;
        set => _skeleton.HandsTogether = value;
    }

    /// <summary>How fast its time runs; at 0 it stands still in the middle of a movement.</summary>
    public float Speed { get; set; } = 1;

    /// <summary>Metres a second along the ground, for the legs; 0 stands.</summary>
    public float RunSpeed { get; set; }

    /// <summary>The way of the steps as the body sees it: to the right, ahead.</summary>
    public Vector2 RunDirection { get; set; } = Vector2.UnitY;

    /// <summary>Turns of the weapon and the upper body against the pose: to the right and upwards.</summary>
    public float AimYaw { get; set; }

    public float AimPitch { get; set; }

    /// <summary>1 at the shot, then falling.</summary>
    public float Recoil { get; set; }

    /// <summary>How far the weapon is lowered for a reload, 0 to 1.</summary>
    public float Reload { get; set; }

    /// <summary>A short jerk of the chest: 1 at the hit, then falling.</summary>
    public float Flinch { get; set; }

    /// <summary>The side from which it was hit, −1 left to 1 right.</summary>
    public float FlinchSide { get; set; }

    /// <summary>Raised when a foot touches the ground.</summary>
    public Action? Stepped { get; set; }

    public string PoseName => _poseName;

    public bool IsBlending => _blendTime < _blendLength;

    public Transform this[Bone bone] => _bones[(int)bone];

    public IReadOnlyList<Transform> Bones => _bones;

    /// <summary>Goes over to another pose of content/poses.txt.</summary>
    public void SetPose(string name, float seconds)
    {
        if (name == _poseName)
            return;
        _from.Take(_pose);
        (_poseName, _blendTime, _blendLength) = (name, 0, MathF.Max(seconds, 0.001f));
    }

    protected internal override void OnCreated()
    {
        for (int i = 0; i < _bones.Length; i++)
        {
            _bones[i] = Transform.Find(BoneNames[i]) ?? new SceneObject(BoneNames[i]) { Layer = Object.Layer }.Transform;
            if (_bones[i].Parent is null)
                _bones[i].SetParent(Transform, keepWorldPose: false);
        }
        _pose.Take(Pose.Read(_poseName));
        Animate(0);
    }

    protected internal override void OnEnabled() => Host.Current.Store<Animators>().Bodies.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<Animators>().Bodies.Remove(this);

    internal void Animate(float time)
    {
        time *= Speed;
        _blendTime = MathF.Min(_blendTime + time, _blendLength);
        float part = Noise.Step(0, 1, _blendTime / _blendLength);
        _pose.Take(_from);
        _pose.BlendTo(Pose.Read(_poseName), _blendLength <= 0.001f || !IsBlending ? 1 : part);
        var shown = _shown;
        shown.Take(_pose);
        Run(shown, time);
        Aim(shown);
        _skeleton.Solve(shown);
        for (int i = 0; i < _bones.Length; i++)
            Write(_bones[i], _skeleton.Bones[i]);
    }

    readonly Pose _shown = new();

    /// <summary>Legs of a run: each foot swings from ahead to behind on the ground, and back through the air.</summary>
    void Run(Pose pose, float time)
    {
        if (RunSpeed < 0.1f)
        {
            _stride = 0;
            return;
        }
        const float step = 1.55f;       // metres that a whole cycle covers, at 4 m/s
        float before = _stride;
        _stride = (_stride + RunSpeed * time / (step * (0.6f + RunSpeed * 0.1f))) % 1;
        if ((int)(before * 2) != (int)(_stride * 2))
            Stepped?.Invoke();
        float reach = MathF.Min(0.56f, 0.2f + RunSpeed * 0.09f);
        Foot(Handle.LeftFoot, -0.10f, _stride);
        Foot(Handle.RightFoot, 0.10f, _stride + 0.5f);
        float twist = MathF.Cos(_stride * MathF.Tau);
        pose[Handle.Hips].Y += 0.035f * MathF.Cos(_stride * 2 * MathF.Tau) - 0.01f;
        pose[Handle.HipsTurn].X += 9 * twist;
        pose[Handle.ChestTurn].X -= 13 * twist;
        pose[Handle.Weapon].Y += 0.03f * MathF.Cos(_stride * 2 * MathF.Tau + 0.6f);

        void Foot(Handle foot, float side, float phase)
        {
            float angle = phase * MathF.Tau, lift = MathF.Max(0, -MathF.Sin(angle));
            float along = MathF.Cos(angle) * reach;
            pose[foot] = new(side + RunDirection.X * along, lift * reach * 0.62f, -RunDirection.Y * along);
            pose[foot + 1] = new(0, MathF.Cos(angle) > 0 ? 14 * MathF.Cos(angle) : 70 * MathF.Cos(angle) * (0.4f + 0.6f * lift), 0);
        }
    }

    void Aim(Pose pose)
    {
        var chest = pose[Handle.Hips] + new Vector3(0, 0.42f, 0);
        float pitch = AimPitch + Recoil * 5 - Reload * 34, yaw = -AimYaw + Reload * 26;
        var turn = Angles.Turn(yaw, pitch);
        if (HandsTogether)
            pose[Handle.Weapon] += new Vector3(-0.03f, 0, -0.13f) * pose[Handle.Grip].X;     // with longer arms
        pose[Handle.Weapon] = chest + Vector3.Transform(pose[Handle.Weapon] - chest, turn) + new Vector3(0, -0.10f * Reload, 0.07f * Recoil);
        pose[Handle.WeaponTurn] += new Vector3(yaw, pitch + Recoil * 4, Reload * 18);
        pose[Handle.ChestTurn] += new Vector3(-AimYaw * 0.4f, AimPitch * 0.35f + Recoil * 3, 0);
        pose[Handle.HeadTurn] += new Vector3(-AimYaw * 0.8f, AimPitch * 0.7f - Reload * 14, 0);
        if (Flinch <= 0)
            return;
        pose[Handle.ChestTurn] += new Vector3(28 * FlinchSide, 24, -14 * FlinchSide) * Flinch;
        pose[Handle.HeadTurn] += new Vector3(18 * FlinchSide, 22, -14 * FlinchSide) * Flinch;
        pose[Handle.Weapon] += new Vector3(0.10f * FlinchSide, 0.08f, 0.12f) * Flinch;
        pose[Handle.Hips].Y -= 0.04f * Flinch;
    }

    /// <summary>Tables are written with what is ahead at negative z; bones stand in the world.</summary>
    static void Write(Transform bone, in Matrix4x4 frame)
    {
        float size = new Vector3(frame.M11, frame.M12, frame.M13).Length();
        var turned = new Matrix4x4(
            frame.M11 / size, frame.M12 / size, -frame.M13 / size, 0,
            frame.M21 / size, frame.M22 / size, -frame.M23 / size, 0,
            -frame.M31 / size, -frame.M32 / size, frame.M33 / size, 0, 0, 0, 0, 1);
        bone.LocalPosition = new(frame.M41, frame.M42, -frame.M43);
        bone.LocalRotation = Quaternion.Normalize(Quaternion.CreateFromRotationMatrix(turned));
        bone.LocalScale = new(size);
    }
}

/// <summary>All bodies that move by themselves, and the events of the clips they play.</summary>
sealed class Animators
{
    public List<FigureBody> Bodies { get; } = [];

    public void Step(float time)
    {
        for (int i = 0; i < Bodies.Count; i++)
            Bodies[i].Animate(time);
    }
}
