// Creates the sounds that content/sounds describes. Notes are calculated in parallel but mixed in their order, so that the result is always the same.
namespace Korvel.Desktop;

/// <summary>A sound in one or more variations. Its sample rate is <see cref="Synthesizer.Rate"/>.</summary>
/// <param name="takes">The samples of each variation, left and right in turn. short.MaxValue stands for the volume <see cref="Headroom"/>.</param>
sealed class SoundData(short[][] takes, bool isTuned = false)
{
    /// <summary>The highest volume that samples can have. Speakers only play volumes up to 1, so the mixer compresses loud samples.</summary>
    public const float Headroom = 2;

    public short[][] Takes => takes;

    /// <summary>Whether the sound has notes that must fit the music. Its pitch is then never changed at random.</summary>
    public bool IsTuned => isTuned;
}

static class Synthesizer
{
    public const int Rate = 44100;

    /// <summary>Increase this when a recipe sounds different than before. Old cached files are then ignored.</summary>
    public const string Version = "2";

    /// <summary>Number of samples after which slowly changing values, such as the volume of a note, are calculated again.</summary>
    const int Block = 16;

    /// <summary>Volume below which a note cannot be heard any more.</summary>
    const float Silence = 0.0008f;

    public static SoundData Make(Recipe recipe) =>
        new([.. Enumerable.Range(0, recipe.Takes).Select(take => Make(take == 0 ? recipe : recipe.Vary(take), take))], recipe.IsTuned);

    static short[] Make(Recipe recipe, int take)
    {
        int length = (int)(recipe.Seconds * Rate);
        // Notes that still sound at the end of a loop are mixed into its beginning.
        int tail = recipe.IsLoop ? 4 * Rate : 0;
        var mix = new float[(length + tail) * 2];
        foreach (var part in recipe.Notes.Chunk(32))        // all notes at once would take hundreds of MB
        {
            var played = new (int Start, float[] Samples)[part.Length];
            Parallel.For(0, part.Length, i => played[i] = Play(part[i], recipe, length + tail, take));
            foreach (var (start, sound) in played)
                for (int i = 0; i < sound.Length; i++)
                    mix[start * 2 + i] += sound[i];
        }
        if (recipe.Room > 0)
            AddRoom(mix, recipe.Room, recipe.RoomSize);
        for (int i = length * 2; i < mix.Length; i++)
            mix[i - length * 2] += mix[i];

        var samples = new short[length * 2];
        float scale = recipe.Volume / MathF.Max(Loudness(mix.AsSpan(0, samples.Length)), 1e-6f) / SoundData.Headroom;
        int fade = recipe.IsLoop ? 0 : Rate / 100;
        for (int i = 0; i < samples.Length; i++)
        {
            float end = fade == 0 ? 1 : MathF.Min(1, (length - i / 2) / (float)fade);
            samples[i] = (short)(Math.Clamp(mix[i] * scale, -1, 1) * end * short.MaxValue);
        }
        return samples;
    }

    /// <summary>Returns the average volume in the loudest tenth of a second. Frequencies below 150 Hz do not count.</summary>
    internal static float Loudness(ReadOnlySpan<float> samples)
    {
        const int parts = 10, part = Rate / 10 / parts;
        Filter left = new(150), right = new(150);
        Span<double> latest = stackalloc double[parts];
        double loudest = 0;
        for (int i = 0, number = 0; i < samples.Length; number++)
        {
            double energy = 0;
            for (int end = Math.Min(samples.Length, i + part * 2); i < end; i += 2)
            {
                float l = left.Pass(samples[i]), r = right.Pass(samples[i + 1]);
                energy += l * l + r * r;
            }
            latest[number % parts] = energy;
            double sum = 0;
            foreach (double value in latest)
                sum += value;
            loudest = Math.Max(loudest, sum);
        }
        return (float)Math.Sqrt(loudest / (part * parts * 2));
    }

