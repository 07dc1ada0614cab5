// Converts the numbers of scripts, which are all doubles, to the integer types of C#.
using System.Globalization;

namespace Korvel;

public static class Numbers
{
    /// <summary>Cuts off the fraction. Returns the nearest int for a number that does not fit, 0 for NaN, and int.MinValue for infinity.</summary>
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

    /// <summary>A negative number becomes the uint that has the same bits as the int: -1 becomes 4294967295.</summary>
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

    public static byte ToByte(double value) => (byte)ToInt32(value);

    /// <summary>Reads a number from a content file. Accepts 1.5, but neither 1,5 nor infinity.</summary>
    public static bool TryRead(string text, out float number) =>
        float.TryParse(text, NumberStyles.Float, CultureInfo.InvariantCulture, out number) && float.IsFinite(number);
}
