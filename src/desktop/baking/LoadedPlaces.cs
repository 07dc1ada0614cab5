// The places (scenery from content/places) that can be drawn. Each is built separately for day, evening and other light.
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>The meshes and the texture of a place, in the memory of the graphics card.</summary>
/// <param name="IsAtlasBorrowed">True if another LoadedPlace removes Atlas.</param>
sealed record LoadedPlace(GpuMesh World, GpuMesh Paint, uint Atlas, bool IsAtlasBorrowed = false) : IDisposable
{
    public void Dispose()
    {
        World.Dispose();
        Paint.Dispose();
        if (!IsAtlasBorrowed)
            Rlgl.UnloadTexture(Atlas);
    }
}

/// <param name="later">Builds places that are not needed yet, on its own thread.</param>
/// <param name="sketches">Builds simplified places (<see cref="Place.IsSketch"/>), on its own thread.</param>
sealed class LoadedPlaces(Workshop workshop, Workshop later, Workshop sketches, PieceWork pieces)
{
    readonly record struct Key(Place Place, string Light);

    sealed record Made(GpuMesh.Parts World, GpuMesh.Parts Paint, Mipmaps Atlas);

    readonly Dictionary<Key, LoadedPlace> _loaded = [];

    /// <summary>Old versions of places, shown until the new versions are ready.</summary>
    readonly Dictionary<Key, LoadedPlace> _former = [];

    readonly Dictionary<Key, Task<Made>> _making = [];
    readonly HashSet<Key> _arriving = [];

    /// <summary>Empty vertex buffers for places that are being built. Creating them later could freeze a fight.</summary>
    readonly Dictionary<Key, uint> _reserved = [];

    /// <summary>Empty textures for the <see cref="Markings"/> of places that are being built.</summary>
    readonly Dictionary<Key, uint> _reservedAtlases = [];

    /// <summary>True if <see cref="Find"/> must build a missing place at once instead of returning null.</summary>
    public bool IsPatient { get; set; }

    /// <summary>Whether old versions of some places are still shown.</summary>
    public bool HasFormer => _former.Count > 0;

    /// <summary>Whether places have fewer triangles, for computers without a graphics card. Changing it loads all places again.</summary>
    public bool IsPlain
    {
        get;
        set
        {
            if (value == field)
                return;
            field = value;
            while (pieces.Step())
            {
            }
            KeyValuePair<Key, LoadedPlace>[] seen = [.. _loaded, .. _former];
            _loaded.Clear();
            _former.Clear();
            Tidy(new PlaceList());
            foreach (var (key, place) in seen)
                _former[key] = place;
        }
    }

    /// <summary>Returns a place with the requested light. Until it is ready, returns the same place with different light, or null.</summary>
    /// <param name="isWaitedFor">True if the game cannot go on without this place.</param>
    public LoadedPlace? Find(Place place, string light, bool isWaitedFor = false)
    {
        var key = new Key(place, light);
        if (_loaded.TryGetValue(key, out var loaded))
            return loaded;
        if (IsPatient)
        {
            var made = Prepare(PlaceModel.Get(OrderOf(place, light, IsPlain)));
            return Take(key, new(new(made.World), new(made.Paint), made.Atlas.Upload(Rlgl.TEXTURE_WRAP_CLAMP)));
        }
        bool isNew = !_making.ContainsKey(key);
        if (isNew)
            _making[key] = Make(place, light, isWaitedFor);
        foreach (var (other, its) in _loaded)
            if (ReferenceEquals(other.Place, place))
            {
                if (isNew)
                    _reserved[key] = its.World.Reserve();
                return its;
            }
        if (isNew)
            pieces.Add(ReserveAtlas(key));
        return FormerOf(key);
    }

    Task<Made> Make(Place place, string light, bool isWaitedFor)
    {
        var order = OrderOf(place, light, IsPlain);
        if (place.IsSketch)
            return sketches.Make(() => Prepare(PlaceModel.Sketch(order)), isWaitedFor);
        var builder = isWaitedFor ? workshop : later;
        return builder.Make(() => Prepare(PlaceModel.Get(order)), isWaitedFor);
    }

