// Animates a figure by moving its bones, which are scene objects. Each frame combines several layers: a pose or movement of
// the whole body, a movement of the upper body such as a reload, running legs, the aim, and small additions such as breath.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public sealed partial class FigureBody : Component, ISkin
{
    static readonly string[] BoneNames = [.. Enum.GetNames<Bone>()[..^2], "WeaponBone"];

    /// <summary>Seconds in which the body changes from its current pose into a new movement.</summary>
    const float Interrupt = 0.08f;

    /// <summary>Metres by which a body moves down before it stands up, and the seconds that this takes.</summary>
    const float Dip = 0.03f, DipSeconds = 0.07f;

    /// <summary>Highest speed at which the chest turns, in degrees per second. If it turned faster, it would seem to jump.</summary>
    const float FastestTurn = 660;

    /// <summary>If a body moves more than this many metres in one frame, the game has put it in a new place, and it may turn at any speed.</summary>
    const float Leap = 0.5f;

    /// <summary>A figure that ducks lowers its body by at most this many metres.</summary>
    const float LowestDuck = 0.2f;

    /// <summary>Position of the eyes, relative to the head.</summary>
    static readonly Vector3 Eyes = new(0, 0.08f, -0.1f);

    readonly Skeleton _skeleton = new();
    readonly Transform[] _bones = new Transform[(int)Bone.Count];
    readonly Pose _pose = new(), _from = new(), _to = new(), _shown = new(), _over = new();
    readonly List<AddedMove> _added = [];
    [Authored] string _poseName = "stand";
    BodyMove? _move, _upper;
    float _time, _blend, _rate = 1, _upperTime, _upperRate = 1;
    float _breathTime, _hardTime;
    int _nextEvent, _nextUpperEvent;
    Vector3 _offset, _offsetFrom, _at;
    float _heading;

    struct AddedMove
    {
        public BodyMove Move;
        public float Time, Strength;
    }

    /// <summary>Name of the entry in content/figures.txt or content/figures/ that describes body, clothes and colors.</summary>
    [Authored] public string Look = "player";

    /// <summary>Whether both hands hold the grip, for weapons such as pistols.</summary>
    [Authored]
    public bool HandsTogether
    {
        get => _skeleton.HandsTogether;
        set => _skeleton.HandsTogether = value;
    }

    /// <summary>Whether the left hand is free in every pose, as with a knife.</summary>
    [Authored] public bool IsOneHanded;

    /// <summary>Whether the weapon is as wide as a crossbow. It then lies flat on the ground; other weapons lie on their side.</summary>
    public bool HasWideWeapon { get; set; }

    /// <summary>A mounted gun that the figure holds by its two handles, or null. The figure does not move it.</summary>
    public Transform? MountedGun { get; set; }

    /// <summary>Metres per second, for the movement of the legs. 0 while standing.</summary>
    public float RunSpeed { get; set; }

    /// <summary>Whether the figure runs without moving forward, as in a preview.</summary>
    public bool RunsOnSpot { get; set; }

    /// <summary>Factor for the number of steps: 2 makes twice as many, each half as long.</summary>
    public float StrideRate { get; set; } = 1;

    /// <summary>Where in a stride a run begins: 0.5 is the middle of the stride. 0 means a random point.</summary>
    public float StrideOffset { get; set; }

    /// <summary>Factor for the speed of all movements. 0 freezes the figure.</summary>
    public float Speed { get; set; } = 1;

    /// <summary>Direction of the steps, relative to the body: x to the right, y ahead.</summary>
    public Vector2 RunDirection { get; set; } = Vector2.UnitY;

    /// <summary>Degrees by which the figure aims to the right. <see cref="AimPitch"/> is the same upwards.</summary>
    public float AimYaw { get; set; }

    public float AimPitch { get; set; }

    /// <summary>How far a shot has thrown the weapon back: 1 at the shot, 0 at rest.</summary>
    public float Recoil { get; set; }

    /// <summary>How strongly the figure breathes: 0 not at all, 1 calmly, 2 if it is badly hurt.</summary>
    public float Breath { get; set; } = 1;

    /// <summary>Metres above the ground. A figure that ducks keeps its eyes below this height.</summary>
    public float HighestEyes { get; set; }

    /// <summary>How far the figure ducks, from 0 (not at all) to 1.</summary>
    public float Ducks { get; set; }

    /// <summary>Called when a foot touches the ground during a run.</summary>
    public Action? Stepped { get; set; }

    /// <summary>The animator that controls the figure. While it is disabled, the figure does not move.</summary>
    internal Animator? Animator { get; set; }

    /// <summary>Name of the current pose or movement of the whole body.</summary>
    public string PoseName => _poseName;

    /// <summary>Whether the body is still changing into its current pose or movement.</summary>
    public bool IsBlending => _time < _blend;

    /// <summary>Whether the whole body is playing a movement that ends by itself, such as a jump.</summary>
    public bool IsMoving => _move is { Loops: false } && _time < _move.Length / _rate;

    /// <summary>Whether the upper body has a movement of its own, such as a reload.</summary>
    public bool IsUpperMoving => _upper != null;

    /// <summary>Whether the left hand is busy with an added movement, such as a throw.</summary>
    public bool IsLeftHandAway { get; private set; }

    /// <summary>Raised when something happens during a movement, for example when the figure drops a magazine.</summary>
    public event Action<MoveEvent>? Happened;

    string ISkin.Look => Look;

    /// <summary>Returns the name of the scene object for a bone.</summary>
    public static string NameOf(Bone bone) => BoneNames[(int)bone];

    public Transform this[Bone bone] => _bones[(int)bone];

    public IReadOnlyList<Transform> Bones => _bones;

    /// <summary>Changes into a pose in the given time, and stays in it.</summary>
    public void SetPose(string name, float seconds)
    {
        if (name == _poseName && _move == null)
            return;
        Begin(name, null, seconds);
    }

    /// <summary>Starts a movement of the whole body.</summary>
    /// <param name="seconds">Seconds that the movement takes; 0 for its normal length.</param>
    public void Play(string name, float seconds = 0, float blend = Interrupt)
    {
        var move = BodyMove.Read(name);
        if (move.IsAdded)
        {
            Add(name, 1);
            return;
        }
        Begin(name, move, blend);
        _rate = seconds > 0 ? move.Length / seconds : 1;
    }

    /// <summary>Starts a movement, unless it is already running.</summary>
    public void Keep(string name, float blend)
    {
        if (name != _poseName || _move == null)
            Play(name, 0, blend);
    }

    /// <summary>Starts a movement of the upper body, such as a reload.</summary>
    public void PlayUpper(string name, float seconds = 0)
    {
        _upper = BodyMove.Read(name);
        _upperTime = 0;
        _nextUpperEvent = 0;
        _upperRate = seconds > 0 ? _upper.Length / seconds : 1;
    }

    public void StopUpper() => _upper = null;

    /// <summary>Plays a movement once, such as a flinch, and adds it to everything else that the body does.</summary>
    public void Add(string name, float strength) => _added.Add(new() { Move = BodyMove.Read(name), Strength = strength });

    protected internal override void OnCreated()
    {
        for (int i = 0; i < _bones.Length; i++)
        {
            _bones[i] = Transform.Find(BoneNames[i]) ?? new SceneObject(BoneNames[i]) { Layer = Object.Layer }.Transform;
            if (_bones[i].Parent is null)
                _bones[i].SetParent(Transform, keepWorldPose: false);
        }
        // two figures beside each other must not breathe in the same rhythm
        (_breathTime, _hardTime) = (Dice.Float(0, 9), Dice.Float(0, 9));
        _pose.Take(Pose.Read(_poseName));
        Animate(0);
    }

    internal static void StepAll(float time)
    {
        var bodies = Host.Current.Store<ActiveList<FigureBody>>().Items;
        for (int i = 0; i < bodies.Count; i++)
            bodies[i].Animate(time * bodies[i].Speed);
    }

    protected internal override void OnEnabled() => Host.Current.Store<ActiveList<FigureBody>>().Items.Add(this);

    protected internal override void OnDisabled() => Host.Current.Store<ActiveList<FigureBody>>().Items.Remove(this);

    internal void Animate(float time)
    {
        if (IsLimp || Animator is { Enabled: false })
            return;
        _time += time;
        float end = _blend + BodyMove.LongestDelay;
        if (_move != null)
            _move.Sample(_time * _rate, _to);
        else
            _to.Take(Pose.Read(_poseName));
        if (_time < end && _blend > 0.001f)
        {
            BodyMove.Blend(_from, _to, _time, _blend, _move == null ? Pace.Over : Pace.Soft, _pose);
            if (_move == null && _to[Handle.Hips].Y > _from[Handle.Hips].Y + 0.2f && _time < DipSeconds)
                _pose[Handle.Hips].Y -= Dip * MathF.Sin(_time / DipSeconds * MathF.PI);
        }
        else
            _pose.Take(_to);
        _offset = (_move?.WayAt(_time * _rate) ?? default) + _offsetFrom * (1 - Noise.Step(0, 1, _time / 0.35f));

        _shown.Take(_pose);
        MoveUpper(_shown, time);
        FreeLeftHand(_shown);
        Run(_shown, time);
        Aim(_shown);
        Breathe(_shown, time);
        TurnSlowly(_shown, time);
        AddMoves(_shown, time);
        Duck(_shown);
        LayFlat(_shown);
        HoldMountedGun(_shown);
        _skeleton.Solve(_shown);
        for (int i = 0; i < _bones.Length; i++)
            Write(_bones[i], _skeleton.Bones[i], _offset);
        GetUp(time);
        if (_move != null)
            _nextEvent = RaiseEvents(_move, _time * _rate, _nextEvent);
    }

    void Begin(string name, BodyMove? move, float blend)
    {
        // Moves the figure's scene object to where the last movement has brought the body.
        if (_move is { } before && before.End != default && _time * _rate >= before.Length)
        {
            Transform.Position += Transform.ToWorldDirection(new(before.End.X, before.End.Y, -before.End.Z));
            _offset -= before.End;
        }
        _from.Take(_pose);
        _offsetFrom = _offset;
        _poseName = name;
        _move = move;
        _time = 0;
        _blend = blend;
        _rate = 1;
        _nextEvent = 0;
    }

    int RaiseEvents(BodyMove move, float time, int next)
    {
        while (next < move.Events.Count && move.Events[next].Time <= time)
        {
            Happened?.Invoke(move.Events[next++]);
            if (move != _move && move != _upper)
                return 0;       // an event listener has started another movement
        }
        return next;
    }

    /// <summary>Applies the current movement of the upper body, such as a reload, to the pose.</summary>
    void MoveUpper(Pose pose, float time)
    {
        if (_upper is not { } move)
            return;
        _upperTime += time;
        float at = _upperTime * _upperRate, left = (move.Length - at) / _upperRate;
        _nextUpperEvent = RaiseEvents(move, at, _nextUpperEvent);
        if (_upper != move)
            return;
        if (left <= 0)
        {
            _upper = null;
            return;
        }
        move.Sample(at, _over);
        float turn = pose[Handle.HipsTurn].X - move.First[Handle.HipsTurn].X;
        var shift = Matrix4x4.CreateTranslation(-move.First[Handle.Hips]) * Angles.Turn(turn) * Matrix4x4.CreateTranslation(pose[Handle.Hips]);
        _over[Handle.Hips] = pose[Handle.Hips] + _over[Handle.Hips] - move.First[Handle.Hips];
        _over[Handle.HipsTurn] = pose[Handle.HipsTurn] + _over[Handle.HipsTurn] - move.First[Handle.HipsTurn];
        foreach (var handle in (ReadOnlySpan<Handle>)[Handle.Weapon, Handle.LeftHand, Handle.RightHand])
            _over[handle] = Vector3.Transform(_over[handle], shift);
        _over[Handle.WeaponTurn].X += turn;
        _over[Handle.HeadTurn].X += turn;
        for (var handle = Handle.LeftFoot; handle <= Handle.RightFootTurn; handle++)
            _over[handle] = pose[handle];
        (_over[Handle.LeftKnee], _over[Handle.RightKnee]) = (pose[Handle.LeftKnee], pose[Handle.RightKnee]);
        pose.BlendTo(_over, Noise.Step(0, 0.12f, _upperTime) * Noise.Step(0, 0.18f, left));
    }

    /// <summary>Lets the left hand hang down if the weapon needs only one hand.</summary>
    void FreeLeftHand(Pose pose)
    {
        if (!IsOneHanded)
            return;
        pose[Handle.WeaponTurn].Z *= 2 * pose[Handle.Grip].X - 1;       // a dropped blade would lie across the body, because poses are made for rifles
        float held = pose[Handle.Grip].X * (1 - pose[Handle.Grip].Y);
        var hips = pose[Handle.Hips];
        var hanging = hips + new Vector3(-0.31f, 0.04f, -0.10f - (RunSpeed > 0.1f ? 0.16f * MathF.Cos(_stride * MathF.Tau) : 0));
        pose[Handle.LeftHand] = Vector3.Lerp(pose[Handle.LeftHand], hanging, held);
        pose[Handle.LeftElbow] = Vector3.Lerp(pose[Handle.LeftElbow], new(-0.7f, -0.3f, 0.9f), held);
        pose[Handle.Grip].Y = 1;
    }

    void Aim(Pose pose)
    {
        var chest = pose[Handle.Hips] + new Vector3(0, 0.42f, 0);
        float pitch = AimPitch + Recoil * 4, yaw = -AimYaw;
        var turn = Angles.Turn(yaw, pitch);
        if (HandsTogether)
            pose[Handle.Weapon] += new Vector3(-0.03f, 0, -0.13f) * pose[Handle.Grip].X;     // a pistol is held further away from the body
        pose[Handle.Weapon] = chest + Vector3.Transform(pose[Handle.Weapon] - chest, turn) + new Vector3(0, 0, 0.10f * Recoil);
        pose[Handle.WeaponTurn] += new Vector3(yaw, pitch + Recoil * 6, 0);
        pose[Handle.ChestTurn] += new Vector3(-AimYaw * 0.4f, AimPitch * 0.35f + Recoil * 6, 0);
        pose[Handle.HeadTurn] += new Vector3(-AimYaw * 0.8f, AimPitch * 0.7f, 0);
        pose[Handle.Hips].Z += 0.016f * Recoil;
    }

    /// <summary>Limits how fast the chest turns.</summary>
    void TurnSlowly(Pose pose, float time)
    {
        var (ahead, at) = (Transform.Forward, Transform.Position);
        _skeleton.SolveTrunk(pose);
        var chest = _skeleton[Bone.Chest];
        float heading = (MathF.Atan2(ahead.X, ahead.Z) - MathF.Atan2(chest.M31, chest.M33)) * 180 / MathF.PI;
        float left = Maths.DeltaAngle(_heading, heading);
        bool isUpright = MathF.Abs(chest.M32) < 0.85f;      // the chest leans by less than 58°
        bool canCompare = isUpright && Vector3.Distance(at, _at) < Leap;
        if (canCompare && time > 0 && Breath > 0)           // Breath is 0 for a dead body, which may turn at any speed
        {
            float late = left - Math.Clamp(left, -FastestTurn * time, FastestTurn * time);
            pose[Handle.HipsTurn].X += late;
            heading -= late;
        }
        (_heading, _at) = (heading, at);
    }

    void Breathe(Pose pose, float time)
    {
        _breathTime += time;
        _hardTime += time;
        if (Breath <= 0)
            return;
        float hard = Math.Clamp(Breath - 1, 0, 1);
        AddBreath(pose, "breath", _breathTime, Math.Clamp(Breath, 0, 1) * (1 - hard));
        AddBreath(pose, "breath-hard", _hardTime, hard);
    }

    void AddBreath(Pose pose, string name, float time, float strength)
    {
        if (strength <= 0 || BodyMove.Find(name) is not { } move)
            return;
        move.Sample(time, _over);
        pose.Add(_over, strength);
    }

    void AddMoves(Pose pose, float time)
    {
        IsLeftHandAway = false;
        for (int i = _added.Count - 1; i >= 0; i--)
        {
            var added = _added[i];
            added.Time += time;
            _added[i] = added;
            if (added.Time >= added.Move.Length + BodyMove.LongestDelay)
            {
                _added.RemoveAt(i);
                continue;
            }
            added.Move.Sample(added.Time, _over);
            MoveLeftHand(pose, _over);
            pose.Add(_over, added.Strength);
        }
    }

    /// <summary>Takes the left hand off the weapon, if the added movement needs it, as in a throw.</summary>
    void MoveLeftHand(Pose pose, Pose added)
    {
        float part = added[Handle.Grip].Y;
        if (part <= 0)
            return;
        IsLeftHandAway = true;
        // 1 if the hand still holds the weapon, 0 if it is free. The grip places the hand as far as it holds; only the rest follows the pose.
        float held = pose[Handle.Grip].X * (1 - pose[Handle.Grip].Y) * (1 - part);
        var shoulder = _skeleton[Bone.LeftArm].Translation;
        pose[Handle.LeftHand] = Vector3.Lerp(pose[Handle.LeftHand], shoulder + added[Handle.LeftHand], part / (1 - held));
        pose[Handle.LeftElbow] = Vector3.Lerp(pose[Handle.LeftElbow], added[Handle.LeftElbow], part);
        pose[Handle.Grip].Y = 1 - (1 - pose[Handle.Grip].Y) * (1 - part);
        added[Handle.LeftHand] = default;
        added[Handle.LeftElbow] = default;
        added[Handle.Grip] = default;
    }

    void Duck(Pose pose)
    {
        if (Ducks <= 0)
            return;
        _skeleton.SolveTrunk(pose);
        float sinks = Math.Clamp(Vector3.Transform(Eyes, _skeleton[Bone.Head]).Y - HighestEyes, 0, LowestDuck) * Ducks;
        foreach (var handle in (ReadOnlySpan<Handle>)[Handle.Hips, Handle.Weapon, Handle.LeftHand, Handle.RightHand])
            pose[handle].Y -= sinks;
    }

    /// <summary>Lays a wide weapon flat on the ground if the pose lays it there on its side.</summary>
    void LayFlat(Pose pose)
    {
        if (!HasWideWeapon)
            return;
        const float onSide = 88, frontDown = -18, higher = 0.05f;       // it rests on its grip and its front end
        ref var turn = ref pose[Handle.WeaponTurn];
        float part = (1 - pose[Handle.Grip].X) * Maths.Clamp01(turn.Z / onSide);
        turn = Vector3.Lerp(turn, new(turn.X, frontDown, 0), part);
        pose[Handle.Weapon].Y += higher * part;
    }

    void HoldMountedGun(Pose pose)
    {
        _skeleton.HasTwoHandles = MountedGun != null;
        if (MountedGun is not { } gun)
            return;
        var ahead = Transform.ToLocalDirection(gun.Forward);
        pose[Handle.Weapon] = ToTable(gun.Position);
        pose[Handle.WeaponTurn] = new Vector3(MathF.Atan2(-ahead.X, ahead.Z), MathF.Asin(Math.Clamp(ahead.Y, -1, 1)), 0) * (180 / MathF.PI);
    }

    /// <summary>Moves the scene object of a bone. In poses, forward is −z; in scenes it is +z.</summary>
    /// <param name="offset">How far the current movement has moved the body.</param>
    internal static void Write(Transform bone, in Matrix4x4 frame, Vector3 offset)
    {
        float size = new Vector3(frame.M11, frame.M12, frame.M13).Length();
        var turned = new Matrix4x4(
            frame.M11 / size, frame.M12 / size, -frame.M13 / size, 0,
            frame.M21 / size, frame.M22 / size, -frame.M23 / size, 0,
            -frame.M31 / size, -frame.M32 / size, frame.M33 / size, 0, 0, 0, 0, 1);
        bone.LocalPosition = new(frame.M41 + offset.X, frame.M42 + offset.Y, -frame.M43 - offset.Z);
        bone.LocalRotation = Quaternion.Normalize(Quaternion.CreateFromRotationMatrix(turned));
        bone.LocalScale = new(size);
    }
}
