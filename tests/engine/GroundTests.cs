using Korvel.Engine.Shapes;

namespace Korvel.Engine.Tests;

public class GroundTests
{
    /// <summary>Two floors at the same height would flicker where they overlap, so only the first one is drawn there.</summary>
    [Theory]
    [InlineData(16, "floor 0 0  4 4", "floor 1 1  2 2")]                        // a small floor within a large one
    [InlineData(28, "floor 0 0  4 4", "floor 2 2  4 4")]                        // two floors that overlap at a corner
    [InlineData(36, "floor 0 0  2 2", "floor 0 0  6 6")]                        // a large floor around a small one
    [InlineData(24, "floor 0 0  2 4", "floor 0 0  6 2", "floor 0 0  6 4")]      // a large floor around two floors that form a cross
    [InlineData(20, "floor 0 0  4 4", "at 0 .1 0", "  floor 0 0  2 2")]           // the second floor is higher, so both are drawn completely
    [InlineData(17, "floor 0 0  4 4", "repeat 3  1 0 0", "  floor .5 0  1 1")]    // a large floor and three small ones, of which only the last lies outside it
    public void Overlapping_floors_are_drawn_only_once(float area, params string[] lines)
    {
        var mesh = new MeshBuilder();
        var table = new List<TableLine>();
        foreach (string line in lines)
            (line[0] == ' ' ? table[^1].Below : table).Add(TableLine.Read("a test", line));
        new ShapeReader(mesh).Draw(table);
        var built = mesh.Build();
        float sum = 0;
        for (int i = 0; i < built.Indices.Length; i += 3)
        {
            var (a, b, c) = (At(i), At(i + 1), At(i + 2));
            sum += Vector3.Cross(b - a, c - a).Length() / 2;
        }
        Assert.Equal(area, sum, 0.01f);

        Vector3 At(int index) => built.Vertices[built.Indices[index]].Position;
    }
}