    /// <summary>When a place has been built, queues it for copying to the graphics card. Must be called once per frame.</summary>
    public void Step()
    {
        foreach (var (key, making) in _making)
            if (making.IsCompleted && _arriving.Add(key))
                pieces.Add(Finish(key, making.Result));
    }

    /// <summary>Removes places that are neither visible nor needed soon. Returns whether there were any.</summary>
    public bool Tidy(PlaceList list)
    {
        int before = _loaded.Count;
        foreach (var (key, loaded) in _loaded)
            if (!IsWanted(key.Place, list))
            {
                loaded.Dispose();
                key.Place.IsReady = false;
                _loaded.Remove(key);
            }
        foreach (var key in _former.Keys)
            if (!IsWanted(key.Place, list))
            {
                Forget(key.Place);
                key.Place.IsReady = false;
            }
        foreach (var key in _making.Keys)
            if (!IsWanted(key.Place, list) && !_arriving.Contains(key))
                _making.Remove(key);
        foreach (var (key, vertices) in _reserved)
            if (!_making.ContainsKey(key))
            {
                Rlgl.UnloadVertexBuffer(vertices);
                _reserved.Remove(key);
            }
        foreach (var (key, atlas) in _reservedAtlases)
            if (!_making.ContainsKey(key))
            {
                Rlgl.UnloadTexture(atlas);
                _reservedAtlases.Remove(key);
            }
        return _loaded.Count < before;
    }

    LoadedPlace? FormerOf(Key wanted)
    {
        if (_former.TryGetValue(wanted, out var same))
            return same;
        foreach (var (key, place) in _former)
            if (ReferenceEquals(key.Place, wanted.Place))
                return place;
        return null;
    }

    /// <summary>Removes all old versions of a place.</summary>
    void Forget(Place place)
    {
        foreach (var (key, former) in _former)
            if (ReferenceEquals(key.Place, place))
            {
                former.Dispose();
                _former.Remove(key);
            }
    }

    static bool IsWanted(Place place, PlaceList list)
    {
        for (int i = 0; i < list.Places.Count; i++)
            if (ReferenceEquals(list.Places[i], place))
                return true;
        return list.UpcomingPlaces.Contains(place);
    }

    public static PlaceOrder OrderOf(Place place, string light, bool isPlain) =>
        new(place.File, light, place.Grain, place.Reach, place.Cells, DrawListBuilder.FrameOf(place.Transform), isPlain);

    static Made Prepare(PlaceModel model) =>
        new(GpuMesh.OfPlace(model.World, model.Cells), GpuMesh.OfPlace(model.Paint, []), model.PaintAtlas.WithSmaller());

    IEnumerable<bool> Finish(Key key, Made made)
    {
        var (world, paint) = (new GpuMesh(made.World, isEmpty: true), new GpuMesh(made.Paint, isEmpty: true));
        _reserved.Remove(key, out uint reserved);
        foreach (bool piece in world.Fill(made.World.Mesh, reserved).Concat(paint.Fill(made.Paint.Mesh)))
            yield return piece;
        // If this place is already loaded with different light, its texture is used again.
        uint atlas = AtlasOf(key.Place);
        bool isBorrowed = atlas != 0;
        if (!isBorrowed)
        {
            if (!_reservedAtlases.Remove(key, out atlas))
                atlas = made.Atlas.Upload(Rlgl.TEXTURE_WRAP_CLAMP, isEmpty: true);
            foreach (bool piece in made.Atlas.Fill(atlas))
                yield return piece;
        }
        _making.Remove(key);
        _arriving.Remove(key);
        Take(key, new(world, paint, atlas, isBorrowed));
    }

    IEnumerable<bool> ReserveAtlas(Key key)
    {
        _reservedAtlases[key] = Mipmaps.Gray(Markings.AtlasSize).Upload(Rlgl.TEXTURE_WRAP_CLAMP, isEmpty: true);
        yield return true;
    }

    uint AtlasOf(Place place)
    {
        foreach (var (key, loaded) in _loaded)
            if (ReferenceEquals(key.Place, place))
                return loaded.Atlas;
        return 0;
    }

    LoadedPlace Take(Key key, LoadedPlace place)
    {
        key.Place.IsReady |= key.Light == key.Place.Light;
        Forget(key.Place);
        return _loaded[key] = place;
    }
}
