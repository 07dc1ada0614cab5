// Draws the icons of the interface. Each is a 3D shape from content/icons.txt or content/icons, which is drawn once and then kept in a texture.
using System.Collections.Concurrent;
using Korvel.Engine.Animation;
using Korvel.Engine.Shapes;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;
using Image = Korvel.Engine.Image;

namespace Korvel.Desktop;

sealed class IconAtlas : IDisposable
{
    /// <summary>Width and height in pixels with which an icon is drawn, before it is made smaller.</summary>
    const int Pixels = 640;

    /// <summary>Largest width of an icon in the texture, in pixels.</summary>
    const int Widest = 560;

    /// <summary>Width and height of the texture with all icons, in pixels.</summary>
    const int Size = 3328;

    /// <summary>In content/icons.txt, the size of an icon is its height in pixels. A size above this limit is the width instead.</summary>
    const int LargestHeight = 400;

    /// <summary>Milliseconds between two searches for missing icons in the open windows.</summary>
    const int MillisecondsBetweenLooks = 100;

    /// <summary>Pieces of the texture that are copied to the graphics card per frame during the first loading screen.</summary>
    const int PiecesWhileLoading = 8;

    /// <summary>Screen width in pixels below which icons have half the resolution, on computers without a graphics card.</summary>
    const int SmallScreen = 700;
    const float FieldOfView = 8.4f, Distance = 7.2f;
    static readonly Matrix4x4 Mirror = Matrix4x4.CreateScale(1, 1, -1);

    sealed record Atlas(string[] Names, TexturePart[] Parts, Mipmaps Picture);

    readonly Dictionary<string, TexturePart> _parts = [];

    /// <summary>Names of the icons that are still missing in open windows. The first one is drawn next.</summary>
    volatile string[] _wanted = [];

    readonly DiskCache.Entry _kept;
    readonly CancellationTokenSource _end = new();
    IEnumerator<bool>? _drawing;
    long _looked;
    AtlasPacker _packer = null!;
    Task _keeping = Task.CompletedTask;
    int _keptCount;

    /// <summary>Number of the largest mipmap on the graphics card: 0 has the full resolution, 1 has half the resolution.</summary>
    int _largest;

    public IconAtlas()
    {
        _kept = DiskCache.Find("icons",
            [$"{Size}", .. DiskCache.Table("icons"), .. DiskCache.Table("figures"), .. DiskCache.Table("poses"), "@shaders/world.frag", "@shaders/world.vert", .. DiskCache.ShapeTables]);
        _drawing = Draw(Task.Run(() => _kept.TryRead(Read, out var atlas) ? Ready(atlas) : null)).GetEnumerator();
    }

    /// <summary>The texture with all icons, or 0 until it is ready.</summary>
    public uint Texture { get; private set; }

    /// <summary>Whether the icons for the menu, for fights and for all open windows are ready.</summary>
    public bool IsReady => Texture != 0 && _wanted.Length == 0;

    public bool TryFind(string name, out TexturePart part)
    {
        part = default;
        return Texture != 0 && _parts.TryGetValue(name, out part);
    }

    /// <summary>Draws the next missing icon. Must not be called while a frame is being drawn. Returns false if there is nothing to do.</summary>
    /// <param name="isBusy">True to draw only icons that an open window shows.</param>
    public bool Continue(bool isBusy)
    {
        if (_drawing == null)
            return false;
        if (Environment.TickCount64 - _looked >= MillisecondsBetweenLooks)
        {
            _looked = Environment.TickCount64;
            _wanted = FindWanted();
        }
        if (isBusy && IsReady)
        {
            Keep();
            return false;
        }
        if (!_drawing.MoveNext())
        {
            _drawing = null;
            _wanted = [];
        }
        return true;
    }

    /// <summary>Stops the thread that builds the shapes of icons.</summary>
    public void Dispose()
    {
        _end.Cancel();
        _drawing?.Dispose();
    }

    /// <summary>Returns the missing icons of all open windows, beginning with the window that was opened last.</summary>
    string[] FindWanted()
    {
        var images = Host.Current.Store<ActiveList<Canvas>>().All.SelectMany(static canvas => canvas.GetComponentsInChildren<Image>());
        string[] missing = [.. images.Where(static image => image.Sprite.IsAlive()).Select(static image => image.Sprite!.Name).Distinct().Where(name => !_parts.ContainsKey(name))];
        return [.. missing.Except(_wanted), .. _wanted.Intersect(missing)];
    }

