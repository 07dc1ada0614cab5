// The ground where an attack will land, by its shape. What players see of it is the WarningIndicator.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct AttackConeIndicatorComponent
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

public struct AttackDiscIndicatorComponent
{
    public float radius;
    public Colour color;
    public Colour dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Colour outlineColor;
    public float outlineThickness;
}

public struct AttackRayIndicatorComponent
{
    public float distance;
    public float thickness;
    public Colour color;
    public Colour dangerColor;
    public float dangerProgress;
}

public struct AttackArcIndicatorComponent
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
