// Components of entities. Scripts reach each field and each public method by its name: see bindings/Attributes.cs.
namespace ecs;

public partial struct Unit
{
    public ProtoUnit? proto;
    public int level;
}

public partial struct ConvoyUnit
{
    public int Order;
}

public partial struct Health
{
    public float Current;
    public float Max;
    public bool IsImmortal;
}

public partial struct ImmortalHealthActivator
{
    public float HealthForActivate;
}

public partial struct HealthView
{
}

public partial struct UnitView
{
    public UnitModelController? Model;
}

public partial struct UnitStats
{
    public int Shots;
    public int HitShots;
}

public partial struct Hostage
{
    public Entity Kidnapper;
}

public partial struct Kidnapper
{
    public Entity Hostage;
}

public partial struct NavAgent
{
    public Korvel.Engine.NavAgent? agent;
}

public partial struct AttackConeIndicatorComponent
{
    public float radius;
    public float angle;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}

public partial struct AttackDiscIndicatorComponent
{
    public float radius;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}

public partial struct AttackRayIndicatorComponent
{
    public float distance;
    public float thickness;
    public Colour color;
    public Colour dangerColor;
    public float dangerProgress;
}

public partial struct AttackArcIndicatorComponent
{
    public float startRadius;
    public float endRadius;
    public float angle;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}
