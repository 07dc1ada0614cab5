// Scripts know one kind of number, the double. This is the one place where it becomes an integer of the program.
// A plain C# cast would depend on the processor for values that do not fit.
using System.Globalization;

namespace Korvel;

public static class Numbers
{
    /// <summary>Cuts a number off toward zero. NaN becomes 0; too large becomes the nearest end, but +infinity the smallest value.</summary>
    public static int ToInt32(double value)
    {
        if (value > int.MinValue && value < int.MaxValue)
            return (int)value;
        if (double.IsNaN(value))
            return 0;
        return value < 0 || double.IsPositiveInfinity(value) ? int.MinValue : int.MaxValue;
    }

    public static long ToInt64(double value)
    {
        if (value > long.MinValue && value < long.MaxValue)
            return (long)value;
        if (double.IsNaN(value))
            return 0;
        return value < 0 || double.IsPositiveInfinity(value) ? long.MinValue : long.MaxValue;
    }

    /// <summary>A negative number keeps the bits that it has as an int: −1 is 4294967295. One that is too large is the largest value.</summary>
    public static uint ToUInt32(double value)
    {
        if (value >= 0 && value < uint.MaxValue)
            return (uint)value;
        if (double.IsNaN(value))
            return 0;
        return value < 0 ? (uint)ToInt32(value) : uint.MaxValue;
    }

    public static ulong ToUInt64(double value)
    {
        if (value >= 0 && value < ulong.MaxValue)
            return (ulong)value;
        if (double.IsNaN(value))
            return 0;
        return value < 0 ? (ulong)ToInt64(value) : ulong.MaxValue;
    }

    /// <summary>Turns a number into a narrow field of a record: by the rules of 32 bits, then the low bits.</summary>
    public static byte ToByte(double value) => (byte)ToInt32(value);

    /// <summary>Reads a number as people write it in content: 1.5 and .5, but not 1,5, which would otherwise pass for fifteen, and nothing endless.</summary>
    public static bool TryRead(string text, out float number) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);
}
