using System.Diagnostics.CodeAnalysis;
using System.Reflection;
using System.Runtime.CompilerServices;

namespace Korvel.Vosk.Core;

public static partial class Extensions
{
    public static readonly DateTime UnixEpoch = DateTime.UnixEpoch;

    public static bool BitIsSet(this uint self, int bit) => (self >> bit & 1) != 0;

    public static uint BitSet(this uint self, int bit, bool flag) => flag ? self | 1u << bit : self & ~(1u << bit);

    public static void MaskSet(ref this long mask, int bit, bool val) => mask = val ? mask | 1L << bit : mask & ~(1L << bit);

    public static bool MaskIsSet(this long mask, int bit) => (mask >> bit & 1) != 0;

    public static bool ToBool(this byte value) => value != 0;

    public static byte ToByte(this bool value) => value ? (byte)1 : (byte)0;

    /// <summary>Returns the seconds since 1970 (Unix time). A date without a time zone counts as local time.</summary>
    public static double ToStamp(this DateTime date) => (date.ToUniversalTime() - UnixEpoch).TotalSeconds;

    public static DateTime ToDateTime(this double unix_stamp) => unix_stamp.ToDateTimeUTC().ToLocalTime();

    public static DateTime ToDateTimeUTC(this double unix_stamp) => UnixEpoch.AddSeconds(unix_stamp);

    public static DateTime ToDateTime(this uint unix_stamp) => ((double)unix_stamp).ToDateTime();

    public static DateTime ToDateTimeUTC(this uint unix_stamp) => ((double)unix_stamp).ToDateTimeUTC();

    public static bool IsSameDay(this DateTime date_time, DateTime other) => date_time.Date == other.Date;

    public static DateTime Max(this DateTime lhs, DateTime rhs) => lhs > rhs ? lhs : rhs;

    public static TimeSpan Max(this TimeSpan lhs, TimeSpan rhs) => lhs > rhs ? lhs : rhs;

    /// <summary>Whether the date was ever set: dates up to the beginning of 1970 stand for "never".</summary>
    public static bool IsValid(this DateTime date)
    {
        var epoch = date.Kind == DateTimeKind.Local ? UnixEpoch.ToLocalTime() : UnixEpoch;
        return date.Ticks > epoch.Ticks;
    }

    public static int Max(params int[] values) => values.Length == 0 ? 0 : Enumerable.Max(values);

    /// <summary>Returns a color for a number. Neighbouring numbers get very different colors.</summary>
    public static Color AsColor(this int n)
    {
        uint h = (uint)n;
        h = h + 0x7ed55d16 + (h << 12);
        h = h ^ 0xc761c23c ^ h >> 19;
        h = h + 0x165667b1 + (h << 5);
        h = h + 0xd3a2646c ^ h << 9;
        h = h + 0xfd7046c5 + (h << 3);
        h = h ^ 0xb55a4f09 ^ h >> 16;
        float r = h & 0xff, g = h >> 8 & 0xff, b = h >> 16 & 0xff;
        float lo = MathF.Min(r, MathF.Min(g, b)), hi = MathF.Max(r, MathF.Max(g, b));
        float s = 0.75f / (hi - lo);
        return lo == hi ? new(0.75f, 0, 0) : new((r - lo) * s, (g - lo) * s, (b - lo) * s);
    }

    public static Color SetAlpha(this Color color, float value) => color.WithAlpha(value);

    /// <summary>Throws the exception of a full disk, to try how the game reacts.</summary>
    [DoesNotReturn]
    public static void SimulateStorageFullException() =>
        throw new IOException("Pretending that storage is full!", Util.ErrorHandlingExtensions.SimulatedStorageFull);

    public static bool IsValid(this Vector3 v) => !float.IsNaN(v.X) && !float.IsNaN(v.Y) && !float.IsNaN(v.Z);

    public static Vector2 FromXZ(this Vector3 vector) => new(vector.X, vector.Z);

    public static Vector3 FromXY(this Vector2 vector) => new(vector.X, 0, vector.Y);

    public static Vector3 ToXZ(this Vector3 vector) => vector with { Y = 0 };

    public static void InvertVectors(ref Vector3 vector_a, ref Vector3 vector_b) => (vector_a, vector_b) = (vector_b, vector_a);

    public static float GetMaxX(this IReadOnlyList<Vector3> list) => list.Aggregate(float.MinValue, (most, point) => MathF.Max(most, point.X));

    public static float GetMaxY(this IReadOnlyList<Vector3> list) => list.Aggregate(float.MinValue, (most, point) => MathF.Max(most, point.Y));

    /// <summary>Estimates the memory of an object and everything it refers to, in bytes.</summary>
    /// <param name="is_top">False to leave out what the last call has already counted.</param>
    public static int GetApproxMemSize(this object? obj, int str_symb_size = 2, bool is_top = true)
    {
        var counted = Host.Current.Store<CountedObjects>();
        if (is_top)
            counted.Clear();
        return Measure(obj, str_symb_size, counted);
    }

    sealed class CountedObjects : HashSet<object>;

    static int Measure(object? obj, int letter, HashSet<object> met)
    {
        if (!met.Add(obj ?? DBNull.Value))
            return 0;
        if (obj == null)
            return IntPtr.Size;
        int total = 0;
        for (var type = obj.GetType(); type != null; type = type.BaseType)
            foreach (var field in type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
            {
                if (field.FieldType.IsValueType)
                {
                    total += SizeOf(field.FieldType);
                    continue;
                }
                total += IntPtr.Size;
                object? value = field.GetValue(obj);
                if (value is string text)
                    total += letter * text.Length;
                else if (!field.FieldType.IsArray)
                    total += Measure(value, letter, met);
                else if (value is Array array)
                    total += array.Length * (SizeOf(field.FieldType.GetElementType()!) + (value is string[] ? letter : 0));
            }
        return total;

        static int SizeOf(Type type) => type.IsEnum ? 4 : type.IsValueType ? RuntimeHelpers.SizeOf(type.TypeHandle) : IntPtr.Size;
    }
}
