// The places that can be drawn, each in all the lights that it is seen in. Reading the tables and baking the light happen beside the
// running game. Only the last step needs the graphics card; it is cut into pieces of a frame each.
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

/// <summary>What <see cref="DrawListBuilder"/> needs to draw a place.</summary>
sealed record LoadedPlace(GpuMesh World, GpuMesh Paint, uint Atlas) : IDisposable
{
    public void Dispose()
    {
        World.Dispose();
        Paint.Dispose();
        Rlgl.UnloadTexture(Atlas);
    }
}

sealed class LoadedPlaces(Workshop workshop)
{
    readonly record struct Key(Place Place, string Light);

    sealed record Made(GpuMesh.Parts World, GpuMesh.Parts Paint, Mipmaps Atlas);

    readonly Dictionary<Key, LoadedPlace> _loaded = [];
    readonly Dictionary<Key, Task<Made>> _making = [];
    IEnumerator<bool>? _last;

    /// <summary>Whoever waits gets all at once.</summary>
    public bool IsPatient { get; set; }

    /// <summary>With fewer triangles, where no graphics card draws them. Changing it loads everything anew.</summary>
    public bool IsPlain
    {
        get;
        set
        {
            if (value == field)
                return;
            field = value;
            while (_last?.MoveNext() == true)
            {
            }
            Tidy(new PlaceList());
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
            var made = Make(OrderOf(place, light, IsPlain));
            return Take(key, made, new(made.World));
        }
        if (!_making.ContainsKey(key))
        {
            var order = OrderOf(place, light, IsPlain);
            _making[key] = workshop.Make(() => Make(order), isWaitedFor);
        }
        foreach (var (other, its) in _loaded)
            if (ReferenceEquals(other.Place, place))
                return its;
        return null;
    }

    /// <summary>Goes on with what is to come; has to be called once a frame.</summary>
    public void Step()
    {
        if (_last != null)
        {
            if (!_last.MoveNext())
                _last = null;
            return;
        }
        foreach (var (key, making) in _making)
            if (making.IsCompleted)
            {
                _making.Remove(key);
                _last = Finish(key, making.Result);
                return;
            }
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
        foreach (var key in _making.Keys)
            if (!IsWanted(key.Place, list))
                _making.Remove(key);
        return _loaded.Count < before;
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

    static Made Make(in PlaceOrder order)
    {
        var model = PlaceModel.Get(order);
        return new(GpuMesh.OfPlace(model.World, model.Cells), GpuMesh.OfPlace(model.Paint, []), model.PaintAtlas.WithSmaller());
    }

    IEnumerator<bool> Finish(Key key, Made made)
    {
        var world = new GpuMesh(made.World);
        yield return true;
        Take(key, made, world);
    }

    LoadedPlace Take(Key key, Made made, GpuMesh world)
    {
        key.Place.IsReady |= key.Light == key.Place.Light;
        return _loaded[key] = new(world, new(made.Paint), made.Atlas.Upload(Rlgl.TEXTURE_WRAP_CLAMP));
    }
}
