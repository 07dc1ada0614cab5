// Measures the sounds of a whole fight:
//
//   tests/picture hear LEVEL [seed=1] [to=FOLDER]
//
// Prints how often each sound was played, how often it could be heard among the others, and how loud everything is together. Saves the
// fight as a sound file, too.
using Korvel.Desktop;

namespace Korvel.Pictures;

sealed class Hearing : IAudioDevice
{
    const int FramesASecond = 60, Samples = Synthesizer.Rate / FramesASecond, Spectrum = 1024;

    /// <summary>The number of frames that are checked after the start of a sound.</summary>
    const int CheckedFrames = FramesASecond / 5;

    /// <summary>The number of frames that are checked after the start of a sound that repeats.</summary>
    const int CheckedFramesOfLoop = FramesASecond * 2;

    /// <summary>A sound counts as heard if it is audible in this many of the checked frames.</summary>
    const int EnoughFrames = 2;

    /// <summary>A sound that is weaker than this cannot be heard, even if nothing else is playing.</summary>
    const float Silence = 1e-7f;

    /// <summary>Limits of frequency bands in Hz. People only hear the loudest sound in a band.</summary>
    static readonly int[] Bands = [200, 300, 400, 510, 630, 770, 920, 1080, 1270, 1480, 1720, 2000, 2320, 2700, 3150, 3700, 4400, 5300, 6400, 7700, 9500, 12000];

    /// <summary>All sounds with the same name. Their mixer contains no other sounds.</summary>
    sealed class Kind
    {
        public readonly Mixer Mixer = new();
        public readonly Ear Ear = new();
        public readonly List<float[]> Heard = [];
        public readonly List<int> Starts = [];
        public int CheckedFrames = Hearing.CheckedFrames;
    }

    readonly Dictionary<string, SoundData> _made = [];
    readonly SortedDictionary<string, Kind> _kinds = new(StringComparer.Ordinal);
    readonly Mixer _all = new();
    readonly Ear _ear = new(), _smallSpeaker = new(isSmallSpeaker: true);
    readonly List<float> _samples = [];
    readonly float[] _buffer = new float[Samples * 2];
    int _frame = -1;

    public static void Measure(Reel reel, string file)
    {
        var hearing = new Hearing();
        reel.Play(_ => hearing.Step(), onStart: () => AudioOutput.Current.Device = hearing);
        hearing.Print();
        WaveFiles.Write(file, [.. hearing._samples]);
        Console.WriteLine(file);
    }

    public void Play(AudioSource source, AudioClip clip, bool overlapping)
    {
        bool loops = source.Loops && !overlapping;
        if (_frame < 0 && !loops)
            return;
        if (!_made.TryGetValue(clip.Name, out var sound))
            _made[clip.Name] = sound = Synthesizer.Make(Recipe.Read(clip));
        if (!_kinds.TryGetValue(clip.Name, out var kind))
            _kinds[clip.Name] = kind = new();
        while (kind.Heard.Count < _frame)
            Listen(kind);
        kind.CheckedFrames = loops ? CheckedFramesOfLoop : CheckedFrames;
        kind.Starts.Add(Math.Max(0, _frame));
        kind.Mixer.Play(source, sound, source.Volume, source.Pitch, loops, overlapping);
        _all.Play(source, sound, source.Volume, source.Pitch, loops, overlapping);
    }

    public void Stop(AudioSource source)
    {
        Each(mixer => mixer.Stop(source));
        if (_frame < 0)
            _kinds.Remove(source.Clip!.Name);       // a repeating sound that stops before the fight begins is not measured
    }

    public void Changed(AudioSource? source)
    {
        if (source is null)
            Each(mixer => mixer.SetAll(1, false, AudioOutput.Current.Pace));
        else
            Each(mixer => mixer.Change(source, source.Volume, source.Pitch));
    }

