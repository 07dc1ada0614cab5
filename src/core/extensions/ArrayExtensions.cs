namespace Korvel.Vosk.Core;

public static partial class ArrayExtensions
{
    public static bool HasIndex<T>(this IReadOnlyList<T> list, int index) => index >= 0 && index < list.Count;

    public static T? GetOr<T>(this IReadOnlyList<T> list, int idx, T? defaultValue) => list.HasIndex(idx) ? list[idx] : defaultValue;

    public static T RandomValue<T>(this IReadOnlyList<T> list) =>
        list.Count > 0 ? list[Dice.Int(0, list.Count)] : throw new ArgumentOutOfRangeException();

    public static int GetLoopedIndex<T>(this IReadOnlyList<T> list, int index) => (int)Maths.Repeat(index, list.Count);

    public static int GetNextLoopedIndex<T>(this IReadOnlyList<T> list, int current) => list.GetLoopedIndex(current + 1);

    public static bool AddUnique<T>(this IList<T> dst, T o)
    {
        if (dst.Contains(o))
            return false;
        dst.Add(o);
        return true;
    }
}
