namespace Korvel.Engine;

/// <summary>The layers that scenes and scripts know by name.</summary>
public static class Layers
{
    static readonly string[] Names =
    [
        "Default", "PlayerBody", "Ragdoll", "Wall", "Ground", "DropLoot", "DestructibleWall", "Ignore Raycast", "UI",
        "Item preview",
    ];

    /// <summary>Returns the number of a layer, −1 for an unknown name.</summary>
    public static int IndexOf(string name) => Array.IndexOf(Names, name);

    public static int MaskOf(params ReadOnlySpan<string> names)
    {
        int mask = 0;
        foreach (string name in names)
            mask |= 1 << Array.IndexOf(Names, name);
        return mask;
    }
}