    void Each(Action<Mixer> change)
    {
        change(_all);
        foreach (var kind in _kinds.Values)
            change(kind.Mixer);
    }

    void Step()
    {
        _frame++;
        _all.Mix(_buffer);
        _samples.AddRange(_buffer);
        _ear.Hear(_buffer);
        _smallSpeaker.Hear(_buffer);
        foreach (var kind in _kinds.Values)
            while (kind.Heard.Count <= _frame)
                Listen(kind);
    }

    void Listen(Kind kind)
    {
        kind.Mixer.Mix(_buffer);
        kind.Ear.Hear(_buffer);
        kind.Heard.Add(StrengthOfBands(_buffer));
    }

    void Print()
    {
        Console.WriteLine("sound              played  heard   loudest     overall (LUFS)");
        foreach (var (name, kind) in _kinds)
        {
            int heard = kind.Starts.Count(start => IsHeard(kind, start));
            float loudness = kind.Starts.Select(start => kind.Ear.Loudest(start, kind.CheckedFrames, FramesASecond / 10)).Order().ElementAt(kind.Starts.Count / 2);
            Console.WriteLine($"{name,-16}{kind.Starts.Count,9}{heard * 100 / kind.Starts.Count,5} %{loudness,10:0.0}{kind.Ear.Overall(FramesASecond),10:0.0}");
        }
        float overall = _ear.Overall(FramesASecond);
        Console.WriteLine($"{_kinds.Count} sounds in {_frame / FramesASecond} s: {overall:0.0} LUFS, range {_ear.Range(FramesASecond):0.0} LU, "
            + $"{overall - _smallSpeaker.Overall(FramesASecond):0.0} dB lost on a small speaker, highest peak {_samples.Max(MathF.Abs):0.00}");
    }

    /// <summary>Whether people hear the sound: in at least one frequency band, it has to be louder than all other sounds together.</summary>
    bool IsHeard(Kind kind, int start)
    {
        int frames = 0;
        for (int frame = start; frame < Math.Min(start + kind.CheckedFrames, kind.Heard.Count); frame++)
            for (int band = 0; band < Bands.Length - 1; band++)
                if (kind.Heard[frame][band] > MathF.Max(Silence, _kinds.Values.Sum(other => other == kind ? 0 : other.Heard[frame][band])))
                {
                    frames++;
                    break;
                }
        return frames >= EnoughFrames;
    }

    static float[] StrengthOfBands(float[] samples)
    {
        Span<Complex> values = stackalloc Complex[Spectrum];
        values.Clear();
        for (int i = 0; i < Samples; i++)
            values[i] = (samples[i * 2] + samples[i * 2 + 1]) / 2 * (0.5 - 0.5 * Math.Cos(Math.Tau * i / Samples));
        Transform(values);
        var bands = new float[Bands.Length - 1];
        for (int band = 0; band < bands.Length; band++)
            for (int i = At(Bands[band]); i < At(Bands[band + 1]); i++)
                bands[band] += (float)(values[i].Magnitude * values[i].Magnitude) / Samples / Samples;
        return bands;

        static int At(int frequency) => frequency * Spectrum / Synthesizer.Rate;
    }

    /// <summary>A fast Fourier transform. The number of values must be a power of two.</summary>
    static void Transform(Span<Complex> values)
    {
        if (values.Length == 1)
            return;
        int half = values.Length / 2;
        var sorted = new Complex[values.Length];
        for (int i = 0; i < half; i++)
            (sorted[i], sorted[half + i]) = (values[i * 2], values[i * 2 + 1]);
        Transform(sorted.AsSpan(0, half));
        Transform(sorted.AsSpan(half));
        for (int i = 0; i < half; i++)
        {
            var turned = Complex.FromPolarCoordinates(1, -Math.PI * i / half) * sorted[half + i];
            (values[i], values[half + i]) = (sorted[i] + turned, sorted[i] - turned);
        }
    }
}
