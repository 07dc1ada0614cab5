// What the things of a place really look like inside the boxes that stop shots.
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>The surface of a prop. It is drawn when somebody first asks, and never for most props.</summary>
public sealed class Surface : Component
{
    TableLine _line = null!;
    Matrix4x4 _frame;
    int _coarse;
    Transform _place = null!;
    Vector3[]? _corners;

    internal void Is(TableLine line, Matrix4x4 frame, int coarse, Transform place) => (_line, _frame, _coarse, _place) = (line, frame, coarse, place);

    /// <summary>Adds its triangles whose boxes are not further away than this.</summary>
    internal void AddNear(Vector3 point, float distance, List<(RayTree.Triangle Triangle, Surface Of)> triangles)
    {
        var corners = _corners ??= Draw();
        var middle = _place.ToLocalPoint(point);
        for (int i = 0; i < corners.Length; i += 3)
        {
            var (a, b, c) = (corners[i], corners[i + 1], corners[i + 2]);
            var nearest = Vector3.Clamp(middle, Vector3.Min(a, Vector3.Min(b, c)), Vector3.Max(a, Vector3.Max(b, c)));
            if (Vector3.DistanceSquared(nearest, middle) < distance * distance)
                triangles.Add((new(_place.ToWorldPoint(a), _place.ToWorldDirection(b - a), _place.ToWorldDirection(c - a), default), this));
        }
    }

    Vector3[] Draw()
    {
        var mesh = new MeshBuilder();
        mesh.Brush.Coarse = _coarse;
        new ShapeReader(mesh).Draw(_line, _frame);
        return Array.ConvertAll(mesh.Points(), static point => point with { Z = -point.Z });      // from the space of tables
    }
}

/// <summary>All surfaces around a point, for whoever wants to know exactly what is there.</summary>
public sealed class NearSurfaces
{
    readonly List<(RayTree.Triangle Triangle, Surface Of)> _triangles = [];

    public void Find(Vector3 point, float distance)
    {
        _triangles.Clear();
        foreach (var thing in Physics.OverlapSphere(point, distance, Layers.MaskOf("Wall")))
            thing.GetComponent<Surface>()?.AddNear(point, distance, _triangles);
    }

    /// <summary>Where a ray meets the first of them, and the way that it looks there; null when it passes.</summary>
    /// <param name="way">Of length 1.</param>
    public (Vector3 Point, Vector3 Normal, Surface Of)? Meet(Vector3 from, Vector3 way, float reach)
    {
        int found = -1;
        for (int i = 0; i < _triangles.Count; i++)
            if (RayTree.Crosses(_triangles[i].Triangle, from, way, ref reach))
                found = i;
        if (found < 0)
            return null;
        var (triangle, surface) = _triangles[found];
        return (from + way * reach, Vector3.Dot(triangle.Normal, way) > 0 ? -triangle.Normal : triangle.Normal, surface);
    }
}
