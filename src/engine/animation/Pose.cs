// A pose says where hips, weapon and feet are, and how spine and head are turned. Skeleton.cs calculates
// arms and legs from that. All poses are in content/poses.txt, which also explains their format.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public enum Handle
{
    Hips, HipsTurn, SpineTurn, ChestTurn, HeadTurn,
    Weapon, WeaponTurn,
    /// <summary>Which hands hold the weapon. (1, 0, 0): both, (1, 1, 0): only the right one, (1, 0, 1): only the left one, (0, 0, 0): none.</summary>
    Grip,
    /// <summary>Whether the left hand is at the trigger. Every handle is a vector: (1, 0, 0) means yes, and (0, 0, 0) means no.</summary>
    LeftHanded,
    LeftFoot, LeftFootTurn, RightFoot, RightFootTurn,
    /// <summary>Position and rotation of a hand that does not hold the weapon. The rotation is relative to the forearm.</summary>
    LeftHand, LeftHandTurn, RightHand, RightHandTurn,
    /// <summary>The direction in which the elbow or knee points.</summary>
    LeftElbow, RightElbow, LeftKnee, RightKnee,
    Count,
}

public sealed class Pose
{
    sealed class Cache
    {
        public readonly Dictionary<string, Pose> Poses = [];
        public readonly Dictionary<string, Draft> Drafts = [];
    }

    readonly Vector3[] _values = new Vector3[(int)Handle.Count];

    public ref Vector3 this[Handle handle] => ref _values[(int)handle];

    /// <summary>Whether the numbers of this pose are added to those of another one.</summary>
    public bool IsAdded { get; private init; }

    /// <summary>Returns a pose from content/poses.txt. It is shared, so copy it before you change it.</summary>
    public static Pose Read(string name)
    {
        var known = Host.Current.Store<Cache>().Poses;
        return known.TryGetValue(name, out var pose) ? pose : known[name] = Draft.Read(name).Finish();
    }

    public void Take(Pose other) => other._values.CopyTo(_values, 0);

    /// <summary>Moves this pose closer to another one: 0 changes nothing, 1 makes them equal.</summary>
    public void BlendTo(Pose other, float part)
    {
        for (int i = 0; i < _values.Length; i++)
            _values[i] = Vector3.Lerp(_values[i], other._values[i], part);
    }

    public void Add(Pose other, float strength)
    {
        for (int i = 0; i < _values.Length; i++)
            _values[i] += other._values[i] * strength;
    }

    internal Pose Scaled(float strength)
    {
        if (strength == 1)
            return this;
        var scaled = new Pose { IsAdded = IsAdded };
        scaled.Add(this, strength);
        return scaled;
    }

    /// <summary>A pose whose positions can still be relative to a bone, as in content/poses.txt.</summary>
    sealed class Draft
    {
        readonly Vector3[] _values = new Vector3[(int)Handle.Count];
        readonly string?[] _on = new string?[(int)Handle.Count];
        bool _adds;

        public static Draft Read(string name)
        {
            var known = Host.Current.Store<Cache>().Drafts;
            if (known.TryGetValue(name, out var draft))
                return draft;
            var line = Tables.Read("poses")[name];
            draft = new Draft { _adds = line.Text("adds") == "yes" };
            if (line.Text("like") is { Length: > 0 } model)
                draft.Take(Read(model), line.Text("mirrored") == "yes");
            else if (!draft._adds)
                draft.Take(Tables.Read("poses")["every"].Below);
            draft.Take(line.Below);
            return known[name] = draft;
        }

        public Pose Finish()
        {
            var pose = new Pose { IsAdded = _adds };
            _values.CopyTo(pose._values, 0);
            var skeleton = new Skeleton();
            // The position of a hand can be relative to the weapon, so the weapon comes first.
            foreach (var handle in new[] { Handle.Weapon, Handle.LeftHand, Handle.RightHand, Handle.LeftFoot, Handle.RightFoot })
            {
                if (_on[(int)handle] is not { } bone)
                    continue;
                skeleton.SolveTrunk(pose);
                var frame = skeleton[Enum.Parse<Bone>(bone, ignoreCase: true)];
                pose[handle] = Vector3.Transform(pose[handle], frame);
                if (handle == Handle.Weapon)
                    pose[Handle.WeaponTurn] = Angles.Of(Angles.Turn(pose[Handle.WeaponTurn]) * frame);
            }
            return pose;
        }

        void Take(IEnumerable<TableLine> lines)
        {
            foreach (var line in lines)
            {
                if (!Enum.TryParse<Handle>(line.Word.Replace("-", ""), ignoreCase: true, out var handle))
                    throw line.Wrong("a pose has no such part");
                _values[(int)handle] = line.Vector(0);
                _on[(int)handle] = line.TryGet("on", out string? on) ? on : null;
                if (line.Length > 3)
                    _values[(int)handle + 1] = line.Vector(3);      // the next handle is the rotation: LeftFootTurn after LeftFoot
            }
        }

        void Take(Draft other, bool mirrored)
        {
            _adds |= other._adds;
            for (var handle = Handle.Hips; handle < Handle.Count; handle++)
            {
                var from = mirrored ? Opposite(handle) : handle;
                var value = other._values[(int)from];
                _values[(int)handle] = mirrored ? Mirrored(handle, value) : value;
                _on[(int)handle] = other._on[(int)from];
            }
        }

        static Handle Opposite(Handle handle)
        {
            string name = handle.ToString();
            if (name.StartsWith("Left", StringComparison.Ordinal) && Enum.TryParse<Handle>("Right" + name[4..], out var right))
                return right;
            return name.StartsWith("Right", StringComparison.Ordinal) ? Enum.Parse<Handle>("Left" + name[5..]) : handle;
        }

        static Vector3 Mirrored(Handle handle, Vector3 value) => handle switch
        {
            Handle.Grip => new(value.X, value.Z, value.Y),
            Handle.LeftHanded => new(1 - value.X, 0, 0),
            _ when handle.ToString().EndsWith("Turn", StringComparison.Ordinal) => new(-value.X, value.Y, -value.Z),
            _ => value with { X = -value.X },
        };
    }
}
