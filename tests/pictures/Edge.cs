namespace Korvel.Pictures;

/// <summary>Gives an object the bright outline that dangerous enemies have.</summary>
public sealed class Edge : Component
{
    /// <summary>The color of the outline. The fourth value is its strength.</summary>
    [Authored] public Color Light = new(1.5f, 0.30f, 0.16f, 0.6f);
    [Authored] public float From = 0.55f, To = 1;

    /// <summary>Whether child objects, such as weapons, have the outline, too.</summary>
    [Authored] public bool IsWhole = true;

    protected override void OnCreated()
    {
        foreach (var renderer in IsWhole ? GetComponentsInChildren<Renderer>(true) : [GetComponent<Renderer>()!])
        {
            var material = renderer.Materials[0];
            material.SetColor("_RimColor", Light);
            material.SetFloat("_RimMin", From);
            material.SetFloat("_RimMax", To);
        }
    }
}
