namespace Korvel.Vosk.Core;

/// <summary>Calculates where to intercept a moving target, and the nearest points on lines.</summary>
public static class MathHelper
{
    /// <summary>Solves a·t² + b·t + c = 0. If there is no real solution, returns false and sets both results to -1.</summary>
    public static bool QuadraticSolver(float a, float b, float c, out float t1, out float t2)
    {
        float disc = b * b + a * -4 * c;
        if (!(disc >= 0))
        {
            t1 = t2 = -1;
            return false;
        }
        float root = MathF.Sqrt(disc);
        t1 = (root - b) / (a + a);
        t2 = (-b - root) / (a + a);
        return true;
    }

    /// <summary>Returns the seconds until a pursuer can reach a moving target, or -1 if the pursuer is too slow.</summary>
    /// <param name="hauntingPoint">The position from which the pursuer starts.</param>
    public static float TimeForCatchUpToThePoint(
        Vector3 startTargetPosition, Vector3 targetMoveDirection, float targetMoveSpeed, Vector3 hauntingPoint, float haunterSpeed)
    {
        var way = hauntingPoint - startTargetPosition;
        float a = haunterSpeed * haunterSpeed - targetMoveSpeed * targetMoveSpeed;
        float b = 2 * Vector3.Dot(targetMoveDirection * targetMoveSpeed, way);
        if (!QuadraticSolver(a, b, -way.LengthSquared(), out float t1, out float t2))
            return -1;
        if (t1 < 0 && t2 < 0)
            return -1;
        return t1 > 0 && t2 > 0 ? MathF.Min(t1, t2) : MathF.Max(t1, t2);
    }

    public static bool CanCatchUpToThePoint(
        Vector3 startTargetPosition, Vector3 targetMoveDirection, float targetMoveSpeed, Vector3 hauntingPoint, float haunterSpeed) =>
        CanCatchUpToThePoint(startTargetPosition, targetMoveDirection, targetMoveSpeed, hauntingPoint, haunterSpeed, out float _);

    public static bool CanCatchUpToThePoint(
        Vector3 startTargetPosition, Vector3 targetMoveDirection, float targetMoveSpeed, Vector3 hauntingPoint, float haunterSpeed, out float time)
    {
        time = TimeForCatchUpToThePoint(startTargetPosition, targetMoveDirection, targetMoveSpeed, hauntingPoint, haunterSpeed);
        return time >= 0;
    }

    /// <summary>Whether a pursuer can reach a moving target. If so, hitPoint is the place where that happens.</summary>
    public static bool CanCatchUpToThePoint(
        Vector3 startTargetPosition, Vector3 targetMoveDirection, float targetMoveSpeed, Vector3 hauntingPoint, float haunterSpeed, out Vector3 hitPoint)
    {
        bool can = CanCatchUpToThePoint(startTargetPosition, targetMoveDirection, targetMoveSpeed, hauntingPoint, haunterSpeed, out float time);
        hitPoint = startTargetPosition + targetMoveDirection.Normalized() * (targetMoveSpeed * time);
        return can;
    }

    public static Vector3 CalculateTargetPositionForCatchUp(
        Vector3 targetPosition, Vector3 targetMoveDirection, float targetMoveSpeed, Vector3 hauntingPoint, float haunterSpeed) =>
        targetPosition + targetMoveDirection * (targetMoveSpeed
            * TimeForCatchUpToThePoint(targetPosition, targetMoveDirection, targetMoveSpeed, hauntingPoint, haunterSpeed));

    /// <summary>Returns the vector from the pursuer's start to the point where the pursuer reaches the target.</summary>
    public static Vector3 CalculateMoveDirectionForCatchUp(
        Vector3 targetPosition, Vector3 targetMoveDirection, float targetMoveSpeed, Vector3 hauntingPoint, float haunterSpeed) =>
        CalculateTargetPositionForCatchUp(targetPosition, targetMoveDirection, targetMoveSpeed, hauntingPoint, haunterSpeed) - hauntingPoint;

    /// <summary>Returns the nearest point on the infinite line through a ray. It may lie behind the origin of the ray.</summary>
    public static Vector3 NearestPointInRay(Vector3 position, Vector3 origin, Vector3 direction) =>
        origin + direction * GetUForIntersectPoint(position, origin, direction);

    public static Vector3 NearestPointInLineSegment(Vector3 position, Vector3 startPoint, Vector3 endPoint)
    {
        float u = GetUForIntersectPoint(position, startPoint, endPoint - startPoint);
        return u < 0 ? startPoint : u > 1 ? endPoint : startPoint + (endPoint - startPoint) * u;
    }

    public static bool TryGetPerpendicularPointInLineFromPosition(Vector3 position, Vector3 startPoint, Vector3 endPoint, out Vector3 result)
    {
        float u = GetUForIntersectPoint(position, startPoint, endPoint - startPoint);
        bool isOnLine = u is >= 0 and <= 1;
        result = isOnLine ? startPoint + (endPoint - startPoint) * u : Vector3.Zero;
        return isOnLine;
    }

    public static bool HasPerpendicularToLine(Vector3 position, Vector3 startPoint, Vector3 endPoint) =>
        TryGetPerpendicularPointInLineFromPosition(position, startPoint, endPoint, out _);

    static float GetUForIntersectPoint(Vector3 position, Vector3 origin, Vector3 direction) =>
        Vector3.Dot(position - origin, direction) / Vector3.Dot(direction, direction);
}
