// Where a pixel has only one sample, edges are steps, and large ones where the picture is stretched afterwards. Several samples
// would take the processor three times as long as the whole picture; this takes a tenth of it.
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class EdgeSmoother : IDisposable
{
    readonly GpuProgram _program = new("smooth");
    readonly uint _noVertices = Rlgl.LoadVertexArray();        // the shader knows where the corners are
    Target? _smooth;

    /// <summary>Returns a copy with smooth edges; the next call draws over it.</summary>
    /// <param name="picture">Has one sample a pixel.</param>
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

    /// <summary>
    /// Does it with the smallest picture: software compiles the shader once more for those whose sides are powers of two, as the sight of a
    /// rifle is.
    /// </summary>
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
