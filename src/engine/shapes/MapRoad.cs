// The road on the map of the campaign: a smooth curve through the levels and bends in the table of a place. The place draws the
// road. The map adds signs and dots, because they depend on the player's progress.
namespace Korvel.Engine.Shapes;

public sealed class MapRoad(TableLine road)
{
    /// <summary>Length for <see cref="At"/>, in points of the table: 2.5 is between the points 2 and 3.</summary>
    public float Length => road.Below.Count - 1;

    /// <summary>The numbers of the points that are levels.</summary>
    public IEnumerable<int> Levels => Enumerable.Range(0, road.Below.Count).Where(i => road.Below[i].Word == "level");

    /// <summary>Returns a position on the road, in the coordinates of tables: forward is −z.</summary>
    public Vector3 At(float position)
    {
        int point = Math.Clamp((int)position, 0, road.Below.Count - 2);
        return Maths.CatmullRom(Point(point - 1), Point(point), Point(point + 1), Point(point + 2), position - point);
    }

    Vector3 Point(int index) => road.Below[Math.Clamp(index, 0, road.Below.Count - 1)].Vector(0);
}
