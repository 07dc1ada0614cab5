// Builds meshes on other threads, so that the game does not freeze when an enemy is seen for the first time.
using Korvel.Engine.Shapes;

namespace Korvel.Desktop;

/// <summary>Holds a mesh that is built on another thread. Until it is ready, Mesh is null.</summary>
sealed class PendingMesh
{
    public GpuMesh? Mesh { get; set; }
}

sealed class PendingMeshes : IDisposable
{
    const int MostAFrame = 4;

    /// <param name="Bake">Builds the mesh again, with the shadow that it casts on itself. Null if the mesh already has this shadow.</param>
    sealed record Made(GpuMesh.Parts Parts, Func<Mesh>? Bake);

    readonly Workshop _shapes = new(0), _light = new(0.25f);
    readonly List<(PendingMesh Pending, Task<Made> Making)> _making = [];
    readonly List<(GpuMesh Mesh, Task<Mesh> Baking)> _baking = [];

    /// <summary>True to build meshes inside <see cref="Make"/> instead of on another thread.</summary>
    public bool IsPatient { get; set; }

    public bool IsComplete => _making.Count == 0;

    public bool IsFight { set => _light.IsFight = value; }

    /// <param name="inputs">Everything that the mesh depends on. An entry that begins with "@" is the path of a content file.</param>
    /// <param name="build">Runs on another thread, so it must not use objects of the scene.</param>
    public PendingMesh Make(string name, Func<IEnumerable<string>> inputs, Func<Mesh> build)
    {
        var pending = new PendingMesh();
        if (IsPatient)
            pending.Mesh = new(GpuMesh.OfBody(DiskCache.Get(name, inputs(), PlaceModel.ReadMesh, build, PlaceModel.WriteMesh)));
        else
            _making.Add((pending, _shapes.Make(() => Find(name, inputs(), build))));
        return pending;
    }

    static Made Find(string name, IEnumerable<string> inputs, Func<Mesh> build)
    {
        var kept = DiskCache.Find(name, inputs);
        if (kept.TryRead(PlaceModel.ReadMesh, out var mesh))
            return new(GpuMesh.OfBody(mesh), null);
        var baking = Host.Current.Store<LightBaking.Threads>();
        baking.LeavesOutOcclusion = true;
        mesh = build();
        baking.LeavesOutOcclusion = false;
        return new(GpuMesh.OfBody(mesh), () =>
        {
            var baked = build();
            kept.Keep(baked, PlaceModel.WriteMesh);
            return baked;
        });
    }

    /// <summary>Copies finished meshes to the graphics card. Must be called once per frame.</summary>
    public void Step()
    {
        for (int i = 0; i < MostAFrame && _making is [var (pending, making), ..] && making.IsCompleted; i++)
        {
            _making.RemoveAt(0);
            pending.Mesh = new(making.Result.Parts);
            if (making.Result.Bake is { } bake)
                _baking.Add((pending.Mesh, _light.Make(bake)));
        }
        if (_baking is not [var (mesh, baking), ..] || !baking.IsCompleted)
            return;
        mesh.Renew(baking.Result.Vertices);
        _baking.RemoveAt(0);
    }

    public void Dispose()
    {
        _shapes.Dispose();
        _light.Dispose();
    }
}
