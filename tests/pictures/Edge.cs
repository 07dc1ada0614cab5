namespace Korvel.Pictures;

/// <summary>Light along the outline of what is drawn, as dangerous ones have it.</summary>
public sealed class Edge : Component
{
    /// <summary>Color of the edge; the fourth number is its strength.</summary>
    [Authored] public Color Light = new(1.5f, 0.30f, 0.16f, 0.6f);
    [Authored] public float From = 0.55f, To = 1;

    /// <summary>Weapons and all else that hangs on it have it, too.</summary>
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