    static (int Start, float[] Samples) Play(Note note, Recipe recipe, int length, int take)
    {
        int start = (int)(note.Start * Rate);
        float longest = 0;
        foreach (var layer in note.Instrument)
            longest = MathF.Max(longest, layer.At + (recipe.IsLoop ? LengthOf(layer, note.Length) : note.Length));
        var samples = new float[Math.Max(0, Math.Min((int)(longest * Rate), length - start)) * 2];
        for (int i = 0; i < note.Instrument.Length; i++)
            for (int voice = 0; voice < note.Instrument[i].Voices; voice++)
                Add(samples, note.Instrument[i], note, voice, recipe.IsLoop, i * 31 + voice * 7 + start + take * 7919);
        return (start, samples);
    }

    /// <summary>Returns the seconds for which one layer of an instrument can be heard.</summary>
    static float LengthOf(Layer layer, float held)
    {
        float fallen = layer.Fall > 0 ? layer.Attack + layer.Fall * 7 : float.MaxValue;
        return MathF.Min(fallen, held + layer.Release * 7);
    }

    static void Add(float[] samples, Layer layer, Note note, int voice, bool releases, int seed)
    {
        float side = layer.Voices == 1 ? 0 : 2f * voice / (layer.Voices - 1) - 1;      // from -1 for the first voice to 1 for the last
        float tune = note.Frequency * MathF.Pow(2, side * layer.Spread / 1200);
        float pan = Math.Clamp(layer.Pan + side * 0.7f, -1, 1), volume = layer.Volume * note.Volume / MathF.Sqrt(layer.Voices);
        float left = volume * MathF.Sqrt((1 - pan) / 2) * 1.414f, right = volume * MathF.Sqrt((1 + pan) / 2) * 1.414f;
        var filter = new Filter();
        uint random = (uint)seed * 747796405 + 2891336453;
        double phase = layer.Wave == Wave.Sine ? 0 : (random >> 8) / 16777216.0, modulator = 0;
        int first = (int)(layer.At * Rate);
        float strength = StrengthAt(layer, 0, note.Length, releases);
        for (int block = first; block * 2 < samples.Length; block += Block)
        {
            float time = (block - first) / (float)Rate, next = StrengthAt(layer, time + (float)Block / Rate, note.Length, releases);
            if (next < Silence && strength < Silence && time > layer.Attack)
                break;
            float step = (layer.To + (layer.From - layer.To) * MathF.Exp(-time / layer.Glide)) * tune / Rate;
            filter.Tune(layer, time);
            int end = Math.Min(block + Block, samples.Length / 2);
            for (int i = block; i < end; i++)
            {
                strength += (next - strength) / (block + Block - i);
                float value;
                if (layer.Wave == Wave.Noise)
                {
                    random = random * 1664525 + 1013904223;
                    value = (int)random / (float)int.MaxValue;
                }
                else
                {
                    double at = phase;
                    if (layer.Modulation.Y > 0)
                    {
                        modulator = (modulator + step * layer.Modulation.X) % 1;
                        at += layer.Modulation.Y * strength * MathF.Sin((float)modulator * MathF.Tau) / MathF.Tau;
                    }
                    value = Shape(layer.Wave, at, step);
                    phase += step;
                }
                value = filter.Pass(value);
                if (layer.Drive > 0)
                    value = MathF.Tanh(value * (1 + layer.Drive * 8)) * (1 - 0.3f * MathF.Min(1, layer.Drive));
                samples[i * 2] += value * strength * left;
                samples[i * 2 + 1] += value * strength * right;
            }
        }
    }

    static float StrengthAt(Layer layer, float time, float held, bool releases)
    {
        float strength = time < layer.Attack ? time / layer.Attack
            : layer.Fall > 0 ? MathF.Exp((layer.Attack - time) / layer.Fall) : 1;
        if (releases && time > held)
            strength *= MathF.Exp((held - time) / layer.Release);
        if (layer.Tremble.X > 0)
            strength *= 1 - layer.Tremble.Y * (0.5f + 0.5f * MathF.Sin(time * layer.Tremble.X * MathF.Tau));
        return strength;
    }

