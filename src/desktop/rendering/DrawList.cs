// Everything that is needed to draw one frame of the world. The lists are reused, so that filling them in each frame does not allocate.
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

    /// <summary>The distances at which fog begins and thickens. They come from the daylight, unless the game sets others.</summary>
    public Vector3 FogReach { get; set; }

    /// <summary>Colors of the fog: away from the sun, and towards it.</summary>
    public (Vector3 Away, Vector3 Sunward) Fog { get; set; }

    /// <summary>Saturation of the whole frame, 0 for gray; and a color that lies over everything, as strong as its alpha.</summary>
    public float Saturation { get; set; }
    public Vector4 Veil { get; set; }

    public View View { get; set; }
    public Matrix4x4 ToShadow { get; set; }

    /// <summary>Position and color of the brightest shot or explosion at the moment, which lights up everything near it.</summary>
    public Vector3 Flash { get; set; }
    public Vector3 FlashLight { get; set; }

    /// <summary>A number that changes when the shadows of objects that do not move must be drawn again.</summary>
    public int StillShadows { get; set; }

    /// <summary>The texture with the shadows, or 0 until they are drawn.</summary>
    public uint Shadows { get; set; }

    /// <summary>The texture of the sky. With 0, the background stays transparent.</summary>
    public uint Sky { get; set; }

    public List<GpuMesh> World { get; } = [];
    public List<(GpuMesh Mesh, uint Atlas)> Paint { get; } = [];
    public ReadOnlySpan<DrawnModel> Models => CollectionsMarshal.AsSpan(_pool)[.._models];

    /// <summary>Models with a fixed drawing order, and masks, through which some of them are visible.</summary>
    public List<(Engine.Renderer Thing, DrawnModel Model)> Layers { get; } = [];
    public List<(SpriteMask Mask, DrawnModel Model)> Masks { get; } = [];

    public SpriteVertex[] Sprites { get; } = new SpriteVertex[MostSprites * 6];
    public int SpriteVertices { get; set; }

    /// <summary>Sets the lighting, with its sky and fog.</summary>
    public void SetLight(DaylightTable day, uint sky)
    {
        Day = day;
        Sky = sky;
        FogReach = day.FogReach;
        Fog = (day.Fog, day.FogToSun);
    }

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
        model.Base = Vector4.One;
        model.Tint = model.Rim = default;
        model.RimRange = new(0, 1);
        model.Skylight = 1;
        model.GrainOffset = default;
        model.IsInLayer = false;
        model.Outline = null;
        return model;
    }
}

/// <summary>A model that can move: a figure with its bones, or an object with a single one.</summary>
sealed class DrawnModel
{
    public GpuMesh Mesh { get; set; } = null!;

    /// <summary>The mesh that casts the shadow: the same one, a simpler one, or null for no shadow.</summary>
    public GpuMesh? Shadow { get; set; }
    public Matrix4x4[] Bones { get; } = new Matrix4x4[(int)Engine.Animation.Bone.Count];
    public int BoneCount { get; set; }

    /// <summary>Multiplies all colors.</summary>
    public Vector4 Base { get; set; }

    /// <summary>A color that is mixed into all others, as strong as its alpha.</summary>
    public Vector4 Tint { get; set; }

    /// <summary>Light at the edges of a figure that is hit or selected, and the range of angles in which it fades in.</summary>
    public Vector4 Rim { get; set; }
    public Vector2 RimRange { get; set; }

    /// <summary>Factor for the light from the sky.</summary>
    public float Skylight { get; set; } = 1;

    /// <summary>Offset of the pattern on its surface.</summary>
    public Vector2 GrainOffset { get; set; }

    /// <summary>Whether it has a fixed drawing order or is a mask. Such models are drawn after all others.</summary>
    public bool IsInLayer { get; set; }

    /// <summary>The colored outline around the model, or null.</summary>
    public Outline? Outline { get; set; }
}
