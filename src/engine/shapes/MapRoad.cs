// The road on the map of the campaign: a smooth curve through the points in a table. Each point is a level or a bend.
namespace Korvel.Engine.Shapes;

public sealed class MapRoad(TableLine road)
{
    /// <summary>The end of the road, as a position for <see cref="At"/>. This is not a length in metres.</summary>
    public float Length => road.Below.Count - 1;

    /// <summary>The indexes of all points that stand for a level of the campaign.</summary>
    public IEnumerable<int> Levels => Enumerable.Range(0, road.Below.Count).Where(i => road.Below[i].Word == "level");

    /// <summary>Returns a point on the road. The position 2.5 lies between the points with the indexes 2 and 3.</summary>
    public Vector3 At(float position)
    {
        int point = Math.Clamp((int)position, 0, road.Below.Count - 2);
        return Maths.CatmullRom(Point(point - 1), Point(point), Point(point + 1), Point(point + 2), position - point);
    }

    Vector3 Point(int index) => road.Below[Math.Clamp(index, 0, road.Below.Count - 1)].Vector(0);
}
