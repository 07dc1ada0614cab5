// Mixes everything that sounds at the moment. The sound device asks for samples on a thread of its own; what the game does
// arrives between two of its requests.
namespace Korvel.Desktop;

sealed class Mixer
{
    const int MostVoices = 32;

    /// <summary>Seconds that a change of volume takes, so that it does not crack.</summary>
    const float Softness = 0.012f;

    sealed class Voice
    {
        public object Owner = null!;
        public SoundData Data = null!;
        public double At;
        public float Volume, WantedVolume, Pitch;
        public bool Loops, Ends;
    }

    readonly Lock _lock = new();
    readonly List<Voice> _voices = [];
    readonly Stack<Voice> _unused = new();
    float _volume = 1, _wantedVolume = 1;
    bool _isPaused;

    public void Play(object owner, SoundData data, float volume, float pitch, bool loops, bool overlapping)
    {
        lock (_lock)
        {
            if (!overlapping)
                End(owner);
            if (_voices.Count >= MostVoices)
                Remove(Oldest());
            var voice = _unused.Count > 0 ? _unused.Pop() : new Voice();
            (voice.Owner, voice.Data, voice.At, voice.Loops, voice.Ends) = (owner, data, 0, loops, false);
            (voice.Volume, voice.WantedVolume, voice.Pitch) = (volume, volume, pitch);
            _voices.Add(voice);
        }
    }

    public void Stop(object owner)
    {
        lock (_lock)
            End(owner);
    }

    public void Change(object owner, float volume, float pitch)
    {
        lock (_lock)
            foreach (var voice in _voices)
                if (ReferenceEquals(voice.Owner, owner) && !voice.Ends)
                    (voice.WantedVolume, voice.Pitch) = (volume, pitch);
    }

    public void SetAll(float volume, bool isPaused)
    {
        lock (_lock)
            (_wantedVolume, _isPaused) = (volume, isPaused);
    }

    /// <summary>Fills a buffer with left and right samples in turn, from -1 to 1.</summary>
    public void Mix(Span<float> buffer)
    {
        buffer.Clear();
        lock (_lock)
        {
            float towards = 1 / (Softness * Synthesiser.Rate), volume = _volume, wanted = _isPaused ? 0 : _wantedVolume;
            if (!(_isPaused && _volume < 0.001f))
                for (int i = _voices.Count - 1; i >= 0; i--)
                    if (!Add(buffer, _voices[i], towards))
                        Remove(i);
            for (int i = 0; i < buffer.Length; i += 2)
            {
                volume += (wanted - volume) * towards;
                buffer[i] = Limit(buffer[i] * volume);
                buffer[i + 1] = Limit(buffer[i + 1] * volume);
            }
            _volume = volume;
        }

        // Bends what is too loud instead of cutting it.
        static float Limit(float value) => MathF.Abs(value) < 0.6f ? value
            : MathF.CopySign(0.6f + 0.4f * MathF.Tanh((MathF.Abs(value) - 0.6f) / 0.4f), value);
    }

    /// <summary>False when the voice is at its end.</summary>
    static bool Add(Span<float> buffer, Voice voice, float towards)
    {
        short[] samples = voice.Data.Samples;
        int length = samples.Length / 2;
        for (int i = 0; i < buffer.Length; i += 2)
        {
            if (voice.At >= length - 1 && !voice.Loops)
                return false;
            int at = (int)voice.At, next = at + 1 < length ? at + 1 : 0;
            float part = (float)(voice.At - at);
            voice.Volume += ((voice.Ends ? 0 : voice.WantedVolume) - voice.Volume) * towards;
            buffer[i] += voice.Volume * float.Lerp(samples[at * 2], samples[next * 2], part) / short.MaxValue;
            buffer[i + 1] += voice.Volume * float.Lerp(samples[at * 2 + 1], samples[next * 2 + 1], part) / short.MaxValue;
            voice.At += voice.Pitch;
            if (voice.At >= length && voice.Loops)
                voice.At -= length;
        }
        return !voice.Ends || voice.Volume > 0.001f;
    }

    void End(object owner)
    {
        foreach (var voice in _voices)
            if (ReferenceEquals(voice.Owner, owner))
                voice.Ends = true;
    }

    int Oldest()
    {
        for (int i = 0; i < _voices.Count; i++)
            if (!_voices[i].Loops)
                return i;
        return 0;
    }

    void Remove(int index)
    {
        var voice = _voices[index];
        (voice.Owner, voice.Data) = (null!, null!);
        _unused.Push(voice);
        _voices.RemoveAt(index);
    }
}
