using System.Diagnostics;
using Korvel.Desktop;

namespace Korvel.Pictures;

/// <summary>Prints how long a frame takes at each quality. The fastest of 60 frames counts.</summary>
static unsafe class Costs
{
    const int Frames = 60;

    public static void Print(Host host, PictureCamera camera)
    {
        Console.WriteLine($"{Gl.Renderer}, {host.ScreenSize.X} x {host.ScreenSize.Y}");
        for (int level = 0; level < Quality.Levels.Length; level++)
        {
            camera.Renderer.SetQuality(level);
            Measure(Quality.Levels[level].Name, camera, () => host.Step(1 / 60f));
        }
        PrintLeast("fast/2", camera, () => host.Step(1 / 60f));
    }

    /// <summary>Prints how long a frame takes with the settings for slow computers: the lowest quality and half the resolution.</summary>
    /// <param name="step">Called before each frame is drawn.</param>
    public static void PrintLeast(string name, PictureCamera camera, Action step)
    {
        camera.Renderer.SetQuality(Quality.Levels.Length - 1);
        camera.Renderer.Scale = 0.5f;
        Measure(name, camera, step);
    }

    static void Measure(string name, PictureCamera camera, Action step)
    {
        var watch = new Stopwatch();
        var fastest = new Dictionary<string, double>();
        var triangles = new Dictionary<string, long>();
        long drawn = GpuMesh.Drawn;
        camera.Renderer.AfterStep = Note;
        for (int i = 0; i < Frames; i++)
        {
            watch.Restart();
            step();
            Note("game");
            camera.Draw();
        }
        camera.Renderer.AfterStep = null;
        string parts = string.Join(" + ", triangles.Where(step => step.Value > 0).Select(step => $"{step.Key} {step.Value:N0}"));
        Console.WriteLine($"{name,-7}{string.Join("  ", fastest.Select(step => $"{step.Key} {step.Value,5:F1}"))}  sum {fastest.Values.Sum():F1}  triangles: {parts}");

        void Note(string step)
        {
            Gl.Finish();
            double time = watch.Elapsed.TotalMilliseconds;
            (triangles[step], drawn) = (GpuMesh.Drawn - drawn, GpuMesh.Drawn);
            fastest[step] = Math.Min(fastest.GetValueOrDefault(step, double.MaxValue), time);
            watch.Restart();
        }
    }
}
