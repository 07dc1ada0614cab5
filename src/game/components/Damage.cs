// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
using Korvel.Vosk.Bindings;

namespace ecs;

public partial struct DamageResult
{
    public List<Entity>? requests;
    public DamageData originalData;
}

public partial struct TargetPath
{
    public Entity Path;
}

public partial struct Path
{
    public List<Entity>? Points;
}

public partial struct CombatPoint
{
    public Entity Point;
}

public partial struct TargetAimPoint
{
    public Entity Entity;
}

public partial struct AimPoint
{
    public Transform? Transform;

    [NotForScripts] public int ID;

    public readonly Vector3 GetPosition() => Transform!.Position;

    public readonly Vector3 GetForward() => Transform!.Forward;
}

public partial struct DamageResolver
{
    public ConfQuill? Resolver;
}

[AuthoredRecord]
public partial struct Drivable
{
    Entity _pilot;

    [Authored, NotForScripts] public SceneObject? PilotObject;

    /// <summary>Looked up once, as soon as the pilot has an entity.</summary>
    public Entity Pilot
    {
        get
        {
            if (_pilot.SameAs(default) && PilotObject!.GetComponent<Korvel.Vosk.EntityConversion.EntityProvider>() is { } provider)
                _pilot = provider.Entity;
            return _pilot;
        }
    }
}

public partial struct Projectile
{
}
