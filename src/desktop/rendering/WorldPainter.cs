// Draws the world: shadows, figures, places, sky, and finally everything transparent. The frame is first
// drawn to a framebuffer, because the multisampling of the window does not work on virtual displays.
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>A level of graphics quality. Simple stands for shaders with less detail, Scale for the resolution.</summary>
sealed record Quality(string Name, int Samples, bool Simple, int ShadowSize, float Scale)
{
    public static readonly Quality[] Levels =
    [
        new("best", 4, false, 2048, 1),
        new("good", 0, false, 2048, 1),
        new("simple", 0, true, 1024, 1),
        new("fast", 0, true, 1024, 0.7f),
    ];
}

sealed unsafe class WorldPainter : IDisposable
{
    readonly Quality _quality;
    readonly GpuProgram _world, _body, _paint, _worldShadow, _bodyShadow, _sky, _sprite;
    readonly Vector2 _shadowSize;
    readonly uint _shadow, _shadowDepth, _stillShadow, _stillShadowDepth;
    readonly uint _detail = Textures.Detail(), _sprites = Textures.Sprites();
    readonly uint _spriteArray, _spriteBuffer;
    readonly OutlinePainter _outlines;
    readonly GpuMesh _dome = new(GpuMesh.OfBody(Sky.Dome()));
    readonly EdgeSmoother? _smoother;
    Target? _target, _picture;
    int _stillShadowsOf = -1;

    public WorldPainter(Quality quality)
    {
        _quality = quality = quality with { Samples = Gl.SamplesOf(quality.Samples) };
        Scale = quality.Scale;
        _outlines = new(quality.Simple);
        _smoother = quality.Samples == 0 ? new() : null;
        if (quality.Simple)         // without a graphics card, mixing two mipmaps takes too long
            foreach (uint texture in new[] { _detail, _sprites })
                Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MIN_FILTER, Rlgl.TEXTURE_FILTER_LINEAR_MIP_NEAREST);
        _shadowSize = new(quality.ShadowSize);
        string[] kind = quality.Simple ? ["SIMPLE"] : [];
        _world = new("world", kind);
        _body = new("world", [.. kind, "FIGURE"]);
        _paint = new("world", [.. kind, "MARKING"]);
        _worldShadow = new("shadow");
        _bodyShadow = new("shadow", "FIGURE");
        _sky = new("sky");
        _sprite = new("sprite");
        (_shadow, _shadowDepth) = ShadowTarget();
        (_stillShadow, _stillShadowDepth) = ShadowTarget();

