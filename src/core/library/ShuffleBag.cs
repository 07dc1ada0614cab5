namespace ecs;

/// <summary>Returns items in random order. Each one comes once before any of them is repeated.</summary>
public sealed class ShuffleBag<T>(int initCapacity = 0)
{
    readonly List<T> data = new(initCapacity);
    int currentPosition = -1;

    public int Size => data.Count;

    public int Capacity => data.Capacity;

    /// <summary>Adds an item. With an amount of 3, for example, the bag contains it three times.</summary>
    public void Add(T item, int amount = 1)
    {
        for (int i = 0; i < amount; i++)
            data.Add(item);
        currentPosition = data.Count - 1;
    }

    /// <summary>Takes a random item out of the bag. When the bag is empty, all items are put back.</summary>
    public T Next()
    {
        if (currentPosition < 1)
        {
            currentPosition = data.Count - 1;
            return data[0];
        }
        int picked = Dice.Int(0, currentPosition);
        (data[picked], data[currentPosition]) = (data[currentPosition], data[picked]);
        return data[currentPosition--];
    }

    public void Reset()
    {
        data.Clear();
        currentPosition = -1;
    }
}
