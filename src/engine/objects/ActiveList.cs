namespace Korvel.Engine;

/// <summary>All active components of one class, in the order in which they became active. They add and remove themselves.</summary>
public sealed class ActiveList<T> where T : Component
{
    internal List<T> Items { get; } = [];

    public IReadOnlyList<T> All => Items;
}
