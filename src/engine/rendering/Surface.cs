// The exact surfaces of props. Their colliders are only boxes, but a bullet hole has to lie on the surface that the player sees.
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>The triangles of a prop, which are created when they are first needed.</summary>
public sealed class Surface : Component
{
    TableLine _line = null!;
    Matrix4x4 _frame;
    int _coarse;
    Transform _place = null!;
    Vector3[]? _corners;

    internal void Init(TableLine line, Matrix4x4 frame, int coarse, Transform place)
    {
        _line = line;
        _frame = frame;
        _coarse = coarse;
        _place = place;
    }

    /// <summary>Adds all triangles whose bounding boxes are within the distance from the point.</summary>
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
        return Array.ConvertAll(mesh.Points(), static point => point with { Z = -point.Z });      // forward is −z in content tables and +z in scenes
    }
}

/// <summary>Finds where a ray hits the visible surface of a prop.</summary>
public sealed class NearSurfaces
{
    readonly List<(RayTree.Triangle Triangle, Surface Of)> _triangles = [];

    public void Find(Vector3 point, float distance)
    {
        _triangles.Clear();
        foreach (var thing in Physics.OverlapSphere(point, distance, Layers.MaskOf("Wall")))
            thing.GetComponent<Surface>()?.AddNear(point, distance, _triangles);
    }

    /// <summary>Returns the nearest point where a ray hits a surface, and the direction in which the surface faces. Null if the ray hits none.</summary>
    /// <param name="direction">Direction of the ray, with a length of 1.</param>
    public (Vector3 Point, Vector3 Normal, Surface Of)? Meet(Vector3 from, Vector3 direction, float reach)
    {
        int found = -1;
        for (int i = 0; i < _triangles.Count; i++)
            if (RayTree.Crosses(_triangles[i].Triangle, from, direction, ref reach))
                found = i;
        if (found < 0)
            return null;
        var (triangle, surface) = _triangles[found];
        return (from + direction * reach, Vector3.Dot(triangle.Normal, direction) > 0 ? -triangle.Normal : triangle.Normal, surface);
    }
}
