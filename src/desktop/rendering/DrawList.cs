// All that one picture of the world is made of. The lists are filled anew for each frame and keep their room.
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

[StructLayout(LayoutKind.Sequential)]
record struct SpriteVertex(Vector3 Position, Vector2 Texture, uint Color);

sealed class DrawList
{
    const int MostSprites = 4000;

    int _models;
    readonly List<DrawnModel> _pool = [];

    public DaylightTable Day { get; set; } = null!;

    /// <summary>Overrides the daylight's own where the game sets it.</summary>
    public Vector3 FogReach { get; set; }

    /// <summary>Colors of the air: away from the sun, and toward it.</summary>
    public (Vector3 Away, Vector3 Sunward) Fog { get; set; }

    /// <summary>How much is left of all colors, and what lies over them.</summary>
    public float Saturation { get; set; }
    public Vector4 Veil { get; set; }

    public View View { get; set; }
    public Matrix4x4 ToShadow { get; set; }

    /// <summary>The brightest shot or blast of the moment lights up what is near.</summary>
    public Vector3 Flash { get; set; }
    public Vector3 FlashLight { get; set; }

    /// <summary>Changes whenever the shadows of what stands still must be drawn anew.</summary>
    public int StillShadows { get; set; }

    /// <summary>A texture; 0 until they are drawn.</summary>
    public uint Shadows { get; set; }

    /// <summary>A texture; 0 leaves the ground of the picture see-through.</summary>
    public uint Sky { get; set; }

    public List<GpuMesh> World { get; } = [];
    public List<(GpuMesh Mesh, uint Atlas)> Paint { get; } = [];
    public ReadOnlySpan<DrawnModel> Models => CollectionsMarshal.AsSpan(_pool)[.._models];

    /// <summary>Those among the models that lie in layers, and the holes that some of them are seen through.</summary>
    public List<(Engine.Renderer Thing, DrawnModel Model)> Layers { get; } = [];
    public List<(SpriteMask Mask, DrawnModel Model)> Masks { get; } = [];

    public SpriteVertex[] Sprites { get; } = new SpriteVertex[MostSprites * 6];
    public int SpriteVertices { get; set; }

    /// <summary>Takes over the air of a daylight, too.</summary>
    public void SetLight(DaylightTable day, uint sky) => (Day, Sky, FogReach, Fog) = (day, sky, day.FogReach, (day.Fog, day.FogToSun));

    public void Clear()
    {
        _models = SpriteVertices = 0;
        Shadows = 0;
        FlashLight = default;
        (Saturation, Veil) = (1, default);
        World.Clear();
        Paint.Clear();
        Layers.Clear();
        Masks.Clear();
    }

    public DrawnModel AddModel(GpuMesh mesh)
    {
        if (_models == _pool.Count)
            _pool.Add(new DrawnModel());
        var model = _pool[_models++];
        model.Mesh = model.Shadow = mesh;
        (model.Base, model.Tint, model.Rim, model.RimRange, model.Skylight, model.Outline) = (Vector4.One, default, default, new(0, 1), 1, null);
        (model.GrainOffset, model.IsInLayer) = (default, false);
        return model;
    }
}

/// <summary>Something that moves: a figure with its bones, or a thing with one.</summary>
sealed class DrawnModel
{
    public GpuMesh Mesh { get; set; } = null!;

    /// <summary>What throws its shadow: the mesh itself, a coarser one, or nothing.</summary>
    public GpuMesh? Shadow { get; set; }
    public Matrix4x4[] Bones { get; } = new Matrix4x4[(int)Engine.Animation.Bone.Count];
    public int BoneCount { get; set; }

    /// <summary>Multiplies all colors.</summary>
    public Vector4 Base { get; set; }

    /// <summary>Colors turn to this one, as far as its strength says.</summary>
    public Vector4 Tint { get; set; }

    /// <summary>Light along the outline, for a body that is hit or chosen, and between which angles it grows.</summary>
    public Vector4 Rim { get; set; }
    public Vector2 RimRange { get; set; }

    /// <summary>How many times the light of the sky falls on it.</summary>
    public float Skylight { get; set; } = 1;

    /// <summary>How far the grain of its surface has moved.</summary>
    public Vector2 GrainOffset { get; set; }

    /// <summary>It is drawn after the others, or is the hole of a mask.</summary>
    public bool IsInLayer { get; set; }

    /// <summary>A colored edge around it, if it has one.</summary>
    public Outline? Outline { get; set; }
}
