/*
 * Replaces the generator of Random with one whose whole state is a single number. Each result
 * takes the high bits of one Bits call, and NextBytes makes one call per byte, so the kind and
 * number of calls decide where the sequence stands.
 */
namespace Korvel.Engine;

/// <summary>Random numbers that can be repeated: save <see cref="State"/> and restore it later.</summary>
public sealed class SeededRandom(int seed) : Random
{
    public ulong State { get; set; } = (uint)seed;

    public override int Next() => (int)(Bits() >> 33);

    public override int Next(int maxValue) => Next(0, maxValue);

    public override int Next(int minValue, int maxValue)
    {
        ArgumentOutOfRangeException.ThrowIfGreaterThan(minValue, maxValue);
        // Scales 32 random bits to the range: half of their span with a range of 10 gives 5. The
        // subtraction uses long because int.MaxValue - int.MinValue does not fit an int.
        return (int)(minValue + (long)((Bits() >> 32) * (ulong)((long)maxValue - minValue) >> 32));
    }

    public override double NextDouble() => Sample();

    /// <summary>
    /// 24 bits fit a float exactly, so the result stays below 1.
    /// </summary>
    public override float NextSingle() => (Bits() >> 40) / (float)(1 << 24);

    public override void NextBytes(byte[] buffer) => NextBytes(buffer.AsSpan());

    public override void NextBytes(Span<byte> buffer)
    {
        foreach (ref byte part in buffer)
            part = (byte)(Bits() >> 56);
    }

    protected override double Sample() => (Bits() >> 11) / (double)(1UL << 53);

    /// <summary>Returns 64 random bits, calculated with the SplitMix64 algorithm.</summary>
    ulong Bits()
    {
        ulong bits = State += 0x9E3779B97F4A7C15;
        bits = (bits ^ bits >> 30) * 0xBF58476D1CE4E5B9;
        bits = (bits ^ bits >> 27) * 0x94D049BB133111EB;
        return bits ^ bits >> 31;
    }
}
