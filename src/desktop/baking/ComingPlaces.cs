// Makes places ready that will be seen later, beside the running game. Reading the tables and baking the light happen on another
// thread, in a host of its own, since a host belongs to its thread. Only the last step needs the graphics card; it is cut into
// pieces of a frame each.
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

sealed class ComingPlaces(Func<Place, PlaceOrder> orderOf, Action<Place, LoadedPlace> whenReady, Action<string, Bitmap> addSky)
{
    sealed record Made(PlaceModel Model, Bitmap Sky);

    readonly Dictionary<Place, Task<Made>> _begun = [];
    IEnumerator<Place>? _last;

    /// <summary>Goes on with what is to come; has to be called once a frame.</summary>
    public void Step(PlaceList list)
    {
        if (_last != null)
        {
            if (!_last.MoveNext())
                _last = null;
            return;
        }
        foreach (var place in list.Coming)
            if (!place.IsReady && !_begun.ContainsKey(place))
                _begun[place] = Begin(orderOf(place));
        foreach (var (place, making) in _begun)
            if (making.IsCompleted)
            {
                _begun.Remove(place);
                if (list.Coming.Contains(place))
                    _last = Finish(place, making.Result);
                return;
            }
    }

    static Task<Made> Begin(PlaceOrder order)
    {
        var (content, root) = (Resources.Content, Storage.Current.Root);
        return Task.Factory.StartNew(() =>
        {
            using var host = new Host(new HostOptions { Content = content, Storage = new Storage(root) });
            host.Store<LightBaking.Threads>().Most = Math.Max(1, Environment.ProcessorCount / 4);
            return new Made(PlaceModel.Get(order), Sky.Paint(order.Light));
        }, TaskCreationOptions.LongRunning);
    }

    IEnumerator<Place> Finish(Place place, Made made)
    {
        addSky(place.Light, made.Sky);
        yield return place;
        var world = new GpuMesh(made.Model.World, made.Model.Cells);
        yield return place;
        whenReady(place, new(world, new(made.Model.Paint), made.Model.PaintAtlas.Upload(Rlgl.TEXTURE_WRAP_CLAMP)));
        place.IsReady = true;
    }
}
