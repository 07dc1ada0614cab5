// Mixes everything that sounds at the moment. The sound device asks for samples on a thread of its own; what the game does
// arrives between two of its requests.
namespace Korvel.Desktop;

sealed class Mixer
{
    const int MostVoices = 32, MostOfAKind = 5;

    /// <summary>Seconds that a change of volume takes, so that it does not crack; and that loops take to come and to go.</summary>
    const float Softness = 0.012f, LoopFade = 0.35f;

    /// <summary>What starts twice within these seconds is one sound: the pellets of a shotgun, four stars at once.</summary>
    const float Together = 0.02f;

    /// <summary>What is heard again and again differs by so much in pitch.</summary>
    const float Detuning = 0.03f;

    /// <summary>Loops step back to this share while the rest is loud, and return within so many seconds.</summary>
    const float SteppedBack = 0.6f, Return = 0.9f;

    /// <summary>Makes a whole fight about as loud as games are (-18 LUFS), and leaves room for peaks.</summary>
    const float Level = 0.84f;

    /// <summary>Seconds in which slow motion is heard to begin and to end; and what passes then, in Hz.</summary>
    const float PaceChange = 0.06f, DullBorder = 700;

    /// <summary>A peak that counts as loud.</summary>
    const float Loud = 0.35f;

    sealed class Voice
    {
        public object Owner = null!;
        public SoundData Data = null!;
        public short[] Samples = [];
        public double At;
        public long Begun;
        public float Volume, WantedVolume, Pitch, Detuned;
        public bool Loops, Ends;

        public int Length => Samples.Length / 2;
    }

    readonly Lock _lock = new();
    readonly List<Voice> _voices = [];
    readonly Stack<Voice> _unused = new();
    readonly Dictionary<SoundData, int> _takes = [];
    readonly Random _random = new(1);
    float[] _loops = [];
    long _now;
    float _volume = 1, _wantedVolume = 1, _loudness, _pace = 1, _wantedPace = 1, _dullLeft, _dullRight;
    bool _isPaused;

