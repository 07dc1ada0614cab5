namespace Korvel.Engine;

/// <summary>The components of a kind that are switched on, in the order in which they were. They enter and leave by themselves.</summary>
public sealed class ActiveList<T> where T : Component
{
    internal List<T> Items { get; } = [];

    public IReadOnlyList<T> All => Items;
}
