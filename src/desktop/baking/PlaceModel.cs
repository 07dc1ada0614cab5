// The meshes of a place: one for the scenery, and one for the markings (words, stripes and stains) that are painted on it.
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

/// <summary>Describes how to build a place from content/places.</summary>
/// <param name="Frame">Position, rotation and scale of the place in the world.</param>
/// <param name="IsPlain">True to build the place with fewer triangles, for computers without a graphics card.</param>
readonly record struct PlaceOrder(string File, string Light, float Grain, float Reach, float CellSize, Matrix4x4 Frame, bool IsPlain);

sealed record PlaceModel(Mesh World, Cell[] Cells, Mesh Paint, Bitmap PaintAtlas)
{
    /// <summary>Increase this after you change how places are simplified. Old files in the disk cache are then ignored.</summary>
    const int PlainVersion = 3;

    /// <summary>Number of rays that measure the light at each vertex. <see cref="Sketch"/> uses fewer, to be faster.</summary>
    const int Rays = 48, SketchRays = 6;

    public static PlaceModel Get(PlaceOrder order) => Kept(order).Get(Read, () => Build(order), Write);

    /// <summary>Returns the complete place if it is in the disk cache. Otherwise quickly builds a simplified one.</summary>
    public static PlaceModel Sketch(in PlaceOrder order) => Kept(order).TryRead(Read, out var whole) ? whole : Build(order with { IsPlain = false }, isSketch: true);

    static DiskCache.Entry Kept(in PlaceOrder order)
    {
        string[] inputs = [.. DiskCache.Table("places/" + order.File), order.ToString(), $"{MeshBuilder.NarrowSide} {MeshBuilder.SmallEnd}",
            .. DiskCache.ShapeTables, .. order.IsPlain ? [$"{PlainVersion}"] : Array.Empty<string>()];
        return DiskCache.Find($"place-{order.File}-{order.Light}{(order.IsPlain ? "-plain" : "")}", inputs);
    }

    /// <summary>Brightness of all surfaces if <see cref="PlaceOrder.Light"/> is empty.</summary>
    const float EvenLight = 0.8f;

    static PlaceModel Build(PlaceOrder order, bool isSketch = false)
    {
        var markings = new Markings();
        var (world, origins) = Draw(order.IsPlain || isSketch ? new() { LeastCoarse = 1, CellLength = isSketch ? 3 : 1.6f } : new(), markings);
        var paint = InFrame(markings.Build());
        var tree = order.Light.Length > 0 ? new RayTree(world) : null;
        Light(world);
        Light(paint);
        if (!order.IsPlain)
        {
            var (mesh, cells) = GpuMesh.Cut(world, order.CellSize);
            return new(mesh, cells, paint, markings.Paint());
        }
        var (far, farOrigins) = Draw(new() { LeastCoarse = 2, CellLength = 4 }, null);
        Light(far);
        var (joined, both) = GpuMesh.Join(world, origins, far, farOrigins, order.CellSize / 2);
        return new(joined, both, paint, markings.Paint());

        (Mesh Mesh, Vector3[] Origins) Draw(MeshBuilder builder, Markings? markings)
        {
            new ShapeReader(builder, markings) { Grain = order.Grain }.Draw(Tables.Read("places/" + order.File).Below);
            return (InFrame(builder.Build()), [.. builder.Origins().Select(origin => Vector3.Transform(origin * new Vector3(1, 1, -1), order.Frame))]);
        }

        void Light(Mesh mesh)
        {
            if (tree != null)
                LightBaking.Bake(mesh, tree, new DaylightTable(order.Light), isSketch ? SketchRays : Rays, mesh == paint ? 14 : order.Reach);
            else
                LightBaking.Fill(mesh, EvenLight);
        }

        Mesh InFrame(Mesh mesh)
        {
            mesh.InWorld();
            if (!order.Frame.IsIdentity)
                foreach (ref var vertex in mesh.Vertices.AsSpan())
                {
                    vertex.Position = Vector3.Transform(vertex.Position, order.Frame);
                    vertex.Normal = Vector3.Normalize(Vector3.TransformNormal(vertex.Normal, order.Frame));
                }
            return mesh;
        }
    }

    static PlaceModel Read(BinaryReader reader) => new(ReadMesh(reader), reader.ReadArray<Cell>(), ReadMesh(reader), Bitmap.Read(reader));

    static void Write(BinaryWriter writer, PlaceModel model)
    {
        WriteMesh(writer, model.World);
        writer.WriteArray(model.Cells);
        WriteMesh(writer, model.Paint);
        Bitmap.Write(writer, model.PaintAtlas);
    }

    internal static Mesh ReadMesh(BinaryReader reader) => new(reader.ReadArray<Vertex>(), reader.ReadArray<uint>());

    internal static void WriteMesh(BinaryWriter writer, Mesh mesh)
    {
        writer.WriteArray(mesh.Vertices);
        writer.WriteArray(mesh.Indices);
    }
}
