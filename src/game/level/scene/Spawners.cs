// Which enemies a level sends, where they come from, and in which stage.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

/// <summary>Where enemies appear.</summary>
[AuthoredRecord]
public struct Spawner
{
    [Authored] public SpawnerCollider? _spawnCollider;

    public readonly Vector3 GetRandomPointOnCollider() => _spawnCollider!.GetPointOnCollider();

    /// <summary>Makes an object at a random point of the collider.</summary>
    public readonly Transform GetTransformOnCollider() => new SceneObject("Spawn point") { Transform = { Position = _spawnCollider!.GetPointOnCollider() } }.Transform;
}

public abstract class SpawnerCollider : Component
{
    public abstract Vector3 GetPointOnCollider();
}

/// <summary>A flat area, drawn upright: what is up in it is ahead on the ground.</summary>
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

/// <summary>Where a designer wants a unit of a kind.</summary>
public sealed class SpawnPoint : Component
{
    [Authored, SheafConfig(typeof(ProtoCharacter))] public string proto = "", last_proto = "";
    [Authored] public TriggerZoneId trigger_zone;
    [Authored] public EnumParty party;
}

/// <summary>Knows the spawn points of the loaded scenes, so that a list that includes it can prepare what appears there.</summary>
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

/// <summary>Some units of one kind.</summary>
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
