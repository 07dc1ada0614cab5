// The road of a campaign's model: a ribbon through all its levels, with a round plate for each.
namespace Korvel.Engine.Shapes;

public sealed partial class ShapeReader
{
    void Road(Line road)
    {
        const int pieces = 160, dots = 64;
        var levels = road.Below;
        int current = levels.FindIndex(level => level.Text("state") == "now");
        var before = mesh.Brush;
        float length = levels.Count - 1;
        mesh.Brush.Colour = Find("asphalt");
        for (int i = 0; i < pieces; i++)
            mesh.Beam(Along(length * i / pieces), Along(length * (i + 1.1f) / pieces), 0.40f, 0.022f);
        for (int i = 0; i < dots; i++)
        {
            float way = length * (i + 0.5f) / dots;
            if (levels.Exists(level => Vector3.Distance(level.Vector(0), Along(way)) < 0.42f))
                continue;
            Take(way < current ? "amber" : "cream", way < current ? 0.35f : 0);
            mesh.Cylinder(Along(way), 0.052f, 0.035f, 10, 0.008f, 0.052f);
        }
        foreach (var level in levels)
        {
            string state = level.Text("state");
            float size = state is "now" or "boss" ? 1.25f : 1;
            Take("cream", 0);
            mesh.Cylinder(level.Vector(0), 0.36f * size, 0.10f, 26, 0.02f, 0.36f * size);
            Take("level-" + state, state == "now" ? 0.12f : 0);
            mesh.Cylinder(level.Vector(0), 0.30f * size, 0.16f, 26, 0.025f, 0.30f * size);
        }
        mesh.Brush = before;

        void Take(string colour, float glow) => (mesh.Brush.Colour, mesh.Brush.Glow) = (Find(colour), glow);

        // A smooth curve through all levels (Catmull and Rom's); whole numbers are levels.
        Vector3 Along(float way)
        {
            int level = Math.Min((int)way, levels.Count - 2);
            float t = way - level;
            var (a, b) = (Place(Math.Max(level - 1, 0)), Place(level));
            var (c, d) = (Place(level + 1), Place(Math.Min(level + 2, levels.Count - 1)));
            return b + t / 2 * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * b - a - 3 * c + d)));
        }

        Vector3 Place(int level) => levels[level].Vector(0);
    }
}
