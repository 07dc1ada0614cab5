// The entity worlds: one for the game, one for the menu, one for the level. Each runs its systems once a frame, once a physics
// step and after each frame.
namespace Korvel.Vosk;

/// <summary>How the systems of a world are made, and what they are given.</summary>
public sealed class SystemsData(Func<EntityWorld, SystemList> createSystems)
{
    public Func<EntityWorld, SystemList> CreateSystems { get; } = createSystems;

    public SystemList MakeSystems(EntityWorld world)
    {
        var systems = CreateSystems(world);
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

public sealed class EcsWorldWithSystems(EnumWorld type)
{
    SystemList? _update, _fixedUpdate, _lateUpdate;
    int _running;
    bool _isDestroyed;

    public EntityWorld World { get; } = new() { Kind = (int)type };

    public bool InDestroying { get; private set; }

    public void SetData(WorldData data)
    {
        _update = data.UpdateData?.MakeSystems(World);
        _fixedUpdate = data.FixedUpdateData?.MakeSystems(World);
        _lateUpdate = data.LateUpdateData?.MakeSystems(World);
    }

    public void Update() => Run(_update);

    public void FixedUpdate() => Run(_fixedUpdate);

    public void LateUpdate() => Run(_lateUpdate);

    /// <summary>Asked for from inside one of its own lists, it comes to pass when that list has run.</summary>
    public void Destroy()
    {
        InDestroying = true;
        if (_running > 0 || _isDestroyed)
            return;
        _isDestroyed = true;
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
    readonly List<EcsWorldWithSystems> _worlds = [];
    readonly Dictionary<EnumWorld, EcsWorldWithSystems> _byType = [];

    public EntityWorld StartupWorld(EnumWorld type, WorldData data)
    {
        var world = new EcsWorldWithSystems(type);
        Add(type, world);
        world.SetData(data);
        return world.World;
    }

    public void Add(EnumWorld type, EcsWorldWithSystems world)
    {
        _byType.Add(type, world);
        _worlds.Add(world);
    }

    public EcsWorldWithSystems Get(EnumWorld type) => _byType[type];

    public bool TryGet(EnumWorld type, out EcsWorldWithSystems? world) => _byType.TryGetValue(type, out world);

    public bool Has(EnumWorld type) => _byType.ContainsKey(type);

    public bool IsInDestroying(EnumWorld type) => _byType.TryGetValue(type, out var world) && world.InDestroying;

    /// <summary>The game's when no world has the entity.</summary>
    public EnumWorld GetWorldTypeFrom(Entity entity)
    {
        foreach (var (type, world) in _byType)
            if (ReferenceEquals(world.World, entity.World))
                return type;
        return EnumWorld.GAME;
    }

    public void Destroy(EnumWorld type)
    {
        var world = Get(type);
        world.Destroy();
        _worlds.Remove(world);
        _byType.Remove(type);
    }

    public void Update()
    {
        for (int i = 0; i < _worlds.Count; i++)
            _worlds[i].Update();
    }

    public void FixedUpdate()
    {
        for (int i = 0; i < _worlds.Count; i++)
            _worlds[i].FixedUpdate();
    }

    public void LateUpdate()
    {
        for (int i = 0; i < _worlds.Count; i++)
            _worlds[i].LateUpdate();
    }
}

/// <summary>On the hub's object: runs what comes after each frame.</summary>
public sealed class EcsLateUpdater : Component
{
    protected override void OnLateUpdate() => G.ECS?.LateUpdate();
}
