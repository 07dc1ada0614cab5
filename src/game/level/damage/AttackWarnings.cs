// Areas on the ground that an attack will hit.
// The game does not use these components. They are here for scripts (see natives.txt).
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
