// Everything that is needed to draw one frame of the world. The lists are reused in each frame.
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

    /// <summary>X: metres from the camera to the beginning of the fog. Y: metres over which the fog then gets thicker. Z: its highest density.</summary>
    public Vector3 FogReach { get; set; }

    /// <summary>Colors of the fog: away from the sun, and towards it.</summary>
    public (Vector3 Away, Vector3 Sunward) Fog { get; set; }

    /// <summary>Saturation of the whole frame: 0 is gray, 1 is normal.</summary>
    public float Saturation { get; set; }

    /// <summary>A color that covers the whole frame, as strongly as its alpha says.</summary>
    public Vector4 Veil { get; set; }

    public View View { get; set; }

    /// <summary>Converts positions in the world into positions in the texture with the shadows.</summary>
    public Matrix4x4 ToShadow { get; set; }

    /// <summary>Position of the brightest shot or explosion at the moment. It lights up everything near it.</summary>
    public Vector3 Flash { get; set; }

    /// <summary>Color of the light from <see cref="Flash"/>; black if there is none.</summary>
    public Vector3 FlashLight { get; set; }

    /// <summary>When this number changes, the shadows of objects that do not move are drawn again.</summary>
    public int StillShadows { get; set; }

    /// <summary>The texture with the shadows of this frame. It is 0 until they are drawn.</summary>
    public uint Shadows { get; set; }

    /// <summary>The texture of the sky, or 0 for a transparent background.</summary>
    public uint Sky { get; set; }

    public List<GpuMesh> World { get; } = [];
    public List<(GpuMesh Mesh, uint Atlas)> Paint { get; } = [];
    public ReadOnlySpan<DrawnModel> Models => CollectionsMarshal.AsSpan(_pool)[.._models];

    /// <summary>Models that are drawn in a fixed order, because they lie in the same plane.</summary>
    public List<(Engine.Renderer Thing, DrawnModel Model)> Layers { get; } = [];

    /// <summary>Some of the <see cref="Layers"/> are visible only inside these masks.</summary>
    public List<(SpriteMask Mask, DrawnModel Model)> Masks { get; } = [];

    public SpriteVertex[] Sprites { get; } = new SpriteVertex[MostSprites * 6];
    public int SpriteVertices { get; set; }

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
        Saturation = 1;
        Veil = default;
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

/// <summary>A model that can move: a figure with many bones, or an object with a single bone.</summary>
sealed class DrawnModel
{
    public GpuMesh Mesh { get; set; } = null!;

    /// <summary>The mesh that casts the shadow, or null if there is none.</summary>
    public GpuMesh? Shadow { get; set; }
    public Matrix4x4[] Bones { get; } = new Matrix4x4[(int)Engine.Animation.Bone.Count];
    public int BoneCount { get; set; }

    /// <summary>All colors of the model are multiplied by this one.</summary>
    public Vector4 Base { get; set; }

    /// <summary>A color that is mixed into all colors of the model, as strongly as its alpha says.</summary>
    public Vector4 Tint { get; set; }

    /// <summary>Color of the light along the edges of a figure, for example when it is hit.</summary>
    public Vector4 Rim { get; set; }

    /// <summary>Where <see cref="Rim"/> begins and where it has its full strength: 0 is a surface that faces the camera, 1 the edge of the body.</summary>
    public Vector2 RimRange { get; set; }

    /// <summary>How strongly the sky lights the model; 1 is normal.</summary>
    public float Skylight { get; set; } = 1;

    /// <summary>Offset of the pattern of scratches and stains on the surface.</summary>
    public Vector2 GrainOffset { get; set; }

    /// <summary>Whether the model has a fixed drawing order or is a mask. Such models are drawn after all others.</summary>
    public bool IsInLayer { get; set; }

    public Outline? Outline { get; set; }
}
