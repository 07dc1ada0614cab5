using Korvel.Engine.Shapes;

namespace Korvel.Engine;

public enum SpriteShape { Glow, Star, Smoke, Streak, Spark, Shaft, Dust, Flake }

/// <summary>A group of similar sprites in an effect. The beginning of content/effects.txt explains the values.</summary>
public sealed record SpriteRecipe(SpriteShape Shape, int Many, Vector2 Size, Vector4 Ink, float Life, float After, float Vary, float Ahead,
    float Along, float Fling, float Fly, float Sideways, float Fall, float Grow, float Spin, Vector3 Within, Vector3 Drift, Vector3 Lean, bool Stays, bool IsFlat)
{
    public static SpriteRecipe Read(TableLine line) => new(
        ReadShape(line), line.Count("many", 1), new(line.Number(0), line.Number(1)), Palette.FindInk(line.Text(2)), line.Number("life", 0), line.Number("after", 0),
        line.Number("vary", 0), line.Number("ahead", 0), line.Number("along", 0), line.Number("fling", 0), line.Number("fly", 0), line.Number("aside", 0),
        line.Number("fall", 0), line.Number("grow", 1), line.Number("spin", 0), line.Vector("within", default),
        Turned(line.Vector("drift", default)), Turned(line.Vector("lean", default)), line.Text("stays") == "yes", line.Text("flat") == "yes");

    static SpriteShape ReadShape(TableLine line) =>
        Enum.TryParse<SpriteShape>(line.Word, ignoreCase: true, out var shape) ? shape : throw line.Wrong("there is no such sprite");

    /// <summary>Mirrors a direction along z, because forward is −z in content tables and +z in scenes.</summary>
    static Vector3 Turned(Vector3 direction) => direction with { Z = -direction.Z };
}
