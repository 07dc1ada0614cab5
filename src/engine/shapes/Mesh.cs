// A finished mesh: vertices as the shaders read them, 44 bytes each, and triangles as triples of their numbers.
using System.Runtime.InteropServices;

namespace Korvel.Engine.Shapes;

[StructLayout(LayoutKind.Sequential)]
public record struct Vertex
{
    public Vector3 Position, Normal;
    public Vector2 Texture;
    public uint Color;
    public uint Material;   // gloss, glow, detail, and the number of the bone
    public uint Light;      // baked light: the root of half its strength, so that 0 to 2 fits into a byte
}

public sealed record Mesh(Vertex[] Vertices, uint[] Indices)
{
    /// <summary>
    /// Tables are written as a picture is drawn, with what is ahead at negative z; in the world it is at positive z. This
    /// turns a mesh of a table into one of the world. Its triangles keep their order: seen from ahead they look the same.
    /// </summary>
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
