// A piece that bends with bones: clothes. By itself it has bones of its own, which stand as in a figure at rest; worn, it takes
// those of the body (see BoneMerge).

namespace Korvel.Engine.Animation;

/// <summary>What is drawn with one bone for each of its parts: a figure, or a piece that it wears.</summary>
public interface ISkin
{
    /// <summary>An entry of the table "figures".</summary>
    string Look { get; }

    /// <summary>The bones, by their numbers in <see cref="Bone"/>.</summary>
    IReadOnlyList<Transform> Bones { get; }
}

public sealed class Skin : Component, ISkin
{
    readonly Transform[] _bones = new Transform[(int)Bone.Count];

    /// <summary>An entry of the table "figures" that wears only this piece.</summary>
    [Authored] public string Look = "";

    public IReadOnlyList<Transform> Bones => _bones;

    /// <summary>The bone that all others hang on.</summary>
    public Transform Root { get; set; } = null!;

    string ISkin.Look => Look;

    public void SetBone(Bone bone, Transform with) => _bones[(int)bone] = with;

    protected internal override void OnCreated()
    {
        var rest = new Skeleton();
        rest.Solve(Pose.Read("baking"));
        for (var bone = Bone.Hips; bone < Bone.Count; bone++)
        {
            var transform = new SceneObject(FigureBody.NameOf(bone)) { Layer = Object.Layer }.Transform;
            transform.SetParent(Transform, keepWorldPose: false);
            FigureBody.Write(transform, rest[bone], default);
            _bones[(int)bone] = transform;
        }
        Root = _bones[(int)Bone.Hips];
    }
}
