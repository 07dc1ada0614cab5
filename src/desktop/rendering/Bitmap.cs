using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>An image in main memory, with one or four bytes per pixel.</summary>
sealed record Bitmap(int Width, int Height, byte[] Pixels)
{
    public static Bitmap Paint(int width, int height, Func<int, int, Vector4> pixel)
    {
        var pixels = new byte[width * height * 4];
        Parallel.For(0, height, LightBaking.Threads.Current, y =>
        {
            var row = pixels.AsSpan(y * width * 4, width * 4);
            for (int x = 0; x < width; x++)
                BitConverter.TryWriteBytes(row[(x * 4)..], Palette.Pack(pixel(x, y)));
        });
        return new(width, height, pixels);
    }

    int Depth => Pixels.Length / (Width * Height);

    /// <summary>Returns the image without the empty rows and columns around its content.</summary>
    public Bitmap Cropped()
    {
        int depth = Depth, left = Width, right = -1, top = Height, bottom = -1;
        for (int i = 0; i < Width * Height; i++)
            if (Pixels[i * depth + depth - 1] > 5)
            {
                (left, right) = (Math.Min(left, i % Width), Math.Max(right, i % Width));
                (top, bottom) = (Math.Min(top, i / Width), Math.Max(bottom, i / Width));
            }
        if (right < 0)
            return new(1, 1, new byte[depth]);
        var cut = new Bitmap(right - left + 1, bottom - top + 1, new byte[(right - left + 1) * (bottom - top + 1) * depth]);
        for (int y = 0; y < cut.Height; y++)
            Pixels.AsSpan(((top + y) * Width + left) * depth, cut.Width * depth).CopyTo(cut.Pixels.AsSpan(y * cut.Width * depth));
        return cut;
    }

    /// <summary>Returns a smaller copy. Each pixel is the average of the area that it covers.</summary>
    public Bitmap Shrunk(int width, int height)
    {
        int depth = Depth;
        var small = new byte[width * height * depth];
        float stepX = (float)Width / width, stepY = (float)Height / height;
        Parallel.For(0, height, y =>
        {
            Span<float> sum = stackalloc float[4];
            for (int x = 0; x < width; x++)
            {
                sum.Clear();
                for (int row = (int)(y * stepY); row < Height && row < (y + 1) * stepY; row++)
                {
                    float tall = MathF.Min((y + 1) * stepY, row + 1) - MathF.Max(y * stepY, row);
                    for (int column = (int)(x * stepX); column < Width && column < (x + 1) * stepX; column++)
                    {
                        float weight = tall * (MathF.Min((x + 1) * stepX, column + 1) - MathF.Max(x * stepX, column));
                        for (int i = 0; i < depth; i++)
                            sum[i] += weight * Pixels[(row * Width + column) * depth + i];
                    }
                }
                for (int i = 0; i < depth; i++)
                    small[(y * width + x) * depth + i] = (byte)Math.Min(255, sum[i] / (stepX * stepY) + 0.5f);
            }
        });
        return new(width, height, small);
    }

    public static Bitmap Read(BinaryReader reader) => new(reader.ReadInt32(), reader.ReadInt32(), reader.ReadArray<byte>());

    public static void Write(BinaryWriter writer, Bitmap bitmap)
    {
        writer.Write(bitmap.Width);
        writer.Write(bitmap.Height);
        writer.WriteArray(bitmap.Pixels);
    }

    public void CopyTo(byte[] larger, int largerWidth, int x, int y)
    {
        int depth = Depth, row = Width * depth;
        for (int i = 0; i < Height; i++)
            Pixels.AsSpan(i * row, row).CopyTo(larger.AsSpan(((y + i) * largerWidth + x) * depth));
    }

    /// <summary>Returns the image with all its mipmaps. This can run on any thread.</summary>
    public Mipmaps WithSmaller()
    {
        int depth = Depth, count = 1 + BitOperations.Log2((uint)Math.Max(Width, Height));
        var all = new byte[Enumerable.Range(0, count).Sum(i => Math.Max(1, Width >> i) * Math.Max(1, Height >> i) * depth)];
        Pixels.CopyTo(all, 0);
        var made = new Mipmaps(Width, Height, count, all, depth == 1);
        for (int level = 1; level < count; level++)
            made.Shrink(level, 0, 0, Width, Height);
        return made;
    }
}

/// <summary>An image and its mipmaps in one array, the largest first. Each is half as wide and high as the one before.</summary>
/// <param name="First">Where the largest image begins in the array.</param>
sealed record Mipmaps(int Width, int Height, int Count, byte[] Pixels, bool IsGray, int First = 0)
{
    /// <summary>Describes a square gray image without its pixels, to reserve memory for a texture that is filled later.</summary>
    public static Mipmaps Gray(int size) => new(size, size, 1 + BitOperations.Log2((uint)size), [0], IsGray: true);

    /// <summary>Returns the same mipmaps without the largest image.</summary>
    public Mipmaps Halved() => new(Width / 2, Height / 2, Count - 1, Pixels, IsGray, First + Width * Height * (IsGray ? 1 : 4));

