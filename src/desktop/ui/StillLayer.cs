// Keeps the interface as an image, for computers without a graphics card. Only the parts that have changed are drawn again.
using Raylib_cs;

namespace Korvel.Desktop;

sealed unsafe class StillLayer : IDisposable
{
    const int Tile = 40, MostQuads = 1200, MostAreas = 8;

    readonly GpuProgram _program = new("layer");
    readonly uint _vertexArray, _buffer;
    readonly Vector2[] _corners = new Vector2[MostQuads * 6];
    readonly List<Rect> _changed = [];
    Vector2 _size;
    uint _texture, _framebuffer;
    ulong[] _before = [], _now = [];
    int _columns, _rows, _frame;

    public StillLayer()
    {
        _vertexArray = Rlgl.LoadVertexArray();
        Rlgl.EnableVertexArray(_vertexArray);
        _buffer = Rlgl.LoadVertexBuffer(null, _corners.Length * sizeof(Vector2), true);
        Gl.Attributes(2);
    }

    public void Begin(Vector2 size)
    {
        if (size != _size)
            Resize(size);
        (_before, _now) = (_now, _before);
        Array.Clear(_now);
        _frame++;
    }

    /// <summary>Remembers what a rectangle of the interface looks like. If this changes in the next frame, the rectangle is drawn again.</summary>
    /// <param name="look">The vertices of the rectangle, with their colors.</param>
    /// <param name="texture">The texture that is visible in this area.</param>
    /// <param name="isMoving">True if the texture may change in every frame.</param>
    public void Mark(Vector2 low, Vector2 high, ReadOnlySpan<byte> look, uint texture, bool isMoving)
    {
        if (low.X >= high.X || low.Y >= high.Y)
            return;
        ulong hash = isMoving ? (ulong)_frame << 32 : texture;
        foreach (ulong part in System.Runtime.InteropServices.MemoryMarshal.Cast<byte, ulong>(look))
            hash = (hash ^ part) * 0x9E3779B97F4A7C15 + (hash >> 29);
        int left = Math.Max(0, (int)low.X / Tile), right = Math.Min(_columns - 1, (int)high.X / Tile);
        int bottom = Math.Max(0, (int)low.Y / Tile), top = Math.Min(_rows - 1, (int)high.Y / Tile);
        for (int row = bottom; row <= top; row++)
            for (int column = left; column <= right; column++)
            {
                ref ulong tile = ref _now[row * _columns + column];
                tile = (tile ^ hash) * 0xD6E8FEB86659FD93 | 1;
            }
    }

    /// <summary>Draws the changed parts of the interface again.</summary>
    public void Renew(Action<Rect> draw)
    {
        FindChanges();
        if (_changed.Count == 0)
            return;
        Gl.BindFramebuffer(Gl.Framebuffer, _framebuffer);
        Rlgl.Viewport(0, 0, (int)_size.X, (int)_size.Y);
        foreach (var area in _changed)
        {
            Rlgl.EnableScissorTest();
            Rlgl.Scissor((int)area.X, (int)area.Y, (int)area.Width, (int)area.Height);
            Rlgl.ClearColor(0, 0, 0, 0);
            Gl.Clear(Gl.ColorBit);
            draw(area);
        }
        Rlgl.DisableScissorTest();
    }

    public void Draw()
    {
        int count = 0;
        for (int row = 0; row < _rows; row++)
            for (int column = 0; column < _columns; column++)
            {
                if (_now[row * _columns + column] == 0 || count + 6 > _corners.Length)
                    continue;
                int first = column;
                while (column + 1 < _columns && _now[row * _columns + column + 1] != 0)
                    column++;
                Vector2 low = new Vector2(first, row) * Tile / _size * 2 - Vector2.One;
                Vector2 high = new Vector2(column + 1, row + 1) * Tile / _size * 2 - Vector2.One;
                ReadOnlySpan<Vector2> triangles = [low, new(high.X, low.Y), high, low, high, new(low.X, high.Y)];
                triangles.CopyTo(_corners.AsSpan(count));
                count += 6;
            }
        Rlgl.Viewport(0, 0, (int)_size.X, (int)_size.Y);
        if (count == 0)
            return;
        Gl.BeginFlat();
        _program.Use();
        Rlgl.ActiveTextureSlot(0);
        Rlgl.EnableTexture(_texture);
        fixed (void* data = _corners)
            Rlgl.UpdateVertexBuffer(_buffer, data, count * sizeof(Vector2), 0);
        Rlgl.EnableVertexArray(_vertexArray);
        Rlgl.DrawVertexArray(0, count);
        Rlgl.DisableVertexArray();
    }

    public void Dispose()
    {
        _program.Dispose();
        Rlgl.UnloadFramebuffer(_framebuffer);
        Rlgl.UnloadTexture(_texture);
        Rlgl.UnloadVertexArray(_vertexArray);
        Rlgl.UnloadVertexBuffer(_buffer);
    }

    /// <summary>Finds all tiles that have changed, and combines those that touch each other into larger areas.</summary>
    void FindChanges()
    {
        _changed.Clear();
        for (int row = 0; row < _rows; row++)
            for (int column = 0; column < _columns; column++)
            {
                if (_now[row * _columns + column] == _before[row * _columns + column])
                    continue;
                int first = column;
                while (column + 1 < _columns && _now[row * _columns + column + 1] != _before[row * _columns + column + 1])
                    column++;
                Join(new(first * Tile, row * Tile, (column + 1 - first) * Tile, Tile));
            }
        while (_changed.Count > MostAreas)
        {
            var last = _changed[^1];
            _changed.RemoveAt(_changed.Count - 1);
            _changed[^1] = Both(_changed[^1], last);
        }
    }

    void Join(Rect area)
    {
        for (int i = _changed.Count - 1; i >= 0; i--)
        {
            var other = _changed[i];
            if (area.X > other.Right || other.X > area.Right || area.Y > other.Top || other.Y > area.Top)
                continue;
            _changed.RemoveAt(i);
            area = Both(area, other);
            i = _changed.Count;         // starts again, because the larger area may touch others
        }
        _changed.Add(area);
    }

    static Rect Both(in Rect a, in Rect b)
    {
        float x = MathF.Min(a.X, b.X), y = MathF.Min(a.Y, b.Y);
        return new(x, y, MathF.Max(a.Right, b.Right) - x, MathF.Max(a.Top, b.Top) - y);
    }

    void Resize(Vector2 size)
    {
        if (_framebuffer != 0)
        {
            Rlgl.UnloadFramebuffer(_framebuffer);
            Rlgl.UnloadTexture(_texture);
        }
        _size = size;
        (_columns, _rows) = (((int)size.X + Tile - 1) / Tile, ((int)size.Y + Tile - 1) / Tile);
        (_before, _now) = (new ulong[_columns * _rows], new ulong[_columns * _rows]);
        Array.Fill(_now, ulong.MaxValue);       // differs from every real value, so all tiles are drawn
        _texture = Rlgl.LoadTexture(null, (int)size.X, (int)size.Y, PixelFormat.UncompressedR8G8B8A8, 1);
        _framebuffer = Rlgl.LoadFramebuffer();
        Rlgl.FramebufferAttach(_framebuffer, _texture, FramebufferAttachType.ColorChannel0, FramebufferAttachTextureType.Texture2D, 0);
    }
}
