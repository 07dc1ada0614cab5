// The OpenGL functions that raylib's own layer (Rlgl) lacks. Raylib exports each of them as a pointer named glad_gl...
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Korvel.Desktop;

static unsafe class Gl
{
    public const uint Triangles = 4, UnsignedInt = 0x1405, DepthBit = 0x100, ColorBit = 0x4000;
    public const uint Nearest = 0x2600, Linear = 0x2601, PolygonOffsetFill = 0x8037, RendererName = 0x1F01;
    public const uint Renderbuffer = 0x8D41, Rgba8 = 0x8058, Depth24Stencil8 = 0x88F0;
    public const uint MaxSamples = 0x8D57, NoBuffer = 0;
    public const uint Framebuffer = 0x8D40, ReadFramebuffer = 0x8CA8, DrawFramebuffer = 0x8CA9;
    public const uint ColorAttachment = 0x8CE0, DepthStencilAttachment = 0x821A;
    public const uint Texture2D = 0x0DE1, CompareMode = 0x884C, Rgba = 0x1908, Red = 0x1903, R8 = 0x8229, UnsignedByte = 0x1401, LastLevel = 0x813D;
    public const uint StencilTest = 0x0B90, StencilBit = 0x400, Always = 0x0207, Equal = 0x0202, NotEqual = 0x0205, Keep = 0x1E00, Replace = 0x1E01;

    public const uint NotBehind = 0x0203;       // depth test: draws only what is not behind the existing pixels
    public const uint Behind = 0x0204;          // depth test: draws only what is behind the existing pixels
    public const int CompareToTexture = 0x884E;

#pragma warning disable CS0649 // Load fills these fields
    public static delegate* unmanaged<uint, int, uint, void*, void> DrawElements;
    public static delegate* unmanaged<uint, void> Enable, Disable;
    public static delegate* unmanaged<float, float, void> PolygonOffset;
    public static delegate* unmanaged<int, uint*, void> GenRenderbuffers, DeleteRenderbuffers, GenTextures;
    public static delegate* unmanaged<uint, uint, void> BindRenderbuffer, BindFramebuffer, BindTexture;
    public static delegate* unmanaged<uint, uint, int, void> TexParameteri;
    public static delegate* unmanaged<uint, int, int, int, int, int, uint, uint, void*, void> TexImage2D, TexSubImage2D;
    public static delegate* unmanaged<uint, int, uint, int, int, void> RenderbufferStorageMultisample;
    public static delegate* unmanaged<uint, uint, uint, uint, void> FramebufferRenderbuffer;
    public static delegate* unmanaged<int, int, int, int, int, int, int, int, uint, uint, void> BlitFramebuffer;
    public static delegate* unmanaged<int, int, int, int, uint, uint, void*, void> ReadPixels;
    public static delegate* unmanaged<uint, byte*> GetString;
    public static delegate* unmanaged<void> Finish;
    public static delegate* unmanaged<uint, void> Clear, DepthFunc, DrawBuffer, ReadBuffer;
    public static delegate* unmanaged<uint, int*, void> GetIntegerv;
    public static delegate* unmanaged<uint, int, uint, void> StencilFunc;
    public static delegate* unmanaged<uint, uint, uint, void> StencilOp;
    public static delegate* unmanaged<byte, byte, byte, byte, void> ColorMask;
#pragma warning restore CS0649

    /// <summary>Loads the OpenGL functions. Must be called after the window has been opened.</summary>
    public static void Load()
    {
        nint library = NativeLibrary.Load("raylib", typeof(Raylib).Assembly, null);
        foreach (var field in typeof(Gl).GetFields().Where(field => !field.IsLiteral))
            field.SetValue(null, *(nint*)NativeLibrary.GetExport(library, "glad_gl" + field.Name));
    }

    /// <summary>Prepares for drawing the interface. Colors must already be multiplied by their alpha.</summary>
    public static void BeginFlat()
    {
        Rlgl.EnableColorBlend();
        Rlgl.SetBlendMode(BlendMode.AlphaPremultiply);
        Rlgl.DisableBackfaceCulling();
        Rlgl.DisableDepthTest();
    }

    public static void ClearStencil() => Clear(StencilBit);

    /// <summary>Tells <see cref="Attributes"/> that a field consists of four bytes. The shader reads them as numbers from 0 to 1.</summary>
    public const int Bytes = 0;

    /// <summary>Tells OpenGL which fields each vertex in the current buffer has.</summary>
    /// <param name="fields">For each field the number of its floats, or <see cref="Bytes"/>.</param>
    public static void Attributes(params ReadOnlySpan<int> fields)
    {
        int size = 0, offset = 0;
        foreach (int field in fields)
            size += Size(field);
        for (int i = 0; i < fields.Length; i++)
        {
            bool bytes = fields[i] == Bytes;
            Rlgl.EnableVertexAttribute((uint)i);
            Rlgl.SetVertexAttribute((uint)i, bytes ? 4 : fields[i], bytes ? Rlgl.UNSIGNED_BYTE : Rlgl.FLOAT, bytes, size, offset);
            offset += Size(fields[i]);
        }
        Rlgl.DisableVertexArray();

        static int Size(int field) => Math.Max(field, 1) * sizeof(float);
    }

