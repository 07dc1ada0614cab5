// Flat things that lie in one plane, which depth cannot tell apart: each layer is drawn a hair's breadth nearer to the eye than the
// one below it. What is masked is drawn only where the shape of a mask has marked the stencil before.
using Raylib_cs;

namespace Korvel.Desktop;

static unsafe class LayerPainter
{
    const float Step = 4;

    /// <param name="draw">Draws one of its models.</param>
    public static void Draw(DrawList drawList, Action<DrawnModel, DrawList> draw)
    {
        var things = drawList.Layers;
        things.Sort(static (one, other) => Compare(one.Thing, other.Thing));
        int usual = things.FindIndex(static entry => entry.Thing.SortingLayer.Length > 0 || entry.Thing.SortingOrder >= 0);
        if (usual < 0)
            usual = things.Count;
        Gl.Enable(Gl.PolygonOffsetFill);
        for (int i = usual, height = 0; i < things.Count; i++)
            Draw(i, height += i == usual || Compare(things[i - 1].Thing, things[i].Thing) != 0 ? 1 : 0);
        for (int i = usual - 1, depth = 0; i >= 0; i--)
            Draw(i, -(depth += i == usual - 1 || Compare(things[i].Thing, things[i + 1].Thing) != 0 ? 1 : 0));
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

    static int Compare(Engine.Renderer one, Engine.Renderer other) => string.CompareOrdinal(one.SortingLayer, other.SortingLayer) is not 0 and var layers
        ? layers : one.SortingOrder.CompareTo(other.SortingOrder);

    /// <summary>From here on only what lies in one of the thing's holes is drawn.</summary>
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