    static float Shape(Wave wave, double phase, float step)
    {
        float at = (float)(phase - Math.Floor(phase));
        return wave switch
        {
            Wave.Sine => MathF.Sin(at * MathF.Tau),
            Wave.Triangle => 4 * MathF.Abs(at - 0.5f) - 1,
            Wave.Saw => 2 * at - 1 - Smooth(at, step),
            _ => (at < 0.5f ? 1 : -1) + Smooth(at, step) - Smooth((at + 0.5f) % 1, step),
        };

        // Smooths the jumps of saw and square waves. Otherwise high notes would whistle.
        static float Smooth(float at, float step)
        {
            if (at < step)
            {
                at /= step;
                return at + at - at * at - 1;
            }
            if (at > 1 - step)
            {
                at = (at - 1) / step;
                return at * at + at + at + 1;
            }
            return 0;
        }
    }

    /// <summary>Removes high frequencies, low frequencies or both.</summary>
    struct Filter
    {
        Half _low, _high;

        /// <summary>Creates a filter that removes all frequencies below a limit in Hz.</summary>
        public Filter(float high) => _high.Tune(high, 0.7f);

        public void Tune(Layer layer, float time)
        {
            if (layer.Low > 0)
                _low.Tune(layer.LowTo + (layer.Low - layer.LowTo) * MathF.Exp(-time / layer.LowGlide), layer.Peak);
            if (layer.High > 0)
                _high.Tune(layer.High, 0.7f);
        }

        public float Pass(float value)
        {
            if (_low.IsTuned)
                value = _low.Pass(value, high: false);
            return _high.IsTuned ? _high.Pass(value, high: true) : value;
        }

        /// <summary>A filter that removes the frequencies on one side of a limit.</summary>
        struct Half
        {
            float _first, _second, _g, _k, _scale;

            public readonly bool IsTuned => _scale > 0;

            /// <param name="frequency">Limit in Hz. The filter removes either the frequencies above it or those below it.</param>
            /// <param name="peak">Factor for the volume of the frequencies at the limit. Above 1 they stand out.</param>
            public void Tune(float frequency, float peak)
            {
                _g = MathF.Tan(MathF.PI * Math.Clamp(frequency, 10, Rate * 0.45f) / Rate);
                _k = 1 / peak;
                _scale = 1 / (1 + _g * (_g + _k));
            }

            /// <param name="high">True to remove the low frequencies, false to remove the high ones.</param>
            public float Pass(float value, bool high)
            {
                float top = (value - (_k + _g) * _first - _second) * _scale;
                float middle = _g * top + _first, bottom = _g * middle + _second;
                _first = _g * top + middle;
                _second = _g * middle + bottom;
                return high ? top : bottom;
            }
        }
    }

    /// <summary>Adds the reverb of a room, with eight delays that feed each other.</summary>
    static void AddRoom(float[] mix, float strength, float size)
    {
        ReadOnlySpan<int> lengths = [1117, 1361, 1597, 1847, 2111, 2371, 2683, 2969];
        var lines = new float[8][];
        var dark = new float[8];
        Span<float> read = stackalloc float[8];
        for (int i = 0; i < 8; i++)
            lines[i] = new float[(int)(lengths[i] * (0.5f + size))];
        Filter leftEar = new(220), rightEar = new(220);
        float feedback = 0.62f + 0.3f * Math.Clamp(size, 0, 1);
        for (int i = 0; i < mix.Length / 2; i++)
        {
            float sum = 0;
            for (int line = 0; line < 8; line++)
            {
                dark[line] += 0.45f * (lines[line][i % lines[line].Length] - dark[line]);
                read[line] = dark[line];
                sum += dark[line];
            }
            float left = leftEar.Pass(mix[i * 2]), right = rightEar.Pass(mix[i * 2 + 1]);
            for (int line = 0; line < 8; line++)
                lines[line][i % lines[line].Length] = (line % 2 == 0 ? left : right) * 0.35f + feedback * (read[line] - sum / 4);
            mix[i * 2] += strength * (read[0] - read[2] + read[4] - read[6]);
            mix[i * 2 + 1] += strength * (read[1] - read[3] + read[5] - read[7]);
        }
    }
}
