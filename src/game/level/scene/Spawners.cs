// The places where enemies appear, and how many enemies of each kind appear.
// Scripts use the public members by name, so do not rename them.
namespace ecs;

[AuthoredRecord]
public struct Spawner
{
    [Authored] public SpawnerCollider? _spawnCollider;

    public readonly Vector3 GetRandomPointOnCollider() => _spawnCollider!.GetPointOnCollider();

    public readonly Transform GetTransformOnCollider() => _spawnCollider!.GetTransformOnCollider();
}

public abstract class SpawnerCollider : Component
{
    public abstract Vector3 GetPointOnCollider();

    /// <summary>Creates an empty object at a random point inside the collider.</summary>
    public Transform GetTransformOnCollider()
    {
        var point = new SceneObject("Spawn point").Transform;
        point.Position = GetPointOnCollider();
        return point;
    }
}

/// <summary>A 2D area on the ground: its y axis is the z axis of the level.</summary>
public sealed class SpawnerBox2DCollider : SpawnerCollider
{
    [Authored] BoxCollider2D _collider = null!;

    public override Vector3 GetPointOnCollider()
    {
        var point = _collider.GetRandomPoint();
        return new(point.X, 0, point.Y);
    }
}

public sealed class SpawnerBoxCollider : SpawnerCollider
{
    [Authored] BoxCollider _collider = null!;

    public override Vector3 GetPointOnCollider() => _collider.GetRandomPoint();
}

/// <summary>A point at which a unit should appear, with the kind and the party of the unit.</summary>
public sealed class SpawnPoint : Component
{
    [Authored, SheafConfig(typeof(ProtoEntity), includeSubClasses: true)] public string proto = "", last_proto = "";
    [Authored] public TriggerZoneId trigger_zone;
    [Authored] public EnumParty party;
}

/// <summary>Collects the spawn points of all loaded scenes. Nothing uses the list yet.</summary>
public sealed class PrecacheSystem : EntitySystem
{
    public IReadOnlyList<SpawnPoint> SpawnPoints { get; private set; } = [];

    public override void Init() => SpawnPoints = [.. Scenes.FindAll<SpawnPoint>()];
}

public struct SpawnerInfo
{
    [NotForScripts] public List<SpawnInfo>? Infos;

    public readonly int Count => Infos?.Count ?? 0;

    public void Add(float percent, List<SpawnUnitInfo> info) => (Infos ??= []).Add(new(percent, info));

    public readonly float GetPercentById(int id) => Infos![id].Percent;

    public readonly List<SpawnUnitInfo> GetUnitsInfoById(int id) => Infos![id].UnitInfos;
}

public readonly record struct SpawnInfo(float Percent, List<SpawnUnitInfo> UnitInfos);

[ScriptType]
public struct SpawnUnitInfo
{
    public ProtoCharacter? Unit;
    public int Count;
}

public struct UnitPauseInfo
{
    [NotForScripts] public float MinPause, MaxPause;

    public readonly float GetPauseTime() => Dice.Float(MinPause, MaxPause);
}

public struct TargetLevelStage
{
    public int Index;
}

public struct OperationWaveIndex
{
    public int Index;
}
