// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
using quill;

namespace ecs;

public partial struct Weapon
{
    public ProtoWeapon? Proto;
    public int Level;
    public EnumUnitEquipmentSlot Slot;
}

public partial struct ShootCounter
{
    public int Value;
}

public partial struct IntCounter
{
    public int Value;
}

public partial struct SpawnerInfo
{
}

public partial struct UnitPauseInfo
{
}

public partial struct WeaponClip
{
    public int Current;
    public int Max;
}

public partial struct Owner
{
    public Entity Entity;
}

public partial struct ActiveWeapon
{
    public EnumUnitEquipmentSlot Slot;
    public EnumUnitEquipmentSlot PreviousSlot;
    public Entity Entity;
}

public partial struct WeaponView
{
    public Entity Model;
    public WeaponModelController? Controller;
}

public partial struct WeaponFirePoint
{
    public Transform? Point;
}

public partial struct WeaponUIIndicators
{
}

public partial struct FireRateProgress
{
    public float Current;
    public float Max;
}

public partial struct ReloadingProgress
{
    public float Current;
    public float Max;
}

public partial struct ShootEvent
{
    public Entity Shooter;
}

public partial struct LastDamageData
{
    public DamageData Data;
}

public partial struct DamageRequest
{
    public Entity receiver;
    public Entity inflictor;
    public DamageData data;
}
