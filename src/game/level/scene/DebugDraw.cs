namespace ecs;

/// <summary>Draws lines and shapes into a level, for developers. Without a duration, a shape stays for one frame.</summary>
public static class DebugDraw
{
    public enum Plane { XY, XZ, YZ }

    /// <summary>Draws a line that only developers see.</summary>
    public static void DrawLine(Vector3 a, Vector3 b, Color color, float duration = 0)
    {
        if (!Korvel.Settings.BuildSettings.CHEATS_ENABLE)
            return;
        var line = new SceneObject("Debug line").AddComponent<LineView>();
        line.StartColor = line.EndColor = color;
        line.Count = 2;
        (line[0], line[1]) = (a, b);
        // Even with a duration of 0, the line is drawn in this frame.
        EngineObject.Destroy(line.Object, duration);
    }

    /// <summary>Draws a horizontal circle.</summary>
    public static void DrawCircle(Vector3 position, float radius, Color color, float duration = 0)
    {
        for (int angle = 0; angle < 360; angle += 20)
            DrawLine(At(angle), At(angle + 20), color, duration);

        Vector3 At(int angle) => position + Vector3.Transform(Vector3.UnitX, Maths.AngleAxis(-angle, Vector3.UnitY)) * radius;
    }

    /// <summary>Draws a sphere. Despite its name, "radius" is the diameter of the sphere.</summary>
    public static void DrawSphere(Vector3 position, float radius, Color color) =>
        Draw("debug-ball", position, Quaternion.Identity, radius / 2, color);

    /// <summary>Draws a cube whose sides are twice as long as "size".</summary>
    public static void DrawCube(Vector3 position, Quaternion rotation, float size, Color color) => Draw("debug-cube", position, rotation, size, color);

    public static void DrawSolidCircle(Vector3 position, Plane plane, float radius, Color color) => Draw("debug-disc", position, plane switch
    {
        Plane.XY => Maths.AngleAxis(90, Vector3.UnitX),
        Plane.YZ => Maths.AngleAxis(90, Vector3.UnitZ),
        _ => Quaternion.Identity,
    }, radius, color);

    static void Draw(string shape, Vector3 position, Quaternion rotation, float scale, Color color)
    {
        var body = new SceneObject("Debug body").AddComponent<Renderer>();
        body.Transform.Position = position;
        body.Transform.Rotation = rotation;
        body.Transform.LocalScale = new(scale);
        body.Shape = shape;
        body.Materials[0].SetColor("_BaseColor", color);
        EngineObject.Destroy(body.Object);
    }
}
