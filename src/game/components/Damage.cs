// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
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
}

public partial struct DamageResolver
{
    public ConfQuill? Resolver;
}

public partial struct Drivable
{
}

public partial struct Projectile
{
}
