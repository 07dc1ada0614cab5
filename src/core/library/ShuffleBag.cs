namespace ecs;

/// <summary>Hands out its items by chance, each once before any of them comes again.</summary>
public sealed class ShuffleBag<T>(int initCapacity = 0)
{
    readonly List<T> data = new(initCapacity);
    int currentPosition = -1;

    public int Size => data.Count;

    public int Capacity => data.Capacity;

    /// <summary>An item that is in the bag more often comes more often.</summary>
    public void Add(T item, int amount = 1)
    {
        for (int i = 0; i < amount; i++)
            data.Add(item);
        currentPosition = data.Count - 1;
    }

    /// <summary>What has been handed out lies behind the current position.</summary>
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
