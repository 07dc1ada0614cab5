/*
 * Draws a road as 160 beams along a curve; each reaches a tenth of a piece into the next, but
 * never past the curve's end.
 */
namespace Korvel.Engine.Shapes;

public sealed partial class ShapeReader
{
    void Road(TableLine road)
    {
        const int pieces = 160;
        var curve = new MapRoad(road);
        var before = mesh.Brush;
        mesh.Brush.Color = Find(road.Text("color", "asphalt"));
        for (int i = 0; i < pieces; i++)
            mesh.Beam(curve.At(curve.Length * i / pieces), curve.At(MathF.Min(curve.Length * (i + 1.1f) / pieces, curve.Length)), 0.40f, 0.022f);
        mesh.Brush = before;
    }
}