    public void Play(object owner, SoundData data, float volume, float pitch, bool loops, bool overlapping)
    {
        lock (_lock)
        {
            int alike = 0;
            Voice? oldest = null;
            foreach (var running in _voices)
                if (!running.Loops && !running.Ends && running.Data == data)
                {
                    if (_now - running.Begun < Together * Synthesizer.Rate)
                        return;
                    oldest ??= running;
                    alike++;
                }
            if (alike >= MostOfAKind)
                oldest!.Ends = true;
            if (!overlapping)
                End(owner);
            if (_voices.Count >= MostVoices)
                Remove(Oldest());
            var voice = _unused.Count > 0 ? _unused.Pop() : new Voice();
            (voice.Owner, voice.Data, voice.Samples, voice.Loops, voice.Ends) = (owner, data, data.Takes[NextTake(data)], loops, false);
            (voice.Volume, voice.WantedVolume, voice.Pitch, voice.Begun) = (loops ? 0 : volume, volume, pitch, _now);
            voice.Detuned = loops || data.IsTuned || data.Takes.Length == 1 ? 1 : 1 + (_random.NextSingle() * 2 - 1) * Detuning;
            voice.At = loops ? StartInStep(voice) : 0;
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

    /// <param name="pace">Below 1 everything plays more slowly, and what is high is lost.</param>
    public void SetAll(float volume, bool isPaused, float pace = 1)
    {
        lock (_lock)
            (_wantedVolume, _isPaused, _wantedPace) = (volume, isPaused, pace);
    }

    /// <summary>Fills a buffer with left and right samples in turn, from -1 to 1.</summary>
    public void Mix(Span<float> buffer)
    {
        buffer.Clear();
        lock (_lock)
        {
            if (_loops.Length < buffer.Length)
                _loops = new float[buffer.Length];
            var music = _loops.AsSpan(0, buffer.Length);
            music.Clear();
            _pace += (_wantedPace - _pace) * (1 - MathF.Exp(-buffer.Length / 2 / (PaceChange * Synthesizer.Rate)));
            float towards = 1 / (Softness * Synthesizer.Rate), volume = _volume, wanted = _isPaused ? 0 : _wantedVolume;
            if (!(_isPaused && _volume < 0.001f))
            {
                for (int i = _voices.Count - 1; i >= 0; i--)
                    if (!Add(_voices[i].Loops ? music : buffer, _voices[i], 0.5f + 0.5f * _pace))
                        Remove(i);
                _now += buffer.Length / 2;
            }
            StepBack(music, buffer);
            for (int i = 0; i < buffer.Length; i += 2)
            {
                volume += (wanted - volume) * towards;
                var (left, right) = Dull(buffer[i] + music[i], buffer[i + 1] + music[i + 1]);
                (buffer[i], buffer[i + 1]) = (Limit(left * volume), Limit(right * volume));
            }
            _volume = volume;
        }

        // Bends what is too loud instead of cutting it.
        static float Limit(float value) => MathF.Abs(value) < 0.6f ? value
            : MathF.CopySign(0.6f + 0.4f * MathF.Tanh((MathF.Abs(value) - 0.6f) / 0.4f), value);
    }

    /// <summary>Takes away what is high, the more the slower everything is.</summary>
    (float Left, float Right) Dull(float left, float right)
    {
        const float passes = DullBorder * MathF.Tau / Synthesizer.Rate;
        _dullLeft += (left - _dullLeft) * passes;
        _dullRight += (right - _dullRight) * passes;
        return _pace > 0.999f ? (left, right) : (float.Lerp(_dullLeft, left, _pace * _pace), float.Lerp(_dullRight, right, _pace * _pace));
    }

    /// <summary>False when the voice is at its end.</summary>
    static bool Add(Span<float> buffer, Voice voice, float pace)
    {
        const float scale = Level * SoundData.Headroom / short.MaxValue;
        short[] samples = voice.Samples;
        int length = voice.Length;
        // An exponential fade has done 95 % of its way after three of its times.
        float towards = 1 / ((voice.Loops ? LoopFade / 3 : Softness) * Synthesizer.Rate), step = voice.Pitch * voice.Detuned * pace;
        for (int i = 0; i < buffer.Length; i += 2)
        {
            if (voice.At >= length - 1 && !voice.Loops)
                return false;
            int at = (int)voice.At, next = at + 1 < length ? at + 1 : 0;
            float part = (float)(voice.At - at);
            voice.Volume += ((voice.Ends ? 0 : voice.WantedVolume) - voice.Volume) * towards;
            buffer[i] += voice.Volume * scale * float.Lerp(samples[at * 2], samples[next * 2], part);
            buffer[i + 1] += voice.Volume * scale * float.Lerp(samples[at * 2 + 1], samples[next * 2 + 1], part);
            voice.At += step;
            if (voice.At >= length && voice.Loops)
                voice.At -= length;
        }
        return !voice.Ends || voice.Volume > 0.001f;
    }

    /// <summary>Music makes room for what the player has to hear: at once, and back slowly, so that one does not notice it.</summary>
    void StepBack(Span<float> music, ReadOnlySpan<float> rest)
    {
        const float rise = 1 / (0.004f * Synthesizer.Rate), fall = 1 / (Return * Synthesizer.Rate);
        for (int i = 0; i < music.Length; i += 2)
        {
            float peak = MathF.Min(Loud, MathF.Max(MathF.Abs(rest[i]), MathF.Abs(rest[i + 1])));
            _loudness += (peak - _loudness) * (peak > _loudness ? rise : fall);
            float share = 1 - (1 - SteppedBack) * _loudness / Loud;
            music[i] *= share;
            music[i + 1] *= share;
        }
    }

    /// <summary>Loops of one length are layers of one piece: who joins begins where the others are.</summary>
    double StartInStep(Voice joining)
    {
        foreach (var voice in _voices)
            if (voice.Loops && voice.Length == joining.Length && !ReferenceEquals(voice.Owner, joining.Owner))
                return voice.At;
        return 0;
    }

    /// <summary>Draws the take that plays next, never the same twice in a row.</summary>
    int NextTake(SoundData data)
    {
        int count = data.Takes.Length;
        return _takes[data] = count == 1 ? 0 : (_takes.GetValueOrDefault(data) + _random.Next(1, count)) % count;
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
        (voice.Owner, voice.Data, voice.Samples) = (null!, null!, []);
        _unused.Push(voice);
        _voices.RemoveAt(index);
    }
}
