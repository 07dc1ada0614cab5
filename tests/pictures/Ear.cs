using Korvel.Desktop;

namespace Korvel.Pictures;

/// <summary>Measures how loud a sound is for people (ITU-R BS.1770, EBU R 128).</summary>
sealed class Ear
{
    /// <summary>A filter of second order for stereo sound.</summary>
    sealed class Pass(float b0, float b1, float b2, float a1, float a2)
    {
        readonly float[] _first = new float[2], _second = new float[2];

        public float Next(float value, int side)
        {
            float result = b0 * value + _first[side];
            _first[side] = b1 * value - a1 * result + _second[side];
            _second[side] = b2 * value - a2 * result;
            return result;
        }

        public static Pass High(float frequency, float quality)
        {
            float k = MathF.Tan(MathF.PI * frequency / Synthesizer.Rate), scale = 1 / (1 + k / quality + k * k);
            return new(scale, -2 * scale, scale, 2 * (k * k - 1) * scale, (1 - k / quality + k * k) * scale);
        }

        /// <summary>Amplifies high frequencies, as the human head does.</summary>
        public static Pass Head()
        {
            float k = MathF.Tan(MathF.PI * 1681.974f / Synthesizer.Rate), part = k / 0.7071752f;
            float high = MathF.Pow(10, 3.99984f / 20), middle = MathF.Pow(high, 0.4996668f), scale = 1 / (1 + part + k * k);
            return new((high + middle * part + k * k) * scale, 2 * (k * k - high) * scale, (high - middle * part + k * k) * scale,
                2 * (k * k - 1) * scale, (1 - part + k * k) * scale);
        }
    }

    readonly Pass[] _passes;
    readonly List<double> _energies = [];

    public Ear(bool isSmallSpeaker = false)
    {
        Pass[] own = [Pass.Head(), Pass.High(38.13547f, 0.500327f)];
        _passes = isSmallSpeaker ? [.. own, Pass.High(400, 0.541f), Pass.High(400, 1.307f)] : own;
    }

    /// <summary>Adds a block of samples. All blocks need the same length, which is at most a tenth of a second.</summary>
    public void Hear(ReadOnlySpan<float> samples)
    {
        double energy = 0;
        for (int i = 0; i < samples.Length; i++)
        {
            float value = samples[i];
            foreach (var pass in _passes)
                value = pass.Next(value, i % 2);
            energy += value * value;
        }
        _energies.Add(energy / (samples.Length / 2));
    }

    /// <summary>Finds the loudest part of the sound, and returns its loudness in LUFS.</summary>
    /// <param name="first">The block at which the search begins. Each call of <see cref="Hear"/> adds one block.</param>
    /// <param name="count">The number of blocks at which a part may begin.</param>
    /// <param name="stretch">The length of a part in blocks.</param>
    public float Loudest(int first, int count, int stretch)
    {
        double loudest = 0;
        for (int i = first; i < first + count && i + stretch <= _energies.Count; i++)
            loudest = Math.Max(loudest, Mean(i, stretch));
        return Decibels(loudest);
    }

    /// <summary>Returns the loudness (LUFS) of the whole sound, leaving out silent parts.</summary>
    public float Overall(int blocksASecond)
    {
        var parts = Parts(blocksASecond * 4 / 10, blocksASecond / 10, -70);
        if (parts.Count == 0)
            return Decibels(0);
        float usual = Decibels(parts.Average());
        return Decibels(parts.Where(part => Decibels(part) > usual - 10).Average());
    }

    /// <summary>Returns the difference between loud and quiet parts, in loudness units (LU).</summary>
    public float Range(int blocksASecond)
    {
        var parts = Parts(blocksASecond * 3, blocksASecond, -70);
        float usual = Decibels(parts.Average());
        double[] order = [.. parts.Where(part => Decibels(part) > usual - 20).Order()];
        return Decibels(order[(int)((order.Length - 1) * 0.95f)]) - Decibels(order[(int)((order.Length - 1) * 0.1f)]);
    }

    List<double> Parts(int length, int step, float quietest)
    {
        var parts = new List<double>();
        for (int i = 0; i + length <= _energies.Count; i += step)
            if (Decibels(Mean(i, length)) > quietest)
                parts.Add(Mean(i, length));
        return parts;
    }

    double Mean(int first, int count)
    {
        double sum = 0;
        for (int i = first; i < first + count; i++)
            sum += _energies[i];
        return sum / count;
    }

    static float Decibels(double energy) => energy <= 0 ? -120 : (float)(10 * Math.Log10(energy)) - 0.691f;
}
