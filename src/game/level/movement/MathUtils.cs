using Korvel.Asserts;

namespace ecs;

public static class MathUtils
{
    public static Vector3 CalculateBezierPoint(float t, Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3)
    {
        float u = 1 - t;
        return u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
    }

    /// <summary>Returns the direction of the curve at t. The result is not normalized.</summary>
    public static Vector3 CalculateBezierPointDerivative(float t, Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3)
    {
        float u = 1 - t;
        return 3 * u * u * (p1 - p0) + 6 * u * t * (p2 - p1) + 3 * t * t * (p3 - p2);
    }

    /// <summary>Returns the angle from dirA to dirB around an axis, in degrees.</summary>
    public static float AngleAroundAxis(Vector3 dirA, Vector3 dirB, Vector3 axis) =>
        Maths.SignedAngle(Maths.ProjectOnPlane(dirA, axis), Maths.ProjectOnPlane(dirB, axis), axis);

    public static float XZSqrMagnitude(Vector3 a, Vector3 b) => (b.X - a.X) * (b.X - a.X) + (b.Z - a.Z) * (b.Z - a.Z);

    public static bool IsInsideEllipse(Vector2 center, float xRadius, float yRadius, Vector2 point)
    {
        if (xRadius <= 0 || yRadius <= 0)
            return false;
        var away = point - center;
        return (double)(away.X * away.X / (xRadius * xRadius)) + away.Y * away.Y / (yRadius * yRadius) <= 1;
    }

    /// <summary>Returns the index of the first plane that a ray meets, or −1.</summary>
    public static int HitPlanes(Plane[] planes, Ray ray, out float ray_dist)
    {
        (int first, ray_dist) = (-1, float.PositiveInfinity);
        for (int i = 0; i < planes.Length; i++)
            if (ray.Meet(planes[i].Normal * -planes[i].D, planes[i].Normal) is { } distance && distance < ray_dist)
                (first, ray_dist) = (i, distance);
        return first;
    }

    public static M Clamp<M>(M value, M min, M max) where M : IComparable<M> =>
        value.CompareTo(max) > 0 ? max : value.CompareTo(min) < 0 ? min : value;

    public static Box MakeBounds(Vector3 p1, Vector3 p2) => new(Vector3.Min(p1, p2), Vector3.Max(p1, p2));

    /// <summary>Copies the pose of one skeleton to another. Bones are matched by name.</summary>
    public static void CopyBoneTransformsR(Transform src, Transform dst)
    {
        (dst.LocalPosition, dst.LocalRotation) = (src.LocalPosition, src.LocalRotation);
        foreach (var child in src)
            if (dst.Find(child.Name) is { } same)
                CopyBoneTransformsR(child, same);
    }

    /// <summary>Copies the pose and the position of one skeleton to another. Bones are matched by their order.</summary>
    public static void CopyBoneTransforms(Transform src, Transform dst)
    {
        CopyBoneTransformsByIndexR(src, dst);
        (dst.Position, dst.Rotation) = (src.Position, src.Rotation);
    }

    public static Transform[] GetCompatibleBones(Transform[] master, Transform[] slave) => Array.ConvertAll(slave, bone =>
    {
        var same = Array.Find(master, other => other.Name == bone.Name);
        Error.Verify(same is not null, "Bone '{0}' is missing", bone.Name);
        return same;
    });

    /// <summary>Whether dst has a bone of the same name for each bone of src.</summary>
    public static bool CheckBones(Transform src, Transform dst) =>
        src.All(child => dst.Find(child.Name) is { } same && CheckBones(child, same));

    public static void CopyBoneTransformsByIndexR(Transform src, Transform dst)
    {
        (dst.LocalPosition, dst.LocalRotation) = (src.LocalPosition, src.LocalRotation);
        for (int i = 0; i < Math.Min(src.ChildCount, dst.ChildCount); i++)
            CopyBoneTransformsByIndexR(src.GetChild(i), dst.GetChild(i));
    }
}
