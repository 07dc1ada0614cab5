// The road of a campaign's model: a smooth curve through the levels and bends of a table's 'road'. The place draws its ribbon;
// who shows the campaign puts plates and dots on it, since those change with the player's progress.
namespace Korvel.Engine.Shapes;

public sealed class MapRoad(TableLine road)
{
    /// <summary>Whole numbers are the points of the table.</summary>
    public float Length => road.Below.Count - 1;

    /// <summary>The points of the road at which levels lie.</summary>
    public IEnumerable<int> Levels => Enumerable.Range(0, road.Below.Count).Where(i => road.Below[i].Word == "level");

    /// <summary>Returns a point of the road in the space of tables, by Catmull and Rom's curve.</summary>
    public Vector3 At(float way)
    {
        int point = Math.Clamp((int)way, 0, road.Below.Count - 2);
        return Maths.CatmullRom(Point(point - 1), Point(point), Point(point + 1), Point(point + 2), way - point);
    }

    Vector3 Point(int index) => road.Below[Math.Clamp(index, 0, road.Below.Count - 1)].Vector(0);
}
