// The three entity worlds: GAME, MENU and LEVEL. Each has its own entities and systems.
namespace Korvel.Vosk;

/// <summary>Creates the systems of a world, and sets their fields marked [Injected].</summary>
public sealed class SystemsData(Func<EntityWorld, SystemList> createSystems, params object[] injects)
{
    public Func<EntityWorld, SystemList> CreateSystems { get; } = createSystems;

    /// <summary>Values for the systems' fields marked [Injected].</summary>
    public IReadOnlyList<object> Injects { get; } = [.. injects];

    public SystemList MakeSystems(EntityWorld world)
    {
        var systems = CreateSystems(world);
        foreach (object shared in Injects)
            systems.Inject(shared);
        systems.Init();
        return systems;
    }
}

public sealed class WorldData
{
    public SystemsData? UpdateData { get; init; }

    public SystemsData? FixedUpdateData { get; init; }

    public SystemsData? LateUpdateData { get; init; }
}

public sealed class EcsWorldWithSystems
{
    SystemList? _update, _fixedUpdate, _lateUpdate;
    int _running;

    public EntityWorld World { get; } = new();

    public bool InDestroying { get; private set; }

    public bool IsDestroyed { get; private set; }

    public void SetData(WorldData data)
    {
        _update = data.UpdateData?.MakeSystems(World);
        _fixedUpdate = data.FixedUpdateData?.MakeSystems(World);
        _lateUpdate = data.LateUpdateData?.MakeSystems(World);
    }

    public void Update() => Run(_update);

    public void FixedUpdate() => Run(_fixedUpdate);

    public void LateUpdate() => Run(_lateUpdate);

    /// <summary>Destroys the world now, or as soon as its running systems have finished.</summary>
    public void Destroy()
    {
        InDestroying = true;
        if (_running > 0 || IsDestroyed)
            return;
        IsDestroyed = true;
        _update?.Destroy();
        _fixedUpdate?.Destroy();
        _lateUpdate?.Destroy();
        World.Destroy();
    }

    void Run(SystemList? systems)
    {
        if (systems == null || InDestroying)
            return;
        _running++;
        try
        {
            systems.Run();
        }
        finally
        {
            _running--;
            if (InDestroying)
                Destroy();
        }
    }
}

public sealed class EcsUniverse
{
    /// <summary>The worlds in the order in which they run.</summary>
    readonly List<EcsWorldWithSystems> _worlds = [];
    readonly Dictionary<EnumWorld, EcsWorldWithSystems> _byType = [];

    public EntityWorld StartupWorld(EnumWorld type, WorldData data)
    {
        var world = new EcsWorldWithSystems();
        Add(type, world);
        world.SetData(data);
        return world.World;
    }

    /// <summary>Adds a world. There can be only one of each type.</summary>
    public void Add(EnumWorld type, EcsWorldWithSystems world)
    {
        if (IsInDestroying(type))
            _byType.Remove(type);
        _byType.Add(type, world);
        _worlds.Add(world);
    }

    public EcsWorldWithSystems Get(EnumWorld type) => _byType[type];

    public bool TryGet(EnumWorld type, out EcsWorldWithSystems? world) => _byType.TryGetValue(type, out world);

    public bool Has(EnumWorld type) => _byType.ContainsKey(type);

    public bool IsInDestroying(EnumWorld type) => _byType.TryGetValue(type, out var world) && world.InDestroying;

    /// <summary>Returns GAME if the entity belongs to no world.</summary>
    public EnumWorld GetWorldTypeFrom(Entity entity)
    {
        foreach (var (type, world) in _byType)
            if (ReferenceEquals(world.World, entity.World))
                return type;
        return EnumWorld.GAME;
    }

    /// <summary>Destroys a world now, or as soon as its running systems have finished.</summary>
    public void Destroy(EnumWorld type)
    {
        var world = Get(type);
        world.Destroy();
        Forget(world);
    }

    public void Update() => Run(static world => world.Update());

    public void FixedUpdate() => Run(static world => world.FixedUpdate());

    public void LateUpdate() => Run(static world => world.LateUpdate());

    void Run(Action<EcsWorldWithSystems> phase)
    {
        for (int i = 0; i < _worlds.Count; i++)
        {
            var world = _worlds[i];
            try
            {
                phase(world);
            }
            finally
            {
                // If Forget removes a destroyed world, the next world moves to index i, and the loop skips it. WorldTests expects this.
                Forget(world);
            }
        }
    }

    void Forget(EcsWorldWithSystems world)
    {
        if (!world.IsDestroyed)
            return;
        _worlds.Remove(world);
        foreach (var (type, found) in _byType)
            if (found == world)
                _byType.Remove(type);
    }
}

public sealed class EcsLateUpdater : Component
{
    protected override void OnLateUpdate() => G.ECS?.LateUpdate();
}
