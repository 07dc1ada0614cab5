// All that one picture of the world is made of. The lists are filled anew for each frame and keep their room.
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

[StructLayout(LayoutKind.Sequential)]
record struct SpriteVertex(Vector3 Position, Vector2 Texture, uint Colour);

sealed class Shot
{
    const int MostSprites = 4000;

    int _bodies;
    readonly List<Body> _pool = [];

    public DaylightTable Day { get; set; } = null!;

    /// <summary>Overrides the daylight's own where the game sets it.</summary>
    public Vector3 FogReach { get; set; }

    public View View { get; set; }
    public Matrix4x4 ToShadow { get; set; }

    /// <summary>Changes whenever the shadows of what stands still must be drawn anew.</summary>
    public int StillShadows { get; set; }

    /// <summary>A texture; 0 leaves the ground of the picture see-through.</summary>
    public uint Sky { get; set; }

    public List<GpuMesh> World { get; } = [];
    public List<(GpuMesh Mesh, uint Atlas)> Paint { get; } = [];
    public ReadOnlySpan<Body> Bodies => CollectionsMarshal.AsSpan(_pool)[.._bodies];
    public SpriteVertex[] Sprites { get; } = new SpriteVertex[MostSprites * 6];
    public int SpriteVertices { get; set; }

    public void Clear()
    {
        _bodies = SpriteVertices = 0;
        World.Clear();
        Paint.Clear();
    }

    public Body AddBody(GpuMesh mesh)
    {
        if (_bodies == _pool.Count)
            _pool.Add(new Body());
        var body = _pool[_bodies++];
        body.Mesh = mesh;
        (body.Base, body.Tint, body.Rim, body.RimRange, body.Outline) = (Vector4.One, default, default, new(0, 1), null);
        return body;
    }
}

/// <summary>Something that moves: a figure with its bones, or a thing with one.</summary>
sealed class Body
{
    public GpuMesh Mesh { get; set; } = null!;
    public Matrix4x4[] Bones { get; } = new Matrix4x4[(int)Engine.Figures.Bone.Count];
    public int BoneCount { get; set; }

    /// <summary>Multiplies all colours.</summary>
    public Vector4 Base { get; set; }

    /// <summary>Colours turn to this one, as far as its strength says.</summary>
    public Vector4 Tint { get; set; }

    /// <summary>Light along the outline, for a body that is hit or chosen, and between which angles it grows.</summary>
    public Vector4 Rim { get; set; }
    public Vector2 RimRange { get; set; }

    /// <summary>A coloured edge around it, if it has one.</summary>
    public Vosk.Outline? Outline { get; set; }
}
