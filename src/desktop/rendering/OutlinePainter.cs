// Draws colored outlines around figures. First the figure is marked in the stencil buffer. Then
// a thicker copy is drawn everywhere except on the marks, so that only its edge is visible.
using Raylib_cs;

namespace Korvel.Desktop;

/// <param name="isSieved">True to skip invisible triangles before drawing. This is for computers without a graphics card.</param>
sealed unsafe class OutlinePainter(bool isSieved) : IDisposable
{
    const float Thickness = 0.0008f;        // metres, for an outline of width 1 around a figure that is one metre away from the camera

    readonly GpuProgram _program = new("outline");
    View _view;
    Vector2 _size;

    /// <param name="size">Size of the framebuffer in pixels.</param>
    public void Draw(DrawList drawList, Vector2 size)
    {
        (_view, _size) = (drawList.View, size);
        var models = drawList.Models;
        bool isReady = false;
        for (int i = 0; i < models.Length; i++)
        {
            if (models[i].Outline is not { } outline || IsDrawn(models[..i], outline))
                continue;
            if (!isReady)
            {
                Begin();
                _program.Set("toScreen", drawList.View.ToScreen);
                _program.Set("eye", drawList.View.Eye);
            }
            isReady = true;
            Draw(models[i..], outline);
        }
        if (isReady)
            End();
    }

    /// <summary>Draws a mesh with every kind of outline, so that all shaders are compiled before a fight.</summary>
    public void Rehearse(GpuMesh mesh)
    {
        Begin();
        foreach (var mode in Enum.GetValues<HighlightMode>())
        {
            Mark(mode);
            mesh.Draw();
            Paint(mode);
            mesh.Draw();
        }
        End();
    }

    /// <summary>Draws one outline around all models that belong together, such as a figure and its weapon.</summary>
    void Draw(ReadOnlySpan<DrawnModel> models, Outline outline)
    {
        var mode = outline.Mode;
        Mark(mode);
        DrawAll(models, outline, 0);
        Paint(mode);
        _program.Set("ink", new Vector4(outline.Color.R, outline.Color.G, outline.Color.B, 1));
        DrawAll(models, outline, mode == HighlightMode.SilhouetteOnly ? 0 : outline.Width * Thickness);
    }

    /// <summary>Sets up OpenGL to mark the pixels of a figure, instead of coloring them.</summary>
    static void Mark(HighlightMode mode)
    {
        Gl.ClearStencil();
        Gl.StencilFunc(Gl.Always, 1, 0xff);
        Gl.StencilOp(Gl.Keep, Gl.Keep, Gl.Replace);
        Gl.DepthFunc(mode is HighlightMode.OutlineAndSilhouette or HighlightMode.SilhouetteOnly ? Gl.NotBehind : Gl.Always);
        Gl.ColorMask(0, 0, 0, 0);
    }

    /// <summary>Sets up OpenGL to draw the figure again, in the color of the outline. Pixels that <see cref="Mark"/> has marked do not change.</summary>
    static void Paint(HighlightMode mode)
    {
        Gl.ColorMask(1, 1, 1, 1);
        Gl.StencilFunc(Gl.NotEqual, 1, 0xff);
        Gl.StencilOp(Gl.Keep, Gl.Keep, Gl.Keep);
        Gl.DepthFunc(mode switch
        {
            HighlightMode.OutlineVisible => Gl.NotBehind,
            HighlightMode.OutlineHidden or HighlightMode.SilhouetteOnly => Gl.Behind,
            _ => Gl.Always,
        });
    }

    void DrawAll(ReadOnlySpan<DrawnModel> models, Outline outline, float thickness)
    {
        _program.Set("thickness", thickness);
        foreach (var model in models)
            if (ReferenceEquals(model.Outline, outline))
            {
                _program.Set("bones", model.Bones.AsSpan(0, model.BoneCount));
                if (!isSieved)
                {
                    model.Mesh.Draw();
                    continue;
                }
                // DrawSeen skips tiny triangles, but the shader makes them larger for an outline. With a huge framebuffer size, none is skipped.
                var size = thickness > 0 ? _size * 1000 : _size;
                model.Mesh.DrawSeen(_view.Eye, _view.ToScreen, size, model.Bones);
            }
    }

    static bool IsDrawn(ReadOnlySpan<DrawnModel> before, Outline outline)
    {
        foreach (var model in before)
            if (ReferenceEquals(model.Outline, outline))
                return true;
        return false;
    }

    public void Dispose() => _program.Dispose();

    void Begin()
    {
        _program.Use();
        Gl.Enable(Gl.StencilTest);
        Rlgl.DisableDepthMask();
    }

    static void End()
    {
        Gl.Disable(Gl.StencilTest);
        Gl.DepthFunc(Gl.NotBehind);
        Rlgl.EnableDepthMask();
    }
}
