using Korvel.Engine.Shapes;

namespace Korvel.Desktop.Tests;

public sealed class TriangleSieveTests
{
    static readonly Vector2 Size = new(90, 160);
    static readonly View View = new(new(1, 2, -3), Quaternion.CreateFromYawPitchRoll(0.4f, 0.2f, 0), new(0.5f, 0.9f), 0.1f, 100);

    [Fact]
    public void All_triangles_that_cover_a_pixel_are_kept()
    {
        var random = new Random(3);
        var triangles = Enumerable.Range(0, 5000).Select(i =>
        {
            var middle = View.Eye + Point(12);      // triangles on all sides of the camera, so that some are not visible
            float size = i % 3 == 0 ? 4 : 0.1f;
            return new[] { middle + Point(size), middle + Point(size), middle + Point(size) };
        }).ToArray();
        var kept = Sieve(triangles);
        int[] covering = [.. Enumerable.Range(0, triangles.Length).Where(i => CoversPixel(triangles[i]))];
        Assert.InRange(covering.Length, 100, 4000);
        Assert.Empty(covering.Except(kept));
        Assert.True(kept.Count < covering.Length * 1.5f, $"{kept.Count} triangles are kept, although only {covering.Length} are visible");

        Vector3 Point(float size) => new Vector3(random.NextSingle() - 0.5f, random.NextSingle() - 0.5f, random.NextSingle() - 0.5f) * size;
    }

    [Fact]
    public void Triangles_that_face_away_are_skipped()
    {
        var middle = View.Eye + View.Ahead * 5;
        Vector3[] triangle = [middle, middle + View.Up, middle + View.Right];
        Assert.Single(Sieve([triangle]));
        Assert.Empty(Sieve([triangle], isTurned: true));
    }

    /// <summary>Returns the indices of the triangles that a TriangleSieve does not remove.</summary>
    /// <param name="isTurned">True to let all triangles face away from the camera.</param>
    static HashSet<int> Sieve(Vector3[][] triangles, bool isTurned = false)
    {
        var vertices = triangles.SelectMany(corners =>
        {
            var normal = Vector3.Normalize(Vector3.Cross(corners[1] - corners[0], corners[2] - corners[0]));
            bool facesCamera = Vector3.Dot(normal, View.Eye - corners[0]) > 0;
            return corners.Select(corner => new Vertex { Position = corner, Normal = facesCamera != isTurned ? normal : -normal });
        }).ToArray();
        var sieve = new TriangleSieve(new(vertices, [.. Enumerable.Range(0, vertices.Length).Select(i => (uint)i)]));
        sieve.Begin();
        sieve.Add(0, vertices.Length, View.Eye, View.ToScreen, Size);
        return [.. sieve.Kept.ToArray().Select(index => (int)index / 3)];
    }

    /// <summary>Whether a triangle covers the middle of any pixel.</summary>
    static bool CoversPixel(Vector3[] corners)
    {
        var (a, b, c) = (corners[0] - View.Eye, corners[1] - View.Eye, corners[2] - View.Eye);
        var normal = Vector3.Cross(b - a, c - a);
        for (int x = 0; x < Size.X; x++)
            for (int y = 0; y < Size.Y; y++)
            {
                var ray = View.Ahead + View.Right * 0.5f * ((x + 0.5f) / Size.X * 2 - 1) + View.Up * 0.9f * ((y + 0.5f) / Size.Y * 2 - 1);
                float distance = Vector3.Dot(normal, a) / Vector3.Dot(normal, ray);
                if (distance is > 0.1f and < 100 && IsInside(ray * distance))
                    return true;
            }
        return false;

        bool IsInside(Vector3 point) => Vector3.Dot(Vector3.Cross(b - a, point - a), normal) > 0
            && Vector3.Dot(Vector3.Cross(c - b, point - b), normal) > 0 && Vector3.Dot(Vector3.Cross(a - c, point - c), normal) > 0;
    }
}
