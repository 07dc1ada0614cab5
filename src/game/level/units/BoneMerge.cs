using Korvel.Engine.Animation;

namespace Korvel.Vosk.Core;

/// <summary>Attaches clothes to the bones of a body, and detaches them.</summary>
public static class BoneMerge
{
    /// <summary>Replaces the bones of the clothes (source) with those of the body (target). Bones are matched by name.</summary>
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

    /// <summary>Gives the clothes their own bones again. The clothes keep their present shape.</summary>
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
        bone.Position = source.Position;
        bone.Rotation = source.Rotation;
        bone.LocalScale = source.LocalScale;
        return bone;
    }
}

/// <summary>Attaches clothes to a body before the first frame.</summary>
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
