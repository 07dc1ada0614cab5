// The ground where an attack will land, by its shape. What players see of it is the WarningIndicator.
// Scripts reach the fields and public methods of components by their names: see scripting/Attributes.cs.
namespace ecs;

public struct AttackConeIndicatorComponent
{
    public float radius;
    public float angle;
    public Color color;
    public Color dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Color outlineColor;
    public float outlineThickness;
}

public struct AttackDiscIndicatorComponent
{
    public float radius;
    public Color color;
    public Color dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Color outlineColor;
    public float outlineThickness;
}

public struct AttackRayIndicatorComponent
{
    public float distance;
    public float thickness;
    public Color color;
    public Color dangerColor;
    public float dangerProgress;
}

public struct AttackArcIndicatorComponent
{
    public float startRadius;
    public float endRadius;
    public float angle;
    public Color color;
    public Color dangerColor;
    public float dangerThickness;
    public float dangerProgress;
    public Color outlineColor;
    public float outlineThickness;
}
