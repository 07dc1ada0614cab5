// Smooths the edges of a frame that was drawn with one sample per pixel. Without a graphics card, this is much faster than several samples.
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class EdgeSmoother : IDisposable
{
    readonly GpuProgram _program = new("smooth");
    readonly uint _noVertices = Rlgl.LoadVertexArray();        // empty, because the shader calculates all positions itself
    Target? _smooth;

    /// <summary>Returns a copy with smooth edges. The copy is valid until the next call.</summary>
    /// <param name="picture">An image with one sample per pixel.</param>
    public Target Smooth(Target picture)
    {
        if (_smooth?.Size != picture.Size)
        {
            _smooth?.Dispose();
            _smooth = new Target(picture.Size, 0);
        }
        Gl.BindFramebuffer(Gl.Framebuffer, _smooth.Framebuffer);
        Rlgl.Viewport(0, 0, (int)picture.Size.X, (int)picture.Size.Y);
        Rlgl.DisableColorBlend();
        Rlgl.DisableDepthTest();
        _program.Use();
        _program.Set("pixelSize", Vector2.One / picture.Size);
        Rlgl.ActiveTextureSlot(0);
        Rlgl.EnableTexture(picture.Texture);
        Rlgl.EnableVertexArray(_noVertices);
        Rlgl.DrawVertexArray(0, 3);
        Rlgl.DisableVertexArray();
        Rlgl.EnableColorBlend();
        return _smooth;
    }

    /// <summary>Compiles the shader again for images whose width and height are powers of two. Some drivers use a separate version for them.</summary>
    public void Rehearse()
    {
        using var picture = new Target(new(8), 0);
        var former = _smooth;
        _smooth = null;
        Smooth(picture).Dispose();
        _smooth = former;
    }

    public void Dispose()
    {
        _program.Dispose();
        _smooth?.Dispose();
        Rlgl.UnloadVertexArray(_noVertices);
    }
}
