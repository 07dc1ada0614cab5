namespace Korvel.Engine.Shapes;

public sealed partial class ShapeReader
{
    void Road(Line road)
    {
        const int pieces = 160;
        var course = new Course(road);
        var before = mesh.Brush;
        mesh.Brush.Colour = Find("asphalt");
        for (int i = 0; i < pieces; i++)
            mesh.Beam(course.At(course.Length * i / pieces), course.At(MathF.Min(course.Length * (i + 1.1f) / pieces, course.Length)), 0.40f, 0.022f);
        mesh.Brush = before;
    }
}
