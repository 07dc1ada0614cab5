// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
namespace ecs;

public partial struct ViewLimits
{
    public Vector2 MaxHorizontalAngle;
    public Vector2 MaxVerticalAngle;
}

public partial struct SpawnedState
{
    public string? Name;
}

public partial struct Party
{
    public EnumParty type;
}

public partial struct Inflictor
{
    public Entity entity;
    public EnumParty party;
}

public partial struct Abilities
{
}

public partial struct Stamina
{
    public int max;
    public int current;
}

public partial struct DamageEvent
{
    public Entity inflictor;
    public Entity receiver;
    public DamageData data;
}

public partial struct PushEvent
{
    public Vector3 direction;
    public float power;
    public float ttl;
}

public partial struct CollisionRect
{
    public Vector3 pos;
    public Vector3 fwd;
    public float width;
    public float length;
}

public partial struct CollisionCircle
{
    public Vector3 pos;
    public Vector3 fwd;
    public float radius;
    public float sector;
}

public partial struct CollisionFilter
{
    public EnumParty party;
}

public partial struct TTL
{
    public float ttl;
}
