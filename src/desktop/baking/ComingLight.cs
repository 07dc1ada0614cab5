// Whoever is seen for the first time must not stop the picture. Shapes are made in a few milliseconds, but how a body shades itself takes
// up to half a second. So it comes without at first; another thread bakes it, in a host of its own, and keeps it for the next start.
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

sealed class ComingLight
{
    readonly List<(GpuMesh Mesh, Task<Mesh> Baked)> _coming = [];
    Task _last = Task.CompletedTask;

    /// <summary>Whoever waits gets all at once.</summary>
    public bool IsPatient { get; set; }

    /// <param name="build">Runs on two threads, so it must not look at objects of the scene.</param>
    public GpuMesh Make(string name, IEnumerable<string> inputs, Func<Mesh> build)
    {
        var kept = DiskCache.Find(name, inputs);
        if (IsPatient)
            return GpuMesh.OfBody(kept.Get(PlaceModel.ReadMesh, build, PlaceModel.WriteMesh));
        bool isKept = kept.TryRead(PlaceModel.ReadMesh, out var mesh);
        if (!isKept)
        {
            var baking = Host.Current.Store<LightBaking.Threads>();
            baking.LeavesOutOcclusion = true;
            mesh = build();
            baking.LeavesOutOcclusion = false;
        }
        var made = GpuMesh.OfBody(mesh!);
        if (!isKept)
            _coming.Add((made, Bake(kept, build)));
        return made;
    }

    /// <summary>Has to be called once a frame.</summary>
    public void Step()
    {
        if (_coming.Count == 0 || !_coming[0].Baked.IsCompleted)
            return;
        if (_coming[0].Baked.IsCompletedSuccessfully)
            _coming[0].Mesh.Renew(_coming[0].Baked.Result.Vertices);
        _coming.RemoveAt(0);
    }

    /// <summary>One after the other: the game needs the processors, too.</summary>
    Task<Mesh> Bake(DiskCache.Entry kept, Func<Mesh> build)
    {
        var (content, root) = (Resources.Content, Storage.Current.Root);
        var baked = _last.ContinueWith(_ =>
        {
            using var host = new Host(new HostOptions { Content = content, Storage = new Storage(root) });
            host.Store<LightBaking.Threads>().Most = Math.Max(1, Environment.ProcessorCount / 4);
            var mesh = build();
            kept.Keep(mesh, PlaceModel.WriteMesh);
            return mesh;
        }, TaskContinuationOptions.LongRunning);
        _last = baked;
        return baked;
    }
}