    static Atlas Ready((string[] Names, TexturePart[] Parts, Bitmap Picture) atlas) => new(atlas.Names, atlas.Parts, atlas.Picture.WithSmaller());

    IEnumerable<bool> Upload(Mipmaps whole)
    {
        _largest = Gl.IsSoftware && Host.Current.ScreenSize.X < SmallScreen ? 1 : 0;
        var picture = _largest == 1 ? whole.Halved() : whole;
        uint texture = picture.Upload(Rlgl.TEXTURE_WRAP_CLAMP, isEmpty: true);
        int pieces = 0;
        foreach (bool piece in picture.Fill(texture))
            if (!G.MainLoaderIsVisible || ++pieces % PiecesWhileLoading == 0)
                yield return piece;
        Texture = texture;
    }

    static (string[], TexturePart[], Bitmap) Read(BinaryReader reader) =>
        (reader.ReadString().Split(' '), reader.ReadArray<TexturePart>(), Bitmap.Read(reader));

    static void Write(BinaryWriter writer, (string[] Names, TexturePart[] Parts, Bitmap Picture) atlas)
    {
        writer.Write(string.Join(' ', atlas.Names));
        writer.WriteArray(atlas.Parts);
        Bitmap.Write(writer, atlas.Picture);
    }

    /// <summary>Loads the icons from disk, then draws the missing ones. Works in small steps, so that the caller can spread them over several frames.</summary>
    IEnumerable<bool> Draw(Task<Atlas?> reading)
    {
        while (!reading.IsCompleted)
            yield return true;
        TableLine[] lines = [.. Tables.Read("icons").Below];
        var kept = reading.Result;
        if (kept != null)
        {
            foreach (bool step in Take(kept))
                yield return step;
            if (_parts.Count == lines.Length)
                yield break;
            _keptCount = _parts.Count;
            yield return true;          // pauses, so that the menu can appear before the missing icons are drawn
        }
        foreach (bool step in DrawMissing(lines, kept?.Picture))
            yield return step;
    }

    IEnumerable<bool> Take(Atlas kept)
    {
        // Waits for the game's scene, because reserving memory for the large texture would delay it.
        while (Loader.Instance.IsAlive() && G.ECS == null)
            yield return true;
        for (int i = 0; i < kept.Names.Length; i++)
            _parts[kept.Names[i]] = kept.Parts[i];
        foreach (bool piece in Upload(kept.Picture))
            yield return piece;
    }

    /// <param name="whole">The content of the texture, or null if there is no texture yet.</param>
    IEnumerable<bool> DrawMissing(TableLine[] lines, Mipmaps? whole)
    {
        _packer = whole == null ? new(Size, 4) : new(Size, 4, whole.Pixels, _parts.Values);
        using var studio = new Studio();
        string[] first = [.. Tables.ReadFile(Tables.Files("icons").First()).Below.Select(static line => line.Word)];
        var (shapes, shaping) = Shapes([.. lines.Where(line => !_parts.ContainsKey(line.Word))], _end.Token);
        while (_parts.Count < lines.Length)
        {
            (TableLine Line, Mesh Shape) next;
            while (!shapes.TryTake(out next))
            {
                if (shaping.IsFaulted)
                    shaping.GetAwaiter().GetResult();       // throws the error of the other thread
                yield return true;
            }
            var picture = studio.Draw(next.Line, next.Shape);
            var part = _parts[next.Line.Word] = _packer.Add(picture);
            whole?.Put(picture, (int)MathF.Round(part.Low.X * Size), (int)MathF.Round(part.Low.Y * Size), Texture, _largest);
            yield return true;
            bool isEnough = _parts.Count == lines.Length || first.Concat(_wanted).All(_parts.ContainsKey);
            if (whole != null || !isEnough)
                continue;
            var making = Task.Run(_packer.Picture.WithSmaller);
            while (!making.IsCompleted)
                yield return true;
            whole = making.Result;
            foreach (bool piece in Upload(whole))
                yield return piece;
            Keep();
        }
        Keep();
    }

    /// <summary>Draws one icon at a time, with the same shaders as the world.</summary>
    sealed class Studio : IDisposable
    {
        readonly DaylightTable _day = new("icons");
        readonly WorldPainter _painter = new(Quality.Levels[0]);
        readonly Target _usual = new(new(Pixels), 0), _large = new(new(Pixels * 2), 0);
        readonly DrawList _drawList = new();

