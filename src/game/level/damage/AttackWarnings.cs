// Areas on the ground that an attack will hit.
// Scripts can set these components, but the game does not draw the areas.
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
