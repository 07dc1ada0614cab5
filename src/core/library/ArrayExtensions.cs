namespace Korvel.Vosk.Core;

/// <summary>Helpers for lists. First and Last throw an exception if the list is empty.</summary>
public static partial class ArrayExtensions
{
    public static bool IsEmpty<T>(this IReadOnlyList<T> list) => list.Count == 0;

    public static T First<T>(this IReadOnlyList<T> list) => list.Count > 0 ? list[0] : throw new ArgumentOutOfRangeException();

    public static T Last<T>(this IReadOnlyList<T> list) => list.Count > 0 ? list[^1] : throw new ArgumentOutOfRangeException();

    public static IList<T> Swap<T>(this IList<T> list, int a, int b)
    {
        (list[a], list[b]) = (list[b], list[a]);
        return list;
    }

    /// <summary>Shuffles a list, so that no element stays where it was. Does not change the random numbers that other code gets.</summary>
    /// <param name="seed">The same seed always gives the same order. With -1, the order depends on the current state of <see cref="Dice"/>.</param>
    public static void Shuffle<T>(this IList<T> list, int seed = -1)
    {
        ulong state = Dice.State;
        if (seed >= 0)
            Dice.Seed(seed);
        for (int n = list.Count - 1; n > 0; n--)
            list.Swap(Dice.Int(0, n), n);
        Dice.State = state;
    }

    public static bool Contains<T>(this IReadOnlyList<T> list, Predicate<T> predicate)
    {
        ArgumentNullException.ThrowIfNull(list);
        for (int i = list.Count - 1; i >= 0; i--)
            if (predicate(list[i]))
                return true;
        return false;
    }

    public static bool ContainsAnyOf<T>(this IReadOnlyList<T> list, IReadOnlyList<T> other)
    {
        foreach (var item in other)
            if (Enumerable.Contains(list, item))
                return true;
        return false;
    }

    public static bool HasOnlyNulls<T>(this IReadOnlyList<T> list) => !list.Contains(item => item != null);

    public static void AddRange<T>(this IList<T> self, IReadOnlyList<T> list)
    {
        for (int i = 0; i < list.Count; i++)
            self.Add(list[i]);
    }

    public static void AddUnique<T>(this IList<T> dst, IReadOnlyList<T> src)
    {
        foreach (var item in src)
            dst.AddUnique(item);
    }

    /// <summary>Replaces the content of a list, or creates the list if it is null.</summary>
    public static void Assign<T>(ref List<T>? dst, IEnumerable<T>? src)
    {
        if (src == null)
            return;
        if (dst == null)
        {
            dst = [.. src];
            return;
        }
        dst.Clear();
        dst.AddRange(src);
    }

    public static void ForEach<T>(this IEnumerable<T> sequence, Action<T> action)
    {
        foreach (var item in sequence)
            action(item);
    }

    public static void ForEach<T>(this IList<T> list, Func<T> producer)
    {
        for (int i = 0; i < list.Count; i++)
            list[i] = producer();
    }

    public static string GetString(this IList list) => $"[{string.Join(",", list.Cast<object>().Select(item => item.ToString()))}]";
}