        public Bitmap Draw(TableLine line, Mesh shape)
        {
            _drawList.Clear();
            _drawList.SetLight(_day, sky: 0);
            _drawList.StillShadows++;
            using var mesh = line.TryGet("portrait", out _) ? Portrait(_drawList, shape) : Still(_drawList, shape);
            bool isLarge = line.Count(0) > LargestHeight;
            var target = isLarge && !Gl.IsSoftware ? _large : _usual;       // without a graphics card, twice the resolution would take too long
            _painter.Draw(_drawList, target.Framebuffer, target.Size);
            var picture = new Bitmap((int)target.Size.X, (int)target.Size.Y, target.Read()).Cropped();
            int width = isLarge ? Math.Min(line.Count(0), picture.Width) : Math.Min(Widest, line.Count(0) * picture.Width / picture.Height);
            return picture.Shrunk(Math.Max(1, width), Math.Max(1, width * picture.Height / picture.Width));
        }

        public void Dispose()
        {
            _large.Dispose();
            _usual.Dispose();
            _painter.Dispose();
        }
    }

    /// <summary>Saves the icons that are ready, so that the next start need not draw them.</summary>
    void Keep()
    {
        if (_keptCount == _parts.Count)
            return;
        _keptCount = _parts.Count;
        var picture = _packer.Picture with { Pixels = [.. _packer.Picture.Pixels] };        // a copy to save, because more icons are added to the original
        var atlas = (_parts.Keys.ToArray(), _parts.Values.ToArray(), picture);
        _keeping = _keeping.ContinueWith(_ => _kept.Keep(atlas, Write), TaskScheduler.Default);
    }

    /// <summary>Builds the shapes of the icons on another thread.</summary>
    (BlockingCollection<(TableLine Line, Mesh Shape)> Shapes, Task Shaping) Shapes(TableLine[] lines, CancellationToken end)
    {
        var shapes = new BlockingCollection<(TableLine, Mesh)>(2);
        var (content, root) = (Resources.Content, Storage.Current.Root);
        var shaping = Task.Factory.StartNew(() =>
        {
            using var host = new Host(new HostOptions { Content = content, Storage = new Storage(root) });
            host.Store<LightBaking.Threads>().Most = Math.Max(1, Environment.ProcessorCount / 2);
            var day = new DaylightTable("icons");
            var left = lines.ToList();
            while (left.Count > 0)
            {
                var line = _wanted.Select(name => left.Find(line => line.Word == name)).FirstOrDefault(static line => line != null) ?? left[0];
                left.Remove(line);
                shapes.Add((line, line.TryGet("portrait", out var figure) ? FigureMesh.Build(figure) : Still(line, day)), end);
            }
        }, TaskCreationOptions.LongRunning);
        return (shapes, shaping);
    }

    static Mesh Still(TableLine line, DaylightTable day)
    {
        var builder = new MeshBuilder();
        builder.Move(Angles.Turn(line.Number(1)) * Angles.Turn(0, line.Number(2)));
        new ShapeReader(builder).Draw(line.Below);
        var mesh = builder.Build().InWorld();
        LightBaking.Bake(mesh, new RayTree(mesh), day, 32, MathF.Max(mesh.Bounds.Size.X, mesh.Bounds.Size.Y) * 0.6f);
        return mesh;
    }

    static GpuMesh Still(DrawList drawList, Mesh mesh)
    {
        var box = mesh.Bounds;
        Look(drawList, box.Center, MathF.Max(box.Size.X, box.Size.Y));
        var gpu = new GpuMesh(mesh, new Cell(0, mesh.Indices.Length, box.Min, box.Max));
        drawList.World.Add(gpu);
        return gpu;
    }

    /// <summary>Prepares a figure for an icon that shows only its head and shoulders.</summary>
    static GpuMesh Portrait(DrawList drawList, Mesh figure)
    {
        var skeleton = new Skeleton();
        skeleton.Solve(Pose.Read("portrait"));
        var mesh = new GpuMesh(figure);
        var model = drawList.AddModel(mesh);
        model.BoneCount = (int)Bone.Count;
        for (int i = 0; i < model.BoneCount; i++)
            model.Bones[i] = Mirror * skeleton.Bones[i] * Angles.Turn(150) * Mirror;
        Look(drawList, model.Bones[(int)Bone.Head].Translation + new Vector3(0, 0.03f, 0), 0.52f);
        return mesh;
    }

    static void Look(DrawList drawList, Vector3 middle, float size)
    {
        float half = MathF.Tan(FieldOfView / 2 * MathF.PI / 180);
        drawList.View = new(middle - new Vector3(0, 0, size * Distance), Quaternion.Identity, new(half), 0.15f, 420);
        drawList.ToShadow = View.Sunward(drawList.Day.Sun, middle, size);
    }
}
