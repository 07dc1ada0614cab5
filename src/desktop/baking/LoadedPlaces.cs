// The places that can be drawn, each in all the lights that it is seen in. Reading the tables and baking the light happen beside the
// running game. Only the last step needs the graphics card; it is cut into pieces of a frame each.
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>What <see cref="DrawListBuilder"/> needs to draw a place.</summary>
/// <param name="IsAtlasBorrowed">It belongs to the same place in another light, which goes at the same time.</param>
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

/// <param name="later">Makes what nobody waits for: a level that is begun must not wait for the place of the next video.</param>
/// <param name="sketches">Makes sketches, which do not wait for whole places.</param>
sealed class LoadedPlaces(Workshop workshop, Workshop later, Workshop sketches, PieceWork pieces)
{
    readonly record struct Key(Place Place, string Light);

    sealed record Made(GpuMesh.Parts World, GpuMesh.Parts Paint, Mipmaps Atlas);

    readonly Dictionary<Key, LoadedPlace> _loaded = [];
    /// <summary>As places were before <see cref="IsPlain"/> changed: each is seen so until it is made anew in one light.</summary>
    readonly Dictionary<Key, LoadedPlace> _former = [];

    readonly Dictionary<Key, Task<Made>> _making = [];
    readonly HashSet<Key> _arriving = [];

    /// <summary>Memory for other lights of what is seen: it is asked for while the loading screen still stands, and not in the fight.</summary>
    readonly Dictionary<Key, uint> _reserved = [];

    /// <summary>The same for what is painted in places that come later.</summary>
    readonly Dictionary<Key, uint> _reservedAtlases = [];

    /// <summary>Whoever waits gets all at once.</summary>
    public bool IsPatient { get; set; }

    /// <summary>Some places are still seen as they were before <see cref="IsPlain"/> changed.</summary>
    public bool HasFormer => _former.Count > 0;

    /// <summary>With fewer triangles, where no graphics card draws them. Changing it loads everything anew.</summary>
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

    /// <summary>The place in this light. While that is made it is seen in the light before; null if there was none.</summary>
    /// <param name="isWaitedFor">Nothing else goes on until it is there.</param>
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
        {
            var order = OrderOf(place, light, IsPlain);
            _making[key] = place.IsSketch ? sketches.Make(() => Prepare(PlaceModel.Sketch(order)), isWaitedFor)
                : (isWaitedFor ? workshop : later).Make(() => Prepare(PlaceModel.Get(order)), isWaitedFor);
        }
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

    /// <summary>Takes what was made meanwhile; has to be called once a frame.</summary>
    public void Step()
    {
        foreach (var (key, making) in _making)
            if (making.IsCompleted && _arriving.Add(key))
                pieces.Add(Finish(key, making.Result));
    }

    /// <summary>Lets go what is neither seen nor to come. False when there was nothing.</summary>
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

    /// <summary>In all lights at once, since they share what is painted.</summary>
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
        // Light changes nothing in what is painted on walls and ground; and in a fight, memory for it would stop the picture.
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
