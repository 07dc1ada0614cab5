// Everything in a place that stands still: one mesh with baked light, and the paint on it.
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

/// <summary>How a place of content/places is to be made.</summary>
/// <param name="Frame">Where it stands in the world.</param>
readonly record struct PlaceOrder(string File, string Light, float Grain, float Reach, float CellSize, Matrix4x4 Frame);

sealed record PlaceModel(Mesh World, Cell[] Cells, Mesh Paint, Bitmap PaintAtlas)
{
    public static PlaceModel Get(in PlaceOrder order)
    {
        var wanted = order;
        string[] inputs = [.. DiskCache.Table("places/" + order.File), order.ToString(), .. DiskCache.ShapeTables];
        return DiskCache.Get($"place-{order.File}-{order.Light}", inputs, Read, () => Build(wanted), Write);
    }

    /// <summary>Of a place without a light.</summary>
    const float EvenLight = 0.8f;

    static PlaceModel Build(PlaceOrder order)
    {
        var (builder, markings) = (new MeshBuilder(), new Markings());
        var reader = new ShapeReader(builder, markings) { Grain = order.Grain };
        reader.Draw(Tables.Read("places/" + order.File).Below);
        Mesh world = Placed(builder.Build()), paint = Placed(markings.Build());
        if (order.Light.Length > 0)
        {
            var day = new DaylightTable(order.Light);
            var tree = new RayTree(world);
            LightBaking.Bake(world, tree, day, reach: order.Reach);
            LightBaking.Bake(paint, tree, day);
        }
        else
        {
            LightBaking.Fill(world, EvenLight);
            LightBaking.Fill(paint, EvenLight);
        }
        var (mesh, cells) = GpuMesh.Cut(world, order.CellSize);
        return new(mesh, cells, paint, markings.Paint());

        Mesh Placed(Mesh mesh)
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
