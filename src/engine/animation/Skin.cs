// Clothes that bend with a body. BoneMerge gives them the bones of the figure that wears them.

namespace Korvel.Engine.Animation;

/// <summary>A mesh that bends with bones: a figure or its clothes.</summary>
public interface ISkin
{
    /// <summary>Name of the entry in content/figures.txt or content/figures/ that describes what is drawn.</summary>
    string Look { get; }

    /// <summary>The objects of the bones, in the order of <see cref="Bone"/>.</summary>
    IReadOnlyList<Transform> Bones { get; }
}

public sealed class Skin : Component, ISkin
{
    readonly Transform[] _bones = new Transform[(int)Bone.Count];

    /// <summary>Name of an entry in content/figures.txt or content/figures/ that lists clothes without a body.</summary>
    [Authored] public string Look = "";

    public IReadOnlyList<Transform> Bones => _bones;

    /// <summary>The bone of the hips.</summary>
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
