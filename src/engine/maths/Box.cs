/*
 * Holds bounds that can be grown with Including, starting from Empty.
 */
namespace Korvel.Engine;

/// <summary>A box whose sides are parallel to the axes.</summary>
public record struct Box(Vector3 Min, Vector3 Max)
{
    /// <summary>
    /// Inside out, so that the first point included becomes both Min and Max; a zero box would
    /// wrongly keep the origin inside.
    /// </summary>
    public static readonly Box Empty = new(new(float.MaxValue), new(float.MinValue));

    public readonly Vector3 Center => (Min + Max) / 2;

    public readonly Vector3 Size => Max - Min;

    public readonly Vector3 Extents => Size / 2;

    /// <summary>
    /// Boxes that only touch count as overlapping.
    /// </summary>
    public readonly bool Overlaps(in Box other) => Min.X <= other.Max.X && Max.X >= other.Min.X
        && Min.Y <= other.Max.Y && Max.Y >= other.Min.Y && Min.Z <= other.Max.Z && Max.Z >= other.Min.Z;

    public readonly Box Including(Vector3 point) => new(Vector3.Min(Min, point), Vector3.Max(Max, point));

    public readonly Box Including(in Box box) => new(Vector3.Min(Min, box.Min), Vector3.Max(Max, box.Max));
}
