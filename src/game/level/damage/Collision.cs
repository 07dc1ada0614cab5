// Tests whether simple shapes touch. Angles are in degrees. 2D points lie on the ground: their y is the z of the level.
namespace ecs;

public static class Collision
{
    const int MostOverlaps = 256;

    public static bool TestSpheres(Vector3 c1, float r1, Vector3 c2, float r2) => Vector3.DistanceSquared(c1, c2) <= (r1 + r2) * (r1 + r2);

    /// <summary>Whether the second sphere touches the first one and is in front of it.</summary>
    /// <param name="maxAngle">Degrees that count as "in front": half of them to the left, half to the right.</param>
    public static bool TestSector(Vector3 c1, float r1, Vector3 c2, float r2, Vector3 forward, float maxAngle) =>
        TestSpheres(c1, r1, c2, r2) && Maths.Angle(forward, c2 - c1) <= maxAngle / 2;

    public static bool TestCircles(Vector2 c1, float r1, Vector2 c2, float r2) => Vector2.DistanceSquared(c1, c2) <= (r1 + r2) * (r1 + r2);

    public static bool TestSectorVsCircle(
        Vector2 sector_origin, float sector_r, Vector2 sector_heading, float sector_angle, Vector2 circle_origin, float circle_r) =>
        TestSector(OnGround(sector_origin), sector_r, OnGround(circle_origin), circle_r, OnGround(sector_heading), sector_angle);

    public static bool TestRectVsCircle(
        Vector2 rect_origin, float rect_width, float rect_length, float rect_angle, Vector2 circle_origin, float circle_r) =>
        SimpleOBBvsCircle(OnGround(rect_origin), rect_width, rect_length, rect_angle, circle_origin, circle_r);

    /// <summary>Whether a circle touches a turned rectangle. The pivot is the middle of the rectangle's back edge.</summary>
    public static bool SimpleOBBvsCircle(Vector3 pivot, float width, float length, float angle, Vector2 target_pos, float radius)
    {
        var (sin, cos) = MathF.SinCos(angle * Maths.DegreesToRadians);
        var (x, z) = (target_pos.X - pivot.X, target_pos.Y - pivot.Z);
        var turned = new Vector3(pivot.X + cos * x - sin * z, pivot.Y, pivot.Z + sin * x + cos * z);
        return AABBIntersectCircle(pivot - new Vector3(width / 2, 0, 0), pivot + new Vector3(width / 2, 0, length), turned, radius);
    }

    public static bool AABBIntersectCircle(Vector3 min, Vector3 max, Vector3 p, float radius) =>
        Vector3.DistanceSquared(AABBClosestPoint(min, max, p), p) <= radius * radius;

    public static bool AABBContainsPoint(Vector3 min, Vector3 max, Vector3 p) => AABBClosestPoint(min, max, p) == p;

    /// <summary>Whether the first box contains the second. False if their sides touch.</summary>
    public static bool AABBContainsAABB(Vector3 min1, Vector3 max1, Vector3 min2, Vector3 max2) =>
        min1.X < min2.X && min1.Y < min2.Y && min1.Z < min2.Z && max2.X < max1.X && max2.Y < max1.Y && max2.Z < max1.Z;

    public static bool AABBContainsAABB(Vector2 min1, Vector2 max1, Vector2 min2, Vector2 max2) =>
        min1.X < min2.X && min1.Y < min2.Y && max2.X < max1.X && max2.Y < max1.Y;

    public static Vector3 AABBClosestPoint(Vector3 min, Vector3 max, Vector3 p) => Vector3.Min(Vector3.Max(p, min), max);

    public static bool TestSphereIntersectsPlane(Vector3 c, float r, Plane plane) => MathF.Abs(Plane.DotCoordinate(plane, c)) <= r;

    public static bool TestSphereBehindPlane(Vector3 c, float r, Plane plane) => Plane.DotCoordinate(plane, c) < -r;

    public static bool TestSphereIntersectsHalfspace(Vector3 c, float r, Plane plane) => Plane.DotCoordinate(plane, c) <= r;

    /// <summary>Whether the line from a to b meets the plane, and where: t is 0 at a and 1 at b.</summary>
    public static bool IntersectSegmentPlane(Vector3 a, Vector3 b, Plane plane, out float t, out Vector3 q)
    {
        t = -Plane.DotCoordinate(plane, a) / Vector3.Dot(plane.Normal, b - a);
        bool meets = t is >= 0 and <= 1;
        q = meets ? a + t * (b - a) : Vector3.Zero;
        return meets;
    }

    /// <param name="ray_heading">Must have the length 1.</param>
    public static bool RaycastCircle(Vector2 ray_origin, Vector2 ray_heading, Vector2 circle_origin, float radius, out Vector2 point)
    {
        point = default;
        var offset = ray_origin - circle_origin;
        float along = Vector2.Dot(offset, ray_heading);
        float outside = offset.LengthSquared() - radius * radius;
        float root = along * along - outside;
        bool leadsAway = outside > 0 && along > 0;
        if (leadsAway || root < 0)
            return false;
        point = ray_origin + ray_heading * MathF.Max(0, -along - MathF.Sqrt(root));
        return true;
    }

    /// <summary>Whether a line through p meets a box, and where. Also finds boxes behind p.</summary>
    /// <param name="dims">Number of axes to test: with 2, z is ignored.</param>
    public static bool IntersectRayAABB(Vector3 p, Vector3 d, Vector3 min, Vector3 max, out float tmin, out Vector3 q, int dims = 3)
    {
        (tmin, q) = (float.NegativeInfinity, default);
        float tmax = float.PositiveInfinity;
        for (int axis = 0; axis < dims; axis++)
        {
            if (MathF.Abs(d[axis]) < float.Epsilon)
            {
                if (p[axis] < min[axis] || p[axis] > max[axis])
                    return false;
                continue;
            }
            float one = (min[axis] - p[axis]) / d[axis], other = (max[axis] - p[axis]) / d[axis];
            tmin = MathF.Max(tmin, MathF.Min(one, other));
            tmax = MathF.Min(tmax, MathF.Max(one, other));
            if (tmin > tmax)
                return false;
        }
        q = p + d * tmin;
        return true;
    }

    public static bool IntersectLineAABB(Vector3 pt0, Vector3 pt1, Vector3 lb, Vector3 rt, out Vector3 res, int dims = 3) =>
        IntersectRayAABB(pt0, (pt1 - pt0).Normalized(), lb, rt, out _, out res, dims);

    public static Vector3 Rotate2DPoint(Vector2 point, Vector2 pivot, float angleDegree)
    {
        var (sin, cos) = MathF.SinCos(angleDegree * Maths.DegreesToRadians);
        var offset = point - pivot;
        return new(pivot.X + offset.X * cos - offset.Y * sin, pivot.Y + offset.X * sin + offset.Y * cos, 0);
    }

    public static void Swap(ref float x, ref float y) => (x, y) = (y, x);

    /// <summary>Returns at most 256 colliders.</summary>
    public static List<Collider> OverlapSphereAll(Vector3 position, float radius, int layerMask, bool triggers = false)
    {
        var found = Physics.OverlapSphere(position, radius, layerMask, triggers);
        return found.Count > MostOverlaps ? found.GetRange(0, MostOverlaps) : found;
    }

    static Vector3 OnGround(Vector2 point) => new(point.X, 0, point.Y);
}
