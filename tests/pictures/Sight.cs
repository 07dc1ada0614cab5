// Finds out whether a point is visible on the screen, or hidden by the world, the player's body or his weapon. These three are drawn
// separately, to find out which of them is in front of the point.
using Korvel.Desktop;
using Korvel.Vosk;
using Raylib_cs;
using Renderer = Korvel.Engine.Renderer;
using Transform = Korvel.Engine.Transform;

namespace Korvel.Pictures;

sealed unsafe class Sight : IDisposable
{
    const uint DepthComponent = 0x1902, Float = 0x1406;
    const int Width = 180, Height = 320;

    /// <summary>Points this close to an edge of the screen do not count as visible. A fraction of the screen's size.</summary>
    const float Edge = 0.02f;

    readonly DrawListBuilder _world;
    readonly GpuProgram _still, _moving;
    readonly Target _target;
    readonly float[] _others = new float[Width * Height], _self = new float[Width * Height], _weapon = new float[Width * Height];
    Camera _camera = null!;

    public Sight()
    {
        PictureCamera.OpenWindow();
        _world = new() { IsPatient = true, IsPlain = true };
        (_still, _moving) = (new("shadow"), new("shadow", "FIGURE"));
        _target = new(new(Width, Height), 0);
    }

    /// <summary>Measures how far everything in the current frame is from the camera. Methods such as <see cref="Sees"/> use these distances.</summary>
    /// <param name="unit">The player's unit.</param>
    public void Look(Transform unit, Transform? weapon)
    {
        _camera = Camera.Main!;
        int seen = _camera.Layers;
        var held = weapon?.GetComponentsInChildren<Renderer>() ?? [];          // the unit contains the player's own weapon, but not a mounted machine gun
        var own = unit.GetComponentsInChildren<Renderer>().Union(held).Select(static part => (part.Object, part.Object.Layer)).ToList();
        try
        {
            foreach (var (part, _) in own)
                part.Layer = Layers.IndexOf("PlayerBody");
            Draw(_others, hasWorld: true);
            foreach (var part in held)
                part.Object.Layer = Layers.IndexOf("UI");
            _camera.Layers = 1 << Layers.IndexOf("PlayerBody");
            Draw(_self, hasWorld: false);
            foreach (var (part, _) in own)
                part.Layer = Layers.IndexOf("UI");
            foreach (var part in held)
                part.Object.Layer = Layers.IndexOf("PlayerBody");
            Draw(_weapon, hasWorld: false);
        }
        finally
        {
            _camera.Layers = seen;
            foreach (var (part, layer) in own)
                part.Layer = layer;
        }
    }

    /// <summary>Whether a point is on the screen, and nothing in the world covers it. The player and his weapon do not count.</summary>
    /// <param name="depth">Metres that the point may be behind a visible surface.</param>
    public bool Sees(Vector3 point, float depth = 0.05f) => IsBefore(_others, point, depth);

    /// <summary>Whether a point is on the screen, and the player's body does not cover it.</summary>
    public bool IsBeside(Vector3 point) => IsBefore(_self, point, 0.02f);

    /// <summary>Whether a point is on the screen, and the player's weapon does not cover it.</summary>
    public bool IsBesideWeapon(Vector3 point) => IsBefore(_weapon, point, 0.02f);

    public void Dispose()
    {
        _still.Dispose();
        _moving.Dispose();
        _target.Dispose();
    }

    bool IsBefore(float[] depths, Vector3 point, float depth)
    {
        var at = _camera.WorldToViewport(point);
        if (at.Z <= 0 || at.X is < Edge or > 1 - Edge || at.Y is < Edge or > 1 - Edge)
            return false;
        float drawn = depths[(int)(at.Y * Height) * Width + (int)(at.X * Width)];
        var (near, far) = (_camera.Near, _camera.Far);
        return at.Z < near * far / (far - drawn * (far - near)) + depth;
    }

    void Draw(float[] depths, bool hasWorld)
    {
        _world.Read();
        var (list, view) = (_world.DrawList, _world.DrawList.View);
        Gl.BindFramebuffer(Gl.Framebuffer, _target.Framebuffer);
        Rlgl.Viewport(0, 0, Width, Height);
        Rlgl.EnableDepthTest();
        Rlgl.EnableDepthMask();
        Rlgl.EnableBackfaceCulling();
        Rlgl.ClearScreenBuffers();
        if (hasWorld)
        {
            _still.Use();
            _still.Set("toShadow", view.ToScreen);
            foreach (var mesh in list.World)
                mesh.DrawSeen(view.Eye, view.ToScreen, _target.Size);
        }
        _moving.Use();
        _moving.Set("toShadow", view.ToScreen);
        foreach (var model in list.Models)
        {
            _moving.Set("bones", model.Bones.AsSpan(0, model.BoneCount));
            model.Mesh.Draw();
        }
        Rlgl.DisableDepthTest();
        fixed (void* data = depths)
            Gl.ReadPixels(0, 0, Width, Height, DepthComponent, Float, data);
    }
}