        _spriteArray = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(_spriteArray);
        _spriteBuffer = Rlgl.LoadVertexBuffer(null, new DrawList().Sprites.Length * sizeof(SpriteVertex), true);
        Gl.Attributes(3, 2, Gl.Bytes);
    }

    /// <summary>Resolution of the world, as a fraction of the screen's width and height.</summary>
    public float Scale { get; set; }

    /// <summary>Called after each step of a frame, to measure how long it takes.</summary>
    public Action<string>? AfterStep { get; set; }

    /// <param name="destination">The framebuffer to draw to; 0 is the window.</param>
    public void Draw(DrawList drawList, uint destination, Vector2 size)
    {
        var drawnSize = DrawnSize(size);
        if (_target?.Size != drawnSize)
        {
            _target?.Dispose();
            _target = new Target(drawnSize, _quality.Samples);
        }
        if (drawList.Shadows == 0)
            DrawShadows(drawList);
        AfterStep?.Invoke("shadow");

        BeginSolid();
        Clear(_target.Framebuffer, drawnSize);
        Rlgl.ActiveTextureSlot(1);
        Rlgl.EnableTexture(drawList.Shadows);
        Rlgl.ActiveTextureSlot(0);
        Rlgl.EnableTexture(_detail);
        DrawModels(drawList);
        AfterStep?.Invoke("figures");
        Begin(_world, drawList, drawList.Day.Rim);
        foreach (var mesh in drawList.World)
            mesh.DrawSeen(drawList.View.Eye, drawList.View.ToScreen, drawnSize);
        DrawSky(drawList);
        _outlines.Draw(drawList, drawnSize);

        Rlgl.EnableColorBlend();
        Rlgl.DisableDepthMask();
        DrawPaint(drawList);
        AfterStep?.Invoke("place");
        DrawSprites(drawList);
        Rlgl.EnableDepthMask();
        Rlgl.DisableDepthTest();
        AfterStep?.Invoke("sprites");
        _picture = _smoother?.Smooth(_target) ?? _target;
        Repeat(destination, size);
        AfterStep?.Invoke("edges");
    }

    /// <summary>Shows the last frame again. Returns false if there is none, or if it had another size.</summary>
    public bool Repeat(uint destination, Vector2 size)
    {
        if (_picture?.Size != DrawnSize(size))
            return false;
        Gl.Copy(_picture.Framebuffer, _picture.Size, destination, size, Gl.ColorBit);
        Gl.BindFramebuffer(Gl.Framebuffer, destination);
        Rlgl.Viewport(0, 0, (int)size.X, (int)size.Y);
        return true;
    }

    /// <summary>Compiles the shaders for outlines and smooth edges, by drawing something with them.</summary>
    public void Rehearse()
    {
        if (_target == null)
            return;
        Gl.BindFramebuffer(Gl.Framebuffer, _target.Framebuffer);
        Rlgl.EnableDepthTest();
        Rlgl.DisableColorBlend();
        _outlines.Rehearse(_dome);
        _smoother?.Rehearse();
    }

    public void Dispose()
    {
        foreach (var program in new[] { _world, _body, _paint, _worldShadow, _bodyShadow, _sky, _sprite })
            program.Dispose();
        _target?.Dispose();
        _smoother?.Dispose();
        _outlines.Dispose();
        _dome.Dispose();
        Rlgl.UnloadFramebuffer(_shadow);
        Rlgl.UnloadFramebuffer(_stillShadow);
        foreach (uint texture in new[] { _shadowDepth, _stillShadowDepth, _detail, _sprites })
            Rlgl.UnloadTexture(texture);
        Rlgl.UnloadVertexArray(_spriteArray);
        Rlgl.UnloadVertexBuffer(_spriteBuffer);
    }

    Vector2 DrawnSize(Vector2 size) => new(MathF.Ceiling(size.X * Scale), MathF.Ceiling(size.Y * Scale));

    (uint Target, uint Depth) ShadowTarget()
    {
        uint depth = Rlgl.LoadTextureDepth((int)_shadowSize.X, (int)_shadowSize.Y, false);
        Rlgl.TextureParameters(depth, Rlgl.TEXTURE_MIN_FILTER, Rlgl.TEXTURE_FILTER_LINEAR);
        Rlgl.TextureParameters(depth, Rlgl.TEXTURE_MAG_FILTER, Rlgl.TEXTURE_FILTER_LINEAR);
        Gl.BindTexture(Gl.Texture2D, depth);
        Gl.TexParameteri(Gl.Texture2D, Gl.CompareMode, Gl.CompareToTexture);    // makes the edges of shadows soft
        uint framebuffer = Rlgl.LoadFramebuffer();
        Rlgl.FramebufferAttach(framebuffer, depth, FramebufferAttachType.Depth, FramebufferAttachTextureType.Texture2D, 0);
        // Without this, OpenGL 3.3 rejects a framebuffer that has no colors.
        Gl.BindFramebuffer(Gl.Framebuffer, framebuffer);
        Gl.DrawBuffer(Gl.NoBuffer);
        Gl.ReadBuffer(Gl.NoBuffer);
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        return (framebuffer, depth);
    }

    static void BeginSolid()
    {
        Rlgl.EnableDepthTest();
        Rlgl.EnableDepthMask();
        Rlgl.EnableBackfaceCulling();
        Rlgl.DisableColorBlend();
    }

    static void Clear(uint framebuffer, Vector2 size)
    {
        Gl.BindFramebuffer(Gl.Framebuffer, framebuffer);
        Rlgl.Viewport(0, 0, (int)size.X, (int)size.Y);
        Rlgl.ClearColor(0, 0, 0, 0);
        Rlgl.ClearScreenBuffers();
    }

    /// <summary>Draws the shadows of a frame. <see cref="Draw"/> calls this if the shadows are still missing.</summary>
    public void DrawShadows(DrawList drawList)
    {
        drawList.Shadows = _shadowDepth;
        BeginSolid();
        Gl.Enable(Gl.PolygonOffsetFill);
        Gl.PolygonOffset(1.5f, 2);
        if (_stillShadowsOf != drawList.StillShadows)
        {
            _stillShadowsOf = drawList.StillShadows;
            Clear(_stillShadow, _shadowSize);
            LeaveRim();
            _worldShadow.Use();
            _worldShadow.Set("toShadow", drawList.ToShadow);
            foreach (var mesh in drawList.World)
                mesh.DrawSeen(drawList.Day.Sun * 1000, drawList.ToShadow, _shadowSize - new Vector2(2), isCoarse: true);
        }
        Gl.Copy(_stillShadow, _shadowSize, _shadow, _shadowSize, Gl.DepthBit);
        Gl.BindFramebuffer(Gl.Framebuffer, _shadow);
        LeaveRim();
        _bodyShadow.Use();
        _bodyShadow.Set("toShadow", drawList.ToShadow);
        foreach (var model in drawList.Models)
        {
            if (model.Shadow == null)
                continue;
            _bodyShadow.Set("bones", model.Bones.AsSpan(0, model.BoneCount));
            if (_quality.Simple)
                model.Shadow.DrawSeen(drawList.Day.Sun * 1000, drawList.ToShadow, _shadowSize - new Vector2(2), model.Bones);
            else
                model.Shadow.Draw();
        }
        Gl.Disable(Gl.PolygonOffsetFill);

        // Keeps the outermost pixels of the shadow texture free of shadows. Shaders also use these pixels for everything outside the texture.
        void LeaveRim() => Rlgl.Viewport(1, 1, (int)_shadowSize.X - 2, (int)_shadowSize.Y - 2);
    }

    void DrawModels(DrawList drawList)
    {
        Begin(_body, drawList, 0.55f);
        foreach (var model in drawList.Models)
            if (!model.IsInLayer)
                DrawModel(model, drawList);
        if (drawList.Layers.Count > 0)
            LayerPainter.Draw(drawList, DrawModel);
    }

    void DrawModel(DrawnModel model, DrawList drawList)
    {
        _body.Set("bones", model.Bones.AsSpan(0, model.BoneCount));
        _body.Set("base", model.Base);
        _body.Set("tint", model.Tint);
        _body.Set("outline", model.Rim);
        _body.Set("outlineRange", model.RimRange);
        _body.Set("skylight", model.Skylight);
        _body.Set("grainOffset", model.GrainOffset);
        if (_quality.Simple)
            model.Mesh.DrawSeen(drawList.View.Eye, drawList.View.ToScreen, _target!.Size, model.Bones);
        else
            model.Mesh.Draw();
    }

    void DrawSky(DrawList drawList)
    {
        if (drawList.Sky == 0)
            return;
        _sky.Use();
        _sky.Set("toScreen", drawList.View.ToScreen);
        _sky.Set("eye", drawList.View.Eye);
        _sky.Set("saturation", drawList.Saturation);
        _sky.Set("veil", drawList.Veil);
        Rlgl.EnableTexture(drawList.Sky);
        Rlgl.DisableBackfaceCulling();
        if (_quality.Simple)
            _dome.DrawSeen(drawList.View.Eye, drawList.View.ToScreen, _target!.Size, [Matrix4x4.CreateScale(100) * Matrix4x4.CreateTranslation(drawList.View.Eye)]);
        else
            _dome.Draw();
        Rlgl.EnableBackfaceCulling();
    }

    /// <summary>Draws words, stripes and stains a little in front of the walls and the ground that they are painted on.</summary>
    void DrawPaint(DrawList drawList)
    {
        Rlgl.SetBlendMode(BlendMode.Alpha);
        Begin(_paint, drawList, 0);
        Gl.Enable(Gl.PolygonOffsetFill);
        Gl.PolygonOffset(-1, -2);
        foreach (var (mesh, atlas) in drawList.Paint)
        {
            Rlgl.EnableTexture(atlas);
            mesh.Draw();
        }
        Gl.Disable(Gl.PolygonOffsetFill);
    }

    void DrawSprites(DrawList drawList)
    {
        if (drawList.SpriteVertices == 0)
            return;
        Rlgl.SetBlendMode(BlendMode.AlphaPremultiply);
        Rlgl.DisableBackfaceCulling();
        _sprite.Use();
        _sprite.Set("toScreen", drawList.View.ToScreen);
        _sprite.Set("saturation", drawList.Saturation);
        _sprite.Set("veil", drawList.Veil);
        Rlgl.EnableTexture(_sprites);
        fixed (void* data = drawList.Sprites)
            Rlgl.UpdateVertexBuffer(_spriteBuffer, data, drawList.SpriteVertices * sizeof(SpriteVertex), 0);
        Rlgl.EnableVertexArray(_spriteArray);
        Rlgl.DrawVertexArray(0, drawList.SpriteVertices);
        Rlgl.EnableBackfaceCulling();
    }

    static void Begin(GpuProgram program, DrawList drawList, float rim)
    {
        var day = drawList.Day;
        program.Use();
        program.Set("toScreen", drawList.View.ToScreen);
        program.Set("toShadow", drawList.ToShadow);
        program.Set("eye", drawList.View.Eye);
        program.Set("sun", day.Sun);
        program.Set("sunLight", day.SunLight);
        program.Set("skyTop", day.SkyTop);
        program.Set("skyHorizon", day.SkyHorizon);
        program.Set("ground", day.Ground);
        program.Set("fog", drawList.Fog.Away);
        program.Set("fogToSun", drawList.Fog.Sunward);
        program.Set("fogReach", drawList.FogReach);
        program.Set("exposure", day.Exposure);
        program.Set("saturation", day.Saturation * drawList.Saturation);
        program.Set("veil", drawList.Veil);
        program.Set("shadowTint", day.ShadowTint);
        program.Set("lightTint", day.LightTint);
        program.Set("flash", drawList.Flash);
        program.Set("flashLight", drawList.FlashLight * day.Flash);
        program.Set("rim", rim);
        program.Set("rimFrom", day.RimFrom);
        program.Set("detail", 0);
        program.Set("shadow", 1);
    }
}
