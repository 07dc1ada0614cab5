// Brings poses and movements to life: solves the skeleton each frame and writes it into bone objects, so that colliders, weapons
// and health bars are where the player sees the body. What the game wants of the body is a few plain numbers.
//
// What is shown is made of layers: a pose or a movement of the whole body, one of the upper body over it (a reload), legs that
// run, the aim, and what is added to all of this: breath, flinches, the kick of a shot.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public sealed partial class FigureBody : Component, ISkin
{
    static readonly string[] BoneNames = [.. Enum.GetNames<Bone>()[..^2], "WeaponBone"];

    /// <summary>A movement can begin at any moment: so long does the body need to get into it.</summary>
    const float Interrupt = 0.08f;

    /// <summary>Before a body rises it dips, by metres and for seconds.</summary>
    const float Dip = 0.03f, DipSeconds = 0.07f;

    /// <summary>Degrees a second by which a chest turns at most: faster it would be another picture and no turn.</summary>
    const float FastestTurn = 660;

    /// <summary>Sine of the lean from which on a chest looks at the ground or at the sky, and in no other direction.</summary>
    const float Upright = 0.85f;

    /// <summary>Metres in a frame that are no way but another position.</summary>
    const float Leap = 0.5f;

    /// <summary>Further down the knees do not bend.</summary>
    const float LowestDuck = 0.2f;

    /// <summary>In the frame of the head.</summary>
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

    /// <summary>Who it is, in the table "figures".</summary>
    [Authored] public string Look = "player";

    /// <summary>Both hands at the handle, for weapons without a hold for the left one.</summary>
    [Authored]
    public bool HandsTogether
    {
        get => _skeleton.HandsTogether;
        set => _skeleton.HandsTogether = value;
    }

    /// <summary>A blade: the left hand is free in every pose.</summary>
    [Authored] public bool IsOneHanded;

    /// <summary>Metres a second along the ground, for the legs; 0 stands.</summary>
    public float RunSpeed { get; set; }

    /// <summary>It runs without getting anywhere, to be looked at: the ground would pass below it.</summary>
    public bool RunsOnSpot { get; set; }

    /// <summary>How many steps it makes for the usual one.</summary>
    public float StrideRate { get; set; } = 1;

    /// <summary>Where in its stride it begins to run, as a part of it; 0 leaves it to chance.</summary>
    public float StrideOffset { get; set; }

    /// <summary>How fast time passes for it; 0 freezes it.</summary>
    public float Speed { get; set; } = 1;

    /// <summary>The way of the steps as the body sees it: to the right, ahead.</summary>
    public Vector2 RunDirection { get; set; } = Vector2.UnitY;

    /// <summary>Turns of the weapon and the upper body against the pose: to the right and upwards.</summary>
    public float AimYaw { get; set; }

    public float AimPitch { get; set; }

    /// <summary>How far the weapon is kicked: 1 at the shot; then it swings out, past 0 and back.</summary>
    public float Recoil { get; set; }

    /// <summary>How deep and how fast it breathes: 0 not at all, 1 calmly, 2 after a run or with little health left.</summary>
    public float Breath { get; set; } = 1;

    /// <summary>It bends its knees until its eyes are no higher than this above the ground.</summary>
    public float HighestEyes { get; set; }

    /// <summary>How strictly it does so, from 0 to 1.</summary>
    public float Ducks { get; set; }

    /// <summary>Raised when a foot touches the ground.</summary>
    public Action? Stepped { get; set; }

    /// <summary>Its bones are moved by somebody else: see <see cref="LimpBody"/>.</summary>
    internal bool IsLimp { get; set; }

    /// <summary>The pose or the movement of the whole body.</summary>
    public string PoseName => _poseName;

    /// <summary>The body is on its way into a pose or a movement.</summary>
    public bool IsBlending => _time < _blend;

    /// <summary>A movement that ends by itself has not ended yet.</summary>
    public bool IsMoving => _move is { Loops: false } && _time < _move.Length / _rate;

    /// <summary>The upper body is doing something of its own.</summary>
    public bool IsUpperMoving => _upper != null;

    /// <summary>Raised at each moment that a movement names.</summary>
    public event Action<MoveEvent>? Happened;

    string ISkin.Look => Look;

    /// <summary>Returns the name of the object that stands for a bone.</summary>
    public static string NameOf(Bone bone) => BoneNames[(int)bone];

    public Transform this[Bone bone] => _bones[(int)bone];

    public IReadOnlyList<Transform> Bones => _bones;

    /// <summary>Goes over to a pose and stays there.</summary>
    public void SetPose(string name, float seconds)
    {
        if (name == _poseName && _move == null)
            return;
        Begin(name, null, seconds);
    }

    /// <summary>Begins a movement, whatever the body does now.</summary>
    /// <param name="seconds">Stretches it to this length; 0 leaves it as long as it is.</param>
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

    /// <summary>Goes on with a movement that it is already in.</summary>
    public void Keep(string name, float blend)
    {
        if (name != _poseName || _move == null)
            Play(name, 0, blend);
    }

    /// <summary>Begins a movement of the upper body, whatever the legs do.</summary>
    public void PlayUpper(string name, float seconds = 0)
    {
        (_upper, _upperTime, _nextUpperEvent) = (BodyMove.Read(name), 0, 0);
        _upperRate = seconds > 0 ? _upper.Length / seconds : 1;
    }

    public void StopUpper() => _upper = null;

    /// <summary>Lays a movement over whatever the body does, once.</summary>
    public void Add(string name, float strength) => _added.Add(new() { Move = BodyMove.Read(name), Strength = strength });

    protected internal override void OnCreated()
    {
        for (int i = 0; i < _bones.Length; i++)
        {
            _bones[i] = Transform.Find(BoneNames[i]) ?? new SceneObject(BoneNames[i]) { Layer = Object.Layer }.Transform;
            if (_bones[i].Parent is null)
                _bones[i].SetParent(Transform, keepWorldPose: false);
        }
        // Two who stand beside each other breathe and run each in his own time.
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
        if (IsLimp)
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
        _skeleton.Solve(_shown);
        for (int i = 0; i < _bones.Length; i++)
            Write(_bones[i], _skeleton.Bones[i], _offset);
        if (_move != null)
            _nextEvent = Tell(_move, _time * _rate, _nextEvent);
    }

    void Begin(string name, BodyMove? move, float blend)
    {
        // Where a movement has brought the body, there it is from now on.
        if (_move is { } before && before.End != default && _time * _rate >= before.Length)
        {
            Transform.Position += Transform.ToWorldDirection(new(before.End.X, before.End.Y, -before.End.Z));
            _offset -= before.End;
        }
        _from.Take(_pose);
        (_offsetFrom, _poseName, _move, _time, _blend, _rate, _nextEvent) = (_offset, name, move, 0, blend, 1, 0);
    }

    int Tell(BodyMove move, float time, int next)
    {
        while (next < move.Events.Count && move.Events[next].Time <= time)
        {
            Happened?.Invoke(move.Events[next++]);
            if (move != _move && move != _upper)
                return 0;       // whoever heard it began another one
        }
        return next;
    }

    /// <summary>
    /// What hands, back and head do in a movement, seen from where the hips are now: it was made for other legs than those that
    /// the body may stand on.
    /// </summary>
    void MoveUpper(Pose pose, float time)
    {
        if (_upper is not { } move)
            return;
        _upperTime += time;
        float at = _upperTime * _upperRate, left = (move.Length - at) / _upperRate;
        _nextUpperEvent = Tell(move, at, _nextUpperEvent);
        if (_upper != move)
            return;
        if (left <= 0)
        {
            _upper = null;
            return;
        }
        move.Sample(at, _over);
        float turn = pose[Handle.HipsTurn].X - move.First[Handle.HipsTurn].X;
        var way = Matrix4x4.CreateTranslation(-move.First[Handle.Hips]) * Angles.Turn(turn) * Matrix4x4.CreateTranslation(pose[Handle.Hips]);
        _over[Handle.Hips] = pose[Handle.Hips] + _over[Handle.Hips] - move.First[Handle.Hips];
        _over[Handle.HipsTurn] = pose[Handle.HipsTurn] + _over[Handle.HipsTurn] - move.First[Handle.HipsTurn];
        foreach (var handle in (ReadOnlySpan<Handle>)[Handle.Weapon, Handle.LeftHand, Handle.RightHand])
            _over[handle] = Vector3.Transform(_over[handle], way);
        _over[Handle.WeaponTurn].X += turn;
        _over[Handle.HeadTurn].X += turn;
        for (var handle = Handle.LeftFoot; handle <= Handle.RightFootTurn; handle++)
            _over[handle] = pose[handle];
        (_over[Handle.LeftKnee], _over[Handle.RightKnee]) = (pose[Handle.LeftKnee], pose[Handle.RightKnee]);
        pose.BlendTo(_over, Noise.Step(0, 0.12f, _upperTime) * Noise.Step(0, 0.18f, left));
    }

    /// <summary>Lets the left hand hang beside the body where the pose has no hold for it, and swing while it runs.</summary>
    void FreeLeftHand(Pose pose)
    {
        if (!IsOneHanded)
            return;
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
            pose[Handle.Weapon] += new Vector3(-0.03f, 0, -0.13f) * pose[Handle.Grip].X;     // with longer arms
        pose[Handle.Weapon] = chest + Vector3.Transform(pose[Handle.Weapon] - chest, turn) + new Vector3(0, 0, 0.10f * Recoil);
        pose[Handle.WeaponTurn] += new Vector3(yaw, pitch + Recoil * 6, 0);
        pose[Handle.ChestTurn] += new Vector3(-AimYaw * 0.4f, AimPitch * 0.35f + Recoil * 6, 0);
        pose[Handle.HeadTurn] += new Vector3(-AimYaw * 0.8f, AimPitch * 0.7f, 0);
        pose[Handle.Hips].Z += 0.016f * Recoil;
    }

    /// <summary>
    /// Poses, the aim and the unit itself may all turn the chest in the same moment; together they are no faster than a body is. The
    /// hips make up for the rest, while weapon and feet are where they have to be. Whoever has been shot is thrown about as it comes.
    /// </summary>
    void TurnSlowly(Pose pose, float time)
    {
        var (ahead, at) = (Transform.Forward, Transform.Position);
        _skeleton.SolveTrunk(pose);
        var chest = _skeleton[Bone.Chest];
        float heading = (MathF.Atan2(ahead.X, ahead.Z) - MathF.Atan2(chest.M31, chest.M33)) * 180 / MathF.PI;
        float left = Maths.DeltaAngle(_heading, heading);
        if (Breath > 0 && time > 0 && MathF.Abs(chest.M32) < Upright && Vector3.Distance(at, _at) < Leap)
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
        Lay(pose, "breath", _breathTime, Math.Clamp(Breath, 0, 1) * (1 - hard));
        Lay(pose, "breath-hard", _hardTime, hard);
    }

    void Lay(Pose pose, string name, float time, float strength)
    {
        if (strength <= 0 || BodyMove.Find(name) is not { } move)
            return;
        move.Sample(time, _over);
        pose.Add(_over, strength);
    }

    void AddMoves(Pose pose, float time)
    {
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
            pose.Add(_over, added.Strength);
        }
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

    /// <summary>Tables are written with what is ahead at negative z; bones stand in the world.</summary>
    /// <param name="offset">Where the body is besides.</param>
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
