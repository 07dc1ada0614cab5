// Mixes all sounds that are playing. The sound device calls Mix on a thread of its own, hence the lock.
namespace Korvel.Desktop;

sealed class Mixer
{
    const int MostVoices = 32, MostOfAKind = 5;

    /// <summary>Seconds that a change of a sound's volume takes. The player would hear a sudden change as a crackle.</summary>
    const float Softness = 0.012f;

    /// <summary>Seconds in which music and other loops fade in and out.</summary>
    const float LoopFade = 0.35f;

    /// <summary>Seconds within which a sound cannot start twice. The pellets of a shotgun, for example, make only one sound.</summary>
    const float Together = 0.02f;

    /// <summary>Largest random change of the pitch, so that repeated sounds are not all the same.</summary>
    const float Detuning = 0.03f;

    /// <summary>Volume of music while other sounds are loud, as a fraction of its normal volume.</summary>
    const float SteppedBack = 0.6f;

    /// <summary>Seconds in which music returns to its normal volume after loud sounds.</summary>
    const float Return = 0.9f;

    /// <summary>Factor for the volume of everything. With it, a fight is about as loud as in other games (-18 LUFS).</summary>
    const float Level = 0.84f;

    /// <summary>Seconds that sounds take to change to slow motion, or back.</summary>
    const float PaceChange = 0.06f;

    /// <summary>Frequency in Hz above which sounds are muffled in slow motion.</summary>
    const float DullBorder = 700;

    /// <summary>Volume from 0 to 1. While other sounds are at least this loud, music is at its quietest.</summary>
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

    /// <summary>True if the sound is off and has faded out. All sounds are then paused.</summary>
    bool IsSilent => _isPaused && _volume < 0.001f;

    public void Play(object owner, SoundData data, float volume, float pitch, bool loops, bool overlapping)
    {
        lock (_lock)
        {
            if (_isPaused && !loops)
                return;         // otherwise, it would be heard when the player switches the sound on again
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
            voice.Owner = owner;
            voice.Data = data;
            voice.Samples = data.Takes[NextTake(data)];
            voice.Loops = loops;
            voice.Ends = false;
            voice.Volume = loops ? 0 : volume;
            voice.WantedVolume = volume;
            voice.Pitch = pitch;
            voice.Begun = _now;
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

    /// <param name="pace">Speed of all sounds. Below 1, they are also muffled.</param>
    public void SetAll(float volume, bool isPaused, float pace = 1)
    {
        lock (_lock)
        {
            _wantedVolume = volume;
            _isPaused = isPaused;
            _wantedPace = pace;
        }
    }

    /// <summary>Fills a buffer with samples from -1 to 1, left and right in turn.</summary>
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
            if (!IsSilent)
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
                buffer[i] = Limit(left * volume);
                buffer[i + 1] = Limit(right * volume);
            }
            _volume = volume;
        }

        // Compresses peaks that are too loud, instead of cutting them off.
        static float Limit(float value) => MathF.Abs(value) < 0.6f ? value
            : MathF.CopySign(0.6f + 0.4f * MathF.Tanh((MathF.Abs(value) - 0.6f) / 0.4f), value);
    }

    /// <summary>Muffles the sound in slow motion, by removing high frequencies.</summary>
    (float Left, float Right) Dull(float left, float right)
    {
        const float passes = DullBorder * MathF.Tau / Synthesizer.Rate;
        _dullLeft += (left - _dullLeft) * passes;
        _dullRight += (right - _dullRight) * passes;
        return _pace > 0.999f ? (left, right) : (float.Lerp(_dullLeft, left, _pace * _pace), float.Lerp(_dullRight, right, _pace * _pace));
    }

    /// <summary>Adds a sound to the buffer. Returns false if it has ended.</summary>
    static bool Add(Span<float> buffer, Voice voice, float pace)
    {
        const float scale = Level * SoundData.Headroom / short.MaxValue;
        short[] samples = voice.Samples;
        int length = voice.Length;
        // LoopFade is divided by 3, because a fade is then 95 % complete after LoopFade seconds.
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

    /// <summary>Lowers the music while other sounds are loud.</summary>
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

    /// <summary>Returns the position from which to play a new loop, in samples. Loops of the same length must play in step.</summary>
    double StartInStep(Voice joining)
    {
        foreach (var voice in _voices)
            if (voice.Loops && voice.Length == joining.Length && !ReferenceEquals(voice.Owner, joining.Owner))
                return voice.At;
        return 0;
    }

    /// <summary>Chooses a variation of the sound at random, but never the same one twice in a row.</summary>
    int NextTake(SoundData data)
    {
        int count = data.Takes.Length;
        if (count == 1)
            return 0;
        int next = (_takes.GetValueOrDefault(data) + _random.Next(1, count)) % count;
        _takes[data] = next;
        return next;
    }

    void End(object owner)
    {
        for (int i = _voices.Count - 1; i >= 0; i--)
            if (ReferenceEquals(_voices[i].Owner, owner))
            {
                _voices[i].Ends = true;
                if (IsSilent)
                    Remove(i);          // otherwise, it would fade out when the player switches the sound on again
            }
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
        voice.Owner = null!;
        voice.Data = null!;
        voice.Samples = [];
        _unused.Push(voice);
        _voices.RemoveAt(index);
    }
}