    /// <summary>Copies one framebuffer to another, and scales the image if their sizes differ.</summary>
    public static void Copy(uint from, Vector2 fromSize, uint to, Vector2 toSize, uint what)
    {
        BindFramebuffer(ReadFramebuffer, from);
        BindFramebuffer(DrawFramebuffer, to);
        uint filter = fromSize == toSize ? Nearest : Linear;
        BlitFramebuffer(0, 0, (int)fromSize.X, (int)fromSize.Y, 0, 0, (int)toSize.X, (int)toSize.Y, what, filter);
    }

    /// <summary>The name of the graphics card, or of the software that replaces it.</summary>
    public static string Renderer => Marshal.PtrToStringAnsi((nint)GetString(RendererName)) ?? "";

    /// <summary>Returns "wanted" if the graphics card can draw with this number of samples per pixel. Otherwise returns 0.</summary>
    public static int SamplesOf(int wanted)
    {
        int most = 0;
        GetIntegerv(MaxSamples, &most);
        return wanted <= most ? wanted : 0;
    }

    /// <summary>Whether the processor does the drawing, because there is no graphics card.</summary>
    public static bool IsSoftware => Renderer.Contains("llvmpipe", StringComparison.Ordinal);
}

/// <summary>A framebuffer to draw on instead of the window.</summary>
sealed unsafe class Target : IDisposable
{
    readonly uint _color, _depth;       // _color is a texture if each pixel has one sample, otherwise a renderbuffer

    public Target(Vector2 size, int samples)
    {
        Size = size;
        Framebuffer = Rlgl.LoadFramebuffer();
        Gl.BindFramebuffer(Gl.Framebuffer, Framebuffer);
        _depth = Attach(Gl.Depth24Stencil8, Gl.DepthStencilAttachment);
        _color = samples > 0 ? Attach(Gl.Rgba8, Gl.ColorAttachment) : Texture = AttachTexture();
        Gl.BindFramebuffer(Gl.Framebuffer, 0);

        uint Attach(uint format, uint attachment)
        {
            uint buffer;
            Gl.GenRenderbuffers(1, &buffer);
            Gl.BindRenderbuffer(Gl.Renderbuffer, buffer);
            Gl.RenderbufferStorageMultisample(Gl.Renderbuffer, samples, format, (int)size.X, (int)size.Y);
            Gl.FramebufferRenderbuffer(Gl.Framebuffer, attachment, Gl.Renderbuffer, buffer);
            return buffer;
        }

        uint AttachTexture()
        {
            uint texture = Rlgl.LoadTexture(null, (int)size.X, (int)size.Y, PixelFormat.UncompressedR8G8B8A8, 1);
            foreach (int filter in (int[])[Rlgl.TEXTURE_MIN_FILTER, Rlgl.TEXTURE_MAG_FILTER])
                Rlgl.TextureParameters(texture, filter, Rlgl.TEXTURE_FILTER_LINEAR);
            foreach (int wrap in (int[])[Rlgl.TEXTURE_WRAP_S, Rlgl.TEXTURE_WRAP_T])
                Rlgl.TextureParameters(texture, wrap, Rlgl.TEXTURE_WRAP_CLAMP);
            Rlgl.FramebufferAttach(Framebuffer, texture, FramebufferAttachType.ColorChannel0, FramebufferAttachTextureType.Texture2D, 0);
            return texture;
        }
    }

    public uint Framebuffer { get; }

    /// <summary>The texture that contains what was drawn, or 0 if there are several samples per pixel.</summary>
    public uint Texture { get; }

    public Vector2 Size { get; }

    /// <summary>Returns the pixels, four bytes each, beginning with the top row. Works only if the framebuffer has one sample per pixel.</summary>
    public byte[] Read()
    {
        int width = (int)Size.X, height = (int)Size.Y, row = width * 4;
        var pixels = new byte[row * height];
        var turned = new byte[row * height];
        Gl.BindFramebuffer(Gl.Framebuffer, Framebuffer);
        fixed (void* data = pixels)
            Gl.ReadPixels(0, 0, width, height, Gl.Rgba, Gl.UnsignedByte, data);
        for (int y = 0; y < height; y++)
            pixels.AsSpan(y * row, row).CopyTo(turned.AsSpan((height - 1 - y) * row));
        return turned;
    }

    public void Dispose()
    {
        uint color = _color, depth = _depth;
        Rlgl.UnloadFramebuffer(Framebuffer);
        if (Texture > 0)
            Rlgl.UnloadTexture(Texture);
        else
            Gl.DeleteRenderbuffers(1, &color);
        Gl.DeleteRenderbuffers(1, &depth);
    }
}
