namespace Korvel.Engine;

/// <summary>Each scene object is on one of these layers. Rays and cameras can be limited to some of them.</summary>
public static class Layers
{
    static readonly string[] Names =
    [
        "Default", "PlayerBody", "Ragdoll", "Wall", "Ground", "DropLoot", "DestructibleWall", "Ignore Raycast", "UI",
        "Item preview",
    ];

    public static int IndexOf(string name) => Array.IndexOf(Names, name);

    public static int MaskOf(params ReadOnlySpan<string> names)
    {
        int mask = 0;
        foreach (string name in names)
            mask |= 1 << Array.IndexOf(Names, name);
        return mask;
    }
}
