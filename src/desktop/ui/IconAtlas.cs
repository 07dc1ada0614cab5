// Icons are the game's own shapes, drawn once by the world's painter in a small studio. Signs (pause, plus, lock) are shapes
// too; the interface takes only their outline. content/icons.txt says from where each is seen; the game begins when those of
// that file are there, and others that come later are in content/icons.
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
    const int Pixels = 640;     // each icon is drawn large, cropped and made smaller, so that its edges are smooth
    const int Widest = 560, Size = 3328;
    const int Large = 400;      // what is to be larger than this is drawn twice as large, and is as wide as it says
    const int MillisecondsBetweenLooks = 100;
    const int PiecesWhileLoading = 8;   // are copied in each frame behind the first loading screen, and one later
    const int SmallScreen = 700;        // shows each icon at half of its width or less; without a graphics card 50 MB take long to come
    const float FieldOfView = 8.4f, Distance = 7.2f;
    static readonly Matrix4x4 Mirror = Matrix4x4.CreateScale(1, 1, -1);

    /// <param name="Picture">As the graphics card takes it.</param>
    sealed record Atlas(string[] Names, TexturePart[] Parts, Mipmaps Picture);

    readonly Dictionary<string, TexturePart> _parts = [];

    /// <summary>Pictures that open windows have and that are still to be drawn, the first one next.</summary>
    volatile string[] _wanted = [];
    readonly DiskCache.Entry _kept;
    readonly CancellationTokenSource _end = new();
    IEnumerator<bool>? _drawing;
    long _looked;
    AtlasPacker _packer = null!;
    Task _keeping = Task.CompletedTask;
    int _keptCount;

    /// <summary>Of the sizes of the picture, the number of the largest one that the texture has.</summary>
    int _largest;

    public IconAtlas()
    {
        _kept = DiskCache.Find("icons",
            [$"{Size}", .. DiskCache.Table("icons"), .. DiskCache.Table("figures"), .. DiskCache.Table("poses"), "@shaders/world.frag", "@shaders/world.vert", .. DiskCache.ShapeTables]);
        _drawing = Draw(Task.Run(() => _kept.TryRead(Read, out var atlas) ? Ready(atlas) : null)).GetEnumerator();
    }

    /// <summary>The texture with all icons; 0 until it is there.</summary>
    public uint Texture { get; private set; }

    /// <summary>Whether those are there that the menu and a fight need, and all that open windows show.</summary>
    public bool IsReady => Texture != 0 && _wanted.Length == 0;

    public bool TryFind(string name, out TexturePart part)
    {
        part = default;
        return Texture != 0 && _parts.TryGetValue(name, out part);
    }

    /// <summary>
    /// At the first start they are drawn while the loading screen is seen, at most one a frame; this draws the next one. False when
    /// none is left. It must not be called while a picture is being drawn.
    /// </summary>
    /// <param name="isBusy">Only what a window shows is drawn: a fight needs the processors itself, and so does a menu that comes.</param>
    public bool Continue(bool isBusy)
    {
        if (_drawing == null)
            return false;
        if (Environment.TickCount64 - _looked >= MillisecondsBetweenLooks)
            (_looked, _wanted) = (Environment.TickCount64, FindWanted());
        if (isBusy && IsReady)
        {
            Keep();
            return false;
        }
        if (!_drawing.MoveNext())
            (_drawing, _wanted) = (null, []);
        return true;
    }

    /// <summary>Whoever still makes shapes for icons would wait for ever until they are drawn.</summary>
    public void Dispose()
    {
        _end.Cancel();
        _drawing?.Dispose();
    }

    /// <summary>Windows count also while a loading screen hides them. What was not wanted a moment ago belongs to the latest one, and comes first.</summary>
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

    IEnumerable<bool> Draw(Task<Atlas?> reading)
    {
        while (!reading.IsCompleted)
            yield return true;
        TableLine[] lines = [.. Tables.Read("icons").Below];
        Mipmaps? whole = null;
        if (reading.Result is { } kept)
        {
            // Memory for so large a texture takes long: it is asked for when the start waits anyway.
            while (Loader.Instance.IsAlive() && G.ECS == null)
                yield return true;
            for (int i = 0; i < kept.Names.Length; i++)
                _parts[kept.Names[i]] = kept.Parts[i];
            foreach (bool piece in Upload(whole = kept.Picture))
                yield return piece;
            if (_parts.Count == lines.Length)
                yield break;
            _keptCount = _parts.Count;
            yield return true;          // all that follows can wait until the menu is seen
        }
        _packer = whole == null ? new(Size, 4) : new(Size, 4, whole.Pixels, _parts.Values);
        var day = new DaylightTable("icons");
        using var painter = new WorldPainter(Quality.Levels[0]);
        using var usual = new Target(new(Pixels), 0);
        using var large = new Target(new(Pixels * 2), 0);
        var drawList = new DrawList();
        string[] first = [.. Tables.ReadFile(Tables.Files("icons").First()).Below.Select(static line => line.Word)];
        var (shapes, shaping) = Shapes([.. lines.Where(line => !_parts.ContainsKey(line.Word))], _end.Token);
        while (_parts.Count < lines.Length)
        {
            (TableLine Line, Mesh Shape) next;
            while (!shapes.TryTake(out next))
            {
                if (shaping.IsFaulted)
                    shaping.GetAwaiter().GetResult();       // nobody else would say why the loading screen stands for ever
                yield return true;
            }
            var (line, shape) = next;
            drawList.Clear();
            drawList.SetLight(day, sky: 0);
            drawList.StillShadows++;
            using var mesh = line.TryGet("portrait", out _) ? Portrait(drawList, shape) : Still(drawList, shape);
            bool isLarge = line.Count(0) > Large;
            var target = isLarge && !Gl.IsSoftware ? large : usual;         // there it would take as long as a whole picture of a fight
            painter.Draw(drawList, target.Framebuffer, target.Size);
            var picture = new Bitmap((int)target.Size.X, (int)target.Size.Y, target.Read()).Cropped();
            int width = isLarge ? Math.Min(line.Count(0), picture.Width) : Math.Min(Widest, line.Count(0) * picture.Width / picture.Height);
            picture = picture.Shrunk(Math.Max(1, width), Math.Max(1, width * picture.Height / picture.Width));
            var part = _parts[line.Word] = _packer.Add(picture);
            whole?.Put(picture, (int)MathF.Round(part.Low.X * Size), (int)MathF.Round(part.Low.Y * Size), Texture, _largest);
            yield return true;
            if (whole != null || _parts.Count < lines.Length && !first.Concat(_wanted).All(_parts.ContainsKey))
                continue;
            var making = Task.Run(_packer.Picture.WithSmaller);
            while (!making.IsCompleted)
                yield return true;
            foreach (bool piece in Upload(whole = making.Result))
                yield return piece;
            Keep();
        }
        Keep();
    }

    /// <summary>Also while some are missing: whoever closes the game soon finds the others at the next start, and the menu opens at once.</summary>
    void Keep()
    {
        if (_keptCount == _parts.Count)
            return;
        _keptCount = _parts.Count;
        var picture = _packer.Picture with { Pixels = [.. _packer.Picture.Pixels] };        // more is drawn into that one meanwhile
        var atlas = (_parts.Keys.ToArray(), _parts.Values.ToArray(), picture);
        _keeping = _keeping.ContinueWith(_ => _kept.Keep(atlas, Write), TaskScheduler.Default);
    }

    /// <summary>Shapes and their light are made on another thread, in a host of its own, a little ahead of the drawing.</summary>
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

    /// <summary>Head and shoulders of a figure; the lower edge of the picture cuts it off.</summary>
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
