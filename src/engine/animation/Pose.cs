// A pose says only where the hips, the weapon and the feet are and how the back and the head are bent. Arms follow the
// weapon and legs follow the feet (see Skeleton.cs), so aiming is just turning the weapon, and two poses are blended by
// blending their numbers. They are written in content/poses.txt like all tables: the figure faces -z; turns are yaw (to the
// left), pitch (backwards) and roll.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Animation;

public enum Handle
{
    Hips, HipsTurn, SpineTurn, ChestTurn, HeadTurn,
    /// <summary>Grip: 1 when the hands hold the weapon, 0 when they are free.</summary>
    Weapon, WeaponTurn, Grip,
    LeftFoot, LeftFootTurn, RightFoot, RightFootTurn,
    /// <summary>Only for free hands.</summary>
    LeftHand, RightHand,
    /// <summary>The direction in which the joint points.</summary>
    LeftElbow, RightElbow, LeftKnee, RightKnee,
    Count,
}

public sealed class Pose
{
    sealed class Cache
    {
        public readonly Dictionary<string, Pose> Poses = [];
    }

    readonly Vector3[] _values = new Vector3[(int)Handle.Count];

    public ref Vector3 this[Handle handle] => ref _values[(int)handle];

    /// <summary>A pose of content/poses.txt; it is shared, so copy it before changing it.</summary>
    public static Pose Read(string name)
    {
        var known = Host.Current.Store<Cache>().Poses;
        if (known.TryGetValue(name, out var pose))
            return pose;
        var table = Tables.Read("poses");
        pose = new Pose();
        foreach (var line in table["every"].Below.Concat(table[name].Below))
        {
            // 'left-foot' holds a place and, when there are six numbers, also the turn that follows it in the list.
            var handle = Enum.Parse<Handle>(line.Word.Replace("-", ""), ignoreCase: true);
            pose[handle] = line.Vector(0);
            if (line.Length > 3)
                pose[handle + 1] = line.Vector(3);
        }
        return known[name] = pose;
    }

    public void Take(Pose other) => other._values.CopyTo(_values, 0);

    /// <summary>Moves toward another pose by a part of the way.</summary>
    public void BlendTo(Pose other, float part)
    {
        for (int i = 0; i < _values.Length; i++)
            _values[i] = Vector3.Lerp(_values[i], other._values[i], part);
    }
}
