// Draws flat objects that lie in the same plane, sorted by SortingLayer and SortingOrder.
// Each is moved a little further towards the camera, so that it covers the one before.
using Raylib_cs;

namespace Korvel.Desktop;

static unsafe class LayerPainter
{
    /// <summary>Difference in depth between one object and the next, in the smallest steps that the depth buffer distinguishes.</summary>
    const float Step = 4;

    public static void Draw(DrawList drawList, Action<DrawnModel, DrawList> draw)
    {
        var things = drawList.Layers;
        things.Sort(static (one, other) => Compare(one.Thing, other.Thing));
        int usual = things.FindIndex(static entry => entry.Thing.SortingLayer.Length > 0 || entry.Thing.SortingOrder >= 0);
        if (usual < 0)
            usual = things.Count;
        Gl.Enable(Gl.PolygonOffsetFill);
        for (int i = usual, height = 0; i < things.Count; i++)
        {
            if (i == usual || Compare(things[i - 1].Thing, things[i].Thing) != 0)
                height++;
            Draw(i, height);
        }
        for (int i = usual - 1, depth = 0; i >= 0; i--)
        {
            if (i == usual - 1 || Compare(things[i].Thing, things[i + 1].Thing) != 0)
                depth++;
            Draw(i, -depth);
        }
        Gl.Disable(Gl.PolygonOffsetFill);

        void Draw(int i, int height)
        {
            Gl.PolygonOffset(-Math.Sign(height), -Step * height);
            if (things[i].Thing.IsMasked)
                MarkHoles(drawList, things[i].Thing, draw);
            draw(things[i].Model, drawList);
            Gl.Disable(Gl.StencilTest);
        }
    }

    static int Compare(Engine.Renderer one, Engine.Renderer other)
    {
        int layers = string.CompareOrdinal(one.SortingLayer, other.SortingLayer);
        return layers != 0 ? layers : one.SortingOrder.CompareTo(other.SortingOrder);
    }

    /// <summary>Sets up OpenGL to draw <paramref name="thing"/> only inside its masks. After drawing it, the caller must switch off the stencil test.</summary>
    static void MarkHoles(DrawList drawList, Engine.Renderer thing, Action<DrawnModel, DrawList> draw)
    {
        Gl.Enable(Gl.StencilTest);
        Gl.ClearStencil();
        Gl.StencilFunc(Gl.Always, 1, 0xff);
        Gl.StencilOp(Gl.Keep, Gl.Keep, Gl.Replace);
        Gl.DepthFunc(Gl.Always);
        Gl.ColorMask(0, 0, 0, 0);
        Rlgl.DisableDepthMask();
        foreach (var (mask, hole) in drawList.Masks)
            if (mask.Shows(thing))
                draw(hole, drawList);
        Rlgl.EnableDepthMask();
        Gl.ColorMask(1, 1, 1, 1);
        Gl.DepthFunc(Gl.NotBehind);
        Gl.StencilFunc(Gl.Equal, 1, 0xff);
        Gl.StencilOp(Gl.Keep, Gl.Keep, Gl.Keep);
    }
}