    /// <param name="isEmpty">True to copy the pixels later, with <see cref="Fill"/>.</param>
    public unsafe uint Upload(int wrap, bool isEmpty = false)
    {
        uint texture;
        Gl.GenTextures(1, &texture);
        Gl.BindTexture(Gl.Texture2D, texture);
        // The number of mipmaps must be set first. Otherwise the driver reserves memory twice.
        Gl.TexParameteri(Gl.Texture2D, Gl.LastLevel, Count - 1);
        fixed (byte* data = &Pixels[First])
            for (int level = 0, from = 0; level < Count; level++)
            {
                int width = Math.Max(1, Width >> level), height = Math.Max(1, Height >> level);
                Gl.TexImage2D(Gl.Texture2D, level, (int)(IsGray ? Gl.R8 : Gl.Rgba8), width, height, 0, IsGray ? Gl.Red : Gl.Rgba, Gl.UnsignedByte, isEmpty ? null : data + from);
                from += width * height * (IsGray ? 1 : 4);
            }
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MIN_FILTER, Rlgl.TEXTURE_FILTER_MIP_LINEAR);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_MAG_FILTER, Rlgl.TEXTURE_FILTER_LINEAR);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_WRAP_S, wrap);
        Rlgl.TextureParameters(texture, Rlgl.TEXTURE_WRAP_T, wrap);
        return texture;
    }

    /// <summary>Calculates a rectangle of a mipmap from the next larger one. The rectangle is measured in pixels of the smaller mipmap.</summary>
    public void Shrink(int level, int left, int top, int right, int bottom)
    {
        int depth = IsGray ? 1 : 4, first = First;
        for (int i = 0; i < level - 1; i++)
            first += Math.Max(1, Width >> i) * Math.Max(1, Height >> i) * depth;
        int above = Math.Max(1, Width >> (level - 1)) * depth, to = first + above * Math.Max(1, Height >> (level - 1)), width = Math.Max(1, Width >> level);
        int next = Width >> level > 0 ? depth : 0, below = Height >> level > 0 ? above : 0;
        var all = Pixels;
        for (int y = top; y < Math.Min(bottom, Math.Max(1, Height >> level)); y++)
            for (int x = left; x < Math.Min(right, width); x++)
                for (int part = 0; part < depth; part++)
                {
                    int at = first + y * 2 * above + x * 2 * depth + part;
                    all[to + (y * width + x) * depth + part] = (byte)((all[at] + all[at + next] + all[at + below] + all[at + next + below] + 2) / 4);
                }
    }

    /// <summary>Copies a small image into this one and its mipmaps. Then copies the changed part to a texture.</summary>
    /// <param name="largest">The largest mipmap in the texture: 0 is the full size, 1 is half of it.</param>
    public void Put(Bitmap picture, int x, int y, uint texture, int largest)
    {
        picture.CopyTo(Pixels, Width, x, y);
        for (int level = 0, from = First; level < Count; level++)
        {
            int width = Math.Max(1, Width >> level), height = Math.Max(1, Height >> level);
            int left = x >> level, top = y >> level, right = Math.Min(width, (x + picture.Width - 1 >> level) + 1), bottom = Math.Min(height, (y + picture.Height - 1 >> level) + 1);
            if (level > 0)
                Shrink(level, left, top, right, bottom);
            if (level >= largest && left < right && top < bottom)
                Copy(texture, level - largest, left, top, right - left, bottom - top, from, width);
            from += width * height * (IsGray ? 1 : 4);
        }
    }

    /// <summary>Copies the pixels to a texture in small steps, so that the caller can spread them over several frames.</summary>
    public IEnumerable<bool> Fill(uint texture)
    {
        for (int level = 0, from = First; level < Count; level++)
        {
            int width = Math.Max(1, Width >> level), height = Math.Max(1, Height >> level), row = width * (IsGray ? 1 : 4);
            int most = Math.Max(1, PieceWork.Piece / row);
            for (int y = 0; y < height; y += most)
            {
                Copy(texture, level, 0, y, width, Math.Min(most, height - y), from, width);
                if (height > most)
                    yield return true;
            }
            from += height * row;
        }
    }

    /// <summary>Copies a rectangle of one mipmap to the texture.</summary>
    /// <param name="from">Where this mipmap begins in the array of pixels.</param>
    unsafe void Copy(uint texture, int level, int x, int y, int width, int height, int from, int levelWidth)
    {
        int depth = IsGray ? 1 : 4;
        var pixels = Pixels.AsSpan(from + (y * levelWidth + x) * depth);
        if (width < levelWidth)
        {
            var part = new byte[width * height * depth];
            for (int i = 0; i < height; i++)
                pixels.Slice(i * levelWidth * depth, width * depth).CopyTo(part.AsSpan(i * width * depth));
            pixels = part;
        }
        Gl.BindTexture(Gl.Texture2D, texture);
        fixed (void* data = pixels)
            Gl.TexSubImage2D(Gl.Texture2D, level, x, y, width, height, IsGray ? Gl.Red : Gl.Rgba, Gl.UnsignedByte, data);
        Gl.BindTexture(Gl.Texture2D, 0);
    }
}
