using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>Lets a piece of clothing bend with the body that wears it, and gives it back its own bones.</summary>
public static class BoneMerge
{
    /// <summary>Each bone becomes that of the same name of the target, where it has one.</summary>
    public static void MergeSkin(Skin source, ISkin target)
    {
        source.Root = target.Bones[(int)Bone.Hips];
        var known = target.Bones.ToDictionary(bone => bone.Name);
        for (var bone = Bone.Hips; bone < Bone.Count; bone++)
        {
            var own = source.Bones[(int)bone];
            if (!known.TryGetValue(own.Name, out var with) || ReferenceEquals(own, with))
                continue;
            source.SetBone(bone, with);
            if (own.Parent == source.Transform)
                EngineObject.Destroy(own.Object);
        }
    }

    /// <summary>It stays as it is bent at this moment, and goes with its own object from now on.</summary>
    public static void UnmergeSkin(Skin source)
    {
        var root = source.Root = CreateBone(source.Root, source.Transform);
        for (var bone = Bone.Hips; bone < Bone.Count; bone++)
            source.SetBone(bone, CreateBone(source.Bones[(int)bone], root));
    }

    public static Transform CreateBone(Transform source, Transform parent)
    {
        var bone = new SceneObject(source.Name) { Layer = parent.Object.Layer }.Transform;
        bone.SetParent(parent);
        (bone.Position, bone.Rotation, bone.LocalScale) = (source.Position, source.Rotation, source.LocalScale);
        return bone;
    }
}

/// <summary>Lets the piece on its object bend with a body of the same scene from the beginning.</summary>
public sealed class BoneMergeComponent : Component
{
    [Authored] FigureBody? _target;

    Skin _source = null!;

    public void MergeSkin()
    {
        if (_target.IsAlive())
            BoneMerge.MergeSkin(_source, _target);
    }

    protected override void OnCreated() => _source = Object.AsComponent<Skin>();

    protected override void OnFirstRun() => MergeSkin();
}
