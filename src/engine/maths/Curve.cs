namespace Korvel.Engine;

/// <summary>A value that changes over time. Two points are joined by a straight line, more points by smooth curves.</summary>
public sealed class Curve(params (float Time, float Value)[] points)
{
    public static readonly Curve Linear = new((0, 0), (1, 1));

    public IReadOnlyList<(float Time, float Value)> Points => points;

    public float Evaluate(float time)
    {
        if (points.Length == 0)
            return 0;
        if (time <= points[0].Time)
            return points[0].Value;
        for (int i = 1; i < points.Length; i++)
        {
            var (from, to) = (points[i - 1], points[i]);
            if (time < to.Time)
            {
                float t = (time - from.Time) / (to.Time - from.Time);
                return points.Length == 2 ? from.Value + (to.Value - from.Value) * t
                    : from.Value + (to.Value - from.Value) * t * t * (3 - 2 * t);
            }
        }
        return points[^1].Value;
    }
}
