// Calculates soft light in advance and stores it in the vertices. Each vertex sends out
// rays. Each ray adds the light of the surface that it hits, or else the light of the sky.
namespace Korvel.Engine.Shapes;

public static class LightBaking
{
    /// <summary>Limits the number of threads that calculate light, so that the game does not slow down.</summary>
    public sealed class Threads
    {
        public int Most { get; set; } = -1;

        public static ParallelOptions Current => new() { MaxDegreeOfParallelism = Host.Current.Store<Threads>().Most };

        /// <summary>Whether a figure is first made without the shadows that its parts cast on each other, so that it is ready sooner.</summary>
        public bool LeavesOutOcclusion { get; set; }
    }

    public static void Bake(Mesh mesh, RayTree world, DaylightTable day, int rays = 48, float reach = 14) =>
        Gather(mesh, rays, (origin, direction) =>
        {
            if (world.Meet(origin, direction, reach, out float distance) is not { } met)
                return day.SkyLight(direction);
            var normal = Vector3.Dot(met.Normal, direction) > 0 ? -met.Normal : met.Normal;
            var light = day.SkyLight(normal) * 0.45f;   // as if something hid half of the sky from that surface
            float sun = Vector3.Dot(normal, day.Sun);
            if (sun > 0 && world.Meet(origin + direction * distance + normal * 0.01f, day.Sun, 60, out _, any: true) == null)
                light += day.SunLight * sun;
            return met.Color * light;
        });

    public static void Fill(Mesh mesh, float light)
    {
        foreach (ref var vertex in mesh.Vertices.AsSpan())
            vertex.Light = Palette.Pack(Vector3.SquareRoot(new Vector3(light / 2)));
    }

    /// <summary>Darkens a figure where its own body hides the sky.</summary>
    public static void BakeOcclusion(Mesh mesh, int rays = 64, float reach = 0.35f)
    {
        if (Host.Current.Store<Threads>().LeavesOutOcclusion)
        {
            Fill(mesh, 1);
            return;
        }
        var body = new RayTree(mesh);
        Gather(mesh, rays, (origin, direction) =>
            body.Meet(origin, direction, reach, out float distance) == null ? Vector3.One : new Vector3(0.6f * distance / reach));
    }

    static void Gather(Mesh mesh, int rays, Func<Vector3, Vector3, Vector3> look)
    {
        // Most rays are close to the normal, because light from there has the most effect.
        var spread = new Vector3[rays];
        for (int i = 0; i < rays; i++)
        {
            float radius = MathF.Sqrt((i + 0.5f) / rays);
            var (sin, cos) = MathF.SinCos(i * 2.39996f);   // the golden angle spreads the points evenly
            spread[i] = new(radius * cos, MathF.Sqrt(1 - radius * radius), radius * sin);
        }
        // Vertices with the same position and normal get the same light, so each group is calculated only once.
        var different = new Dictionary<(Vector3, Vector3), int>(mesh.Vertices.Length);
        for (int i = 0; i < mesh.Vertices.Length; i++)
            different.TryAdd((mesh.Vertices[i].Position, mesh.Vertices[i].Normal), i);
        int[] lit = [.. different.Values];
        const int batch = 4096;             // each batch reads Threads.Current again, because the number of threads can change
        for (int first = 0; first < lit.Length; first += batch)
            Parallel.For(first, Math.Min(first + batch, lit.Length), Threads.Current, Light);
        foreach (ref var vertex in mesh.Vertices.AsSpan())
            vertex.Light = mesh.Vertices[different[(vertex.Position, vertex.Normal)]].Light;

        void Light(int i)
        {
            ref var vertex = ref mesh.Vertices[lit[i]];
            var up = vertex.Normal;
            var side = Vector3.Normalize(Vector3.Cross(MathF.Abs(up.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX, up));
            var ahead = Vector3.Cross(up, side);
            var light = Vector3.Zero;
            foreach (var ray in spread)
                light += look(vertex.Position + up * 0.012f, side * ray.X + up * ray.Y + ahead * ray.Z);
            vertex.Light = Palette.Pack(Vector3.SquareRoot(light / rays / 2));
        }
    }
}
