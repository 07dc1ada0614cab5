// Draws the interface. Boxes, letters and icons are collected as triangles, and drawn together with one call.
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class CanvasPainter : ICanvasPainter, IDisposable
{
    /// <summary>A vertex for the graphics card. content/shaders/interface.vert explains its values.</summary>
    [StructLayout(LayoutKind.Sequential)]
    record struct Corner(Vector2 Position, Vector2 Inside, Vector2 HalfSize, Vector4 Shape, uint Top, uint Bottom, uint Line);

    const int MostCorners = 36000;
    const float Plate = 0, Glyph = 1, Image = 2, Circle = 3;

    readonly GpuProgram _program = new("interface"), _washProgram = new("wash");
    readonly LetterAtlas _letters;
    readonly IconAtlas _icons = new();
    readonly Corner[] _corners = new Corner[MostCorners];
    readonly List<Batch> _batches = [];
    readonly Action<Rect> _drawBatches;
    StillLayer? _layer;
    readonly Stack<Matrix3x2> _moves = new();
    readonly Stack<Rect> _clips = new();
    readonly RenderTextures _pictures;
    readonly uint _vertexArray, _buffer;
    uint _images;
    bool _isMoving, _isWash, _isRehearsal;
    Matrix3x2 _move = Matrix3x2.Identity, _matrix = Matrix3x2.Identity, _whole = Matrix3x2.Identity;
    Vector2 _canvas, _screen;
    int _first, _count;

    /// <summary>Triangles that are drawn with one call.</summary>
    /// <param name="Images">The texture that these triangles show, in addition to the texture with the letters.</param>
    /// <param name="IsMoving">True if a camera draws this texture, so that it can change in every frame.</param>
    /// <param name="Clip">The visible area, in pixels from the bottom left corner.</param>
    /// <param name="IsWash">True for large areas of color that lie below everything else.</param>
    readonly record struct Batch(int First, int Count, uint Images, bool IsMoving, bool IsWash, Rect Clip, Vector2 Canvas);

    public CanvasPainter(RenderTextures pictures, LetterAtlas.Made letters)
    {
        _pictures = pictures;
        _letters = new(letters);
        _drawBatches = DrawBatches;
        _images = _icons.Texture;
        _vertexArray = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(_vertexArray);
        _buffer = Rlgl.LoadVertexBuffer(null, MostCorners * sizeof(Corner), true);
        Gl.Attributes(2, 2, 2, 4, Gl.Bytes, Gl.Bytes, Gl.Bytes);
    }

    public Matrix3x2 Matrix
    {
        get => _matrix;
        set => (_matrix, _whole) = (value, value * _move);
    }

    public float Strength { get; set; } = 1;

    /// <summary>Whether parts of the interface that do not change are kept between frames. This is faster without a graphics card.</summary>
    public bool KeepsStill
    {
        get => _layer != null;
        set
        {
            if (value == KeepsStill)
                return;
            _layer?.Dispose();
            _layer = value ? new StillLayer() : null;
        }
    }

    /// <summary>Whether the icons for the menu, for fights and for all open windows are ready.</summary>
    public bool HasIcons => _icons.IsReady;

    /// <summary>Draws one missing icon. Returns false if there is nothing to do.</summary>
    public bool MakeIcon(bool isBusy = false)
    {
        bool made = _icons.Continue(isBusy);
        _images = _icons.Texture;
        return made;
    }

    /// <summary>Whether the interface covers the whole screen, so that the world need not be drawn.</summary>
    public bool HidesWorld { get; private set; }

    /// <summary>Collects the triangles of all canvases. <see cref="Draw"/> then sends them to the graphics card.</summary>
    public void Read(IReadOnlyList<Canvas> canvases, Vector2 screen)
    {
        _screen = screen;
        HidesWorld = false;
        // If a canvas hides others, the canvases below it are not drawn.
        int last = int.MinValue;
        for (int i = 0; i < canvases.Count; i++)
            if (canvases[i].HidesOthers)
                last = Math.Max(last, canvases[i].SortingOrder - 1);
        // Draws the canvases in the order of their SortingOrder.
        while (true)
        {
            int next = int.MaxValue;
            for (int i = 0; i < canvases.Count; i++)
                if (canvases[i].SortingOrder > last)
                    next = Math.Min(next, canvases[i].SortingOrder);
            if (next == int.MaxValue)
                break;
            for (int i = 0; i < canvases.Count; i++)
                if (canvases[i].SortingOrder == next)
                {
                    _canvas = canvases[i].Size;
                    canvases[i].Draw(this);
                }
            last = next;
        }
        Flush();
    }

    public void Box(float x, float y, float width, float height, in Shade shade, float cut, float border, Color line, float soft)
    {
        bool isPlain = cut + border + soft == 0, isOpaque = MathF.Min(shade.Top.A, shade.Bottom.A) * Strength >= 1;
        if (isPlain && isOpaque && FillsScreen(new(x, y), new(x + width, y + height)))
            HideAll();
        Vector2 half = new Vector2(width, height) / 2, outer = half + new Vector2(soft + 2);
        Add(new Vector2(x, y) + half, outer, -outer, outer, half, half, new(Plate, cut, border, soft), shade, line);
    }

    public void Wash(float x, float y, float width, float height, in Shade shade)
    {
        Flush();
        _isWash = KeepsStill;
        Box(x, y, width, height, shade, 0, 0, default, 0);
        Flush();
        _isWash = false;
    }

    public void Ring(float x, float y, float radius, float thickness, Color color, float part)
    {
        Vector2 size = new(radius), outer = new(radius + 2);
        Add(new(x, y), outer, -outer, outer, size, size, new(Circle, part, thickness, 0), color, default);
    }

    public void Icon(string name, float x, float y, float height, Color sign, float part)
    {
        if (!_icons.TryFind(name, out var icon))
            return;
        float halfWidth = height * icon.Aspect / 2;
        var end = icon.High with { X = float.Lerp(icon.Low.X, icon.High.X, part) };
        Add(new(x - halfWidth * (1 - part), y), new(halfWidth * part, height / 2), icon.Low, end, default, default,
            new(Image, 0, 0, 0), Color.White, sign);
    }

    public float AspectOf(string name) => _icons.TryFind(name, out var icon) ? icon.Aspect : 1;

    public void Text(ReadOnlySpan<char> text, float x, float y, float size, in Shade shade, float outline, Color line,
        float spacing, float soft, float lean)
    {
        var upright = _whole;
        if (lean != 0)
            _whole = Matrix3x2.CreateSkew(-lean, 0, new(x, y)) * _whole;
        // Converts the width of the outline to the unit that the shader uses.
        float reach = MathF.Min(0.47f, outline / size / LetterAtlas.Reach / 2);
        // Outlines are drawn first, so that they do not cover neighbouring letters.
        if (reach > 0 && line.A > 0)
            Letters(text, x, y, size, line, new(Glyph, reach, 0, soft), spacing);
        Letters(text, x, y, size, shade, new(Glyph, 0, 0, 0), spacing);
        _whole = upright;
    }

    /// <param name="shape">Four numbers for the shader. They are explained in content/shaders/interface.frag, under "form".</param>
    void Letters(ReadOnlySpan<char> text, float x, float y, float size, in Shade shade, Vector4 shape, float spacing)
    {
        foreach (char character in text)
        {
            ref readonly var letter = ref _letters[character];
            var half = letter.Size * size / 2;
            var middle = new Vector2(x, y - size / 2) + letter.Offset * size + half;
            if (character != ' ')
                Add(middle, half, letter.Part.Low, letter.Part.High, new(0, -0.1f), new(0, 1.1f), shape, shade, default);
            x += letter.Advance * size + spacing;
        }
    }

    public void Picture(RenderTexture source, float width, float height)
    {
        if (_pictures.TextureOf(source) is not (> 0 and var texture))
            return;
        Flush();
        _images = texture;
        _isMoving = source.File.Length == 0;
        if (!_isMoving && Strength >= 1 && FillsScreen(Vector2.Zero, new(width, height)))      // images from files have no transparent parts
            HideAll();
        // Textures that a camera has drawn are upside down, so they are flipped here.
        Add(new(width / 2, height / 2), new(width / 2, height / 2), new(0, 1), new(1, 0), default, default, new(Image, 0, 0, 0), Color.White, default);
        Flush();
        _images = _icons.Texture;
        _isMoving = false;
    }

    public void BeginClip(RectTransform area)
    {
        Flush();
        var rect = area.Rect;
        var (low, high) = (PixelOf(new(rect.X, rect.Y, 0)), PixelOf(new(rect.Right, rect.Top, 0)));
        if (_clips.TryPeek(out var outer))
            (low, high) = (Vector2.Max(low, new(outer.X, outer.Y)), Vector2.Min(high, new(outer.Right, outer.Top)));
        high = Vector2.Max(low, high);
        var clip = new Rect(low.X, low.Y, high.X - low.X, high.Y - low.Y);
        _clips.Push(clip);

        Vector2 PixelOf(Vector3 local)
        {
            var point = area.ToWorldPoint(local);
            var moved = Vector2.Transform(new(point.X, -point.Y), _move);
            return (new Vector2(moved.X, -moved.Y) / _canvas + new Vector2(0.5f)) * _screen;
        }
    }

    public void EndClip()
    {
        Flush();
        _clips.Pop();
    }

    public void BeginMove(Vector3 way, float scale, Vector3 center)
    {
        _moves.Push(_move);
        _move = Matrix3x2.CreateScale(scale, new Vector2(center.X, -center.Y)) * Matrix3x2.CreateTranslation(way.X, -way.Y) * _move;
    }

    public void EndMove() => _move = _moves.Pop();

    public void Dispose()
    {
        _program.Dispose();
        _washProgram.Dispose();
        _layer?.Dispose();
        _icons.Dispose();
    }

    /// <summary>Removes all triangles collected so far, because the next rectangle covers the whole screen.</summary>
    void HideAll()
    {
        HidesWorld = true;
        _batches.Clear();
        _first = _count = 0;
    }

    bool FillsScreen(Vector2 low, Vector2 high)
    {
        (low, high) = (Vector2.Transform(low, _whole), Vector2.Transform(high, _whole));
        Vector2 most = _canvas / 2 - new Vector2(0.1f);
        bool fillsWidth = low.X <= -most.X && high.X >= most.X;
        bool fillsHeight = low.Y <= -most.Y && high.Y >= most.Y;
        if (!fillsWidth || !fillsHeight)
            return false;
        if (!_clips.TryPeek(out var clip))
            return true;
        bool isWidthClipped = clip.X >= 1 || clip.Right <= _screen.X - 1;
        bool isHeightClipped = clip.Y >= 1 || clip.Top <= _screen.Y - 1;
        return !isWidthClipped && !isHeightClipped;
    }

    static void Clip(in Rect area) =>
        Rlgl.Scissor((int)MathF.Round(area.X), (int)MathF.Round(area.Y), (int)MathF.Round(area.Width), (int)MathF.Round(area.Height));

    /// <summary>Adds a rectangle. Parameters that end in Low belong to its top left corner, those that end in High to its bottom right corner.</summary>
    void Add(Vector2 middle, Vector2 half, Vector2 insideLow, Vector2 insideHigh, Vector2 sizeLow, Vector2 sizeHigh,
        Vector4 shape, in Shade shade, Color line)
    {
        if (_count + 6 > MostCorners)
            return;
        uint top = Pack(shade.Top), bottom = Pack(shade.Bottom), border = shape.X == Image ? PackPlain(line) : Pack(line);
        if ((top | bottom | border) >> 24 == 0)
            return;
        var corners = _corners.AsSpan(_count, 6);
        corners[0] = At(0, 0);
        corners[1] = At(1, 0);
        corners[2] = At(1, 1);
        corners[3] = corners[0];
        corners[4] = corners[2];
        corners[5] = At(0, 1);
        _count += 6;

        Corner At(float x, float y)
        {
            var part = new Vector2(x, y);
            return new(Vector2.Transform(middle + half * (part * 2 - Vector2.One), _whole), insideLow + (insideHigh - insideLow) * part,
                sizeLow + (sizeHigh - sizeLow) * part, shape, top, bottom, border);
        }
    }

    uint Pack(Color color) => Palette.Pack(color.R, color.G, color.B, color.A * Strength);

    static uint PackPlain(Color color) => Palette.Pack(color.R, color.G, color.B, color.A);

    /// <summary>Ends the current batch, because what follows needs a draw call of its own.</summary>
    void Flush()
    {
        if (_count > _first)
            _batches.Add(new(_first, _count - _first, _images, _isMoving, _isWash, _clips.TryPeek(out var clip) ? clip : new(0, 0, _screen.X, _screen.Y), _canvas));
        _first = _count;
    }

    /// <summary>Draws the triangles that <see cref="Read"/> has collected.</summary>
    /// <param name="destination">The framebuffer, which must already be bound.</param>
    public void Draw(uint destination)
    {
        if (_isRehearsal)
            Picture(RenderTextures.Nothing, 0, 0);          // draws an empty image, to compile the shaders before a fight
        fixed (void* data = _corners)
            if (_count > 0)
                Rlgl.UpdateVertexBuffer(_buffer, data, _count * sizeof(Corner), 0);
        if (_layer != null)
        {
            Mark(_layer);
            _layer.Renew(_drawBatches);
            Gl.BindFramebuffer(Gl.Framebuffer, destination);
            DrawWashes();
            _layer.Draw();
        }
        else
            DrawBatches(new(0, 0, _screen.X, _screen.Y));
        _batches.Clear();
        _first = _count = 0;
        _isRehearsal = false;
    }

    /// <summary>Reports each rectangle to the layer, which finds out what has changed since the last frame.</summary>
    void Mark(StillLayer layer)
    {
        layer.Begin(_screen);
        foreach (var batch in _batches)
            if (!batch.IsWash)
                Mark(layer, batch);
    }

    void Mark(StillLayer layer, in Batch batch)
    {
        for (int i = batch.First; i < batch.First + batch.Count; i += 6)
        {
            var quad = _corners.AsSpan(i, 6);
            if ((quad[0].Top | quad[0].Bottom | quad[0].Line) >> 24 == 0)
                continue;
            Vector2 a = quad[0].Position, b = quad[1].Position, c = quad[2].Position, d = quad[5].Position;
            var (low, high) = (Vector2.Min(Vector2.Min(a, b), Vector2.Min(c, d)), Vector2.Max(Vector2.Max(a, b), Vector2.Max(c, d)));
            // Positions of vertices are measured downwards from the middle of the canvas, those of pixels upwards from the bottom left corner.
            Vector2 from = (new Vector2(low.X, -high.Y) / batch.Canvas + new Vector2(0.5f)) * _screen;
            Vector2 to = (new Vector2(high.X, -low.Y) / batch.Canvas + new Vector2(0.5f)) * _screen;
            from = Vector2.Max(from, new(batch.Clip.X, batch.Clip.Y));
            to = Vector2.Min(to, new(batch.Clip.Right, batch.Clip.Top));
            layer.Mark(from, to, MemoryMarshal.AsBytes(quad), batch.Images, batch.IsMoving);
        }
    }

    /// <summary>Makes the next frame use every shader of the interface, so that they are compiled before a fight.</summary>
    public void Rehearse() => _isRehearsal = true;

    /// <summary>Draws large areas of color, with a faster shader than the one for boxes.</summary>
    void DrawWashes()
    {
        if (_isRehearsal && _count > 0)
            _batches.Add(new(0, 6, 0, false, IsWash: true, new(0, 0, 1, 1), _canvas));
        if (!_batches.Exists(static batch => batch.IsWash))
            return;
        Gl.BeginFlat();
        Rlgl.EnableScissorTest();
        _washProgram.Use();
        foreach (var batch in _batches)
        {
            if (!batch.IsWash)
                continue;
            Clip(batch.Clip);
            _washProgram.Set("canvas", batch.Canvas);
            Rlgl.EnableVertexArray(_vertexArray);
            Rlgl.DrawVertexArray(batch.First, batch.Count);
        }
        Rlgl.DisableVertexArray();
        Rlgl.DisableScissorTest();
    }

    void DrawBatches(Rect area)
    {
        Gl.BeginFlat();
        Rlgl.EnableScissorTest();
        _program.Use();
        _program.Set("letters", 0);
        _program.Set("icons", 1);
        foreach (var batch in _batches)
        {
            if (batch.IsWash)
                continue;
            Vector2 low = Vector2.Max(new(area.X, area.Y), new(batch.Clip.X, batch.Clip.Y));
            Vector2 high = Vector2.Min(new(area.Right, area.Top), new(batch.Clip.Right, batch.Clip.Top));
            if (low.X >= high.X || low.Y >= high.Y)
                continue;
            Clip(new(low.X, low.Y, high.X - low.X, high.Y - low.Y));
            _program.Set("canvas", batch.Canvas);
            _program.Set("pixelSize", batch.Canvas.Y / _screen.Y);
            Rlgl.ActiveTextureSlot(1);
            Rlgl.EnableTexture(batch.Images);
            Rlgl.ActiveTextureSlot(0);
            Rlgl.EnableTexture(_letters.Texture);
            Rlgl.EnableVertexArray(_vertexArray);
            Rlgl.DrawVertexArray(batch.First, batch.Count);
        }
        Rlgl.DisableVertexArray();
        Rlgl.DisableScissorTest();
    }
}
