// A finished mesh. A vertex has 44 bytes, in the order that the shaders expect. Each triangle is three indices.
using System.Runtime.InteropServices;

namespace Korvel.Engine.Shapes;

[StructLayout(LayoutKind.Sequential)]
public record struct Vertex
{
    public Vector3 Position, Normal;
    public Vector2 Texture;
    public uint Color;
    public uint Material;   // one byte each: gloss, glow, detail, number of the bone
    public uint Light;      // light that was calculated in advance: red, green and blue from 0 to 2, each stored as sqrt(value / 2)
}

public sealed record Mesh(Vertex[] Vertices, uint[] Indices)
{
    /// <summary>Mirrors the mesh along z, because forward is −z in content tables and +z in scenes.</summary>
    public Mesh InWorld()
    {
        for (int i = 0; i < Vertices.Length; i++)
        {
            Vertices[i].Position.Z *= -1;
            Vertices[i].Normal.Z *= -1;
        }
        return this;
    }

    public Box Bounds
    {
        get
        {
            var box = Box.Empty;
            foreach (ref readonly var vertex in Vertices.AsSpan())
                box = box.Including(vertex.Position);
            return box;
        }
    }
}
