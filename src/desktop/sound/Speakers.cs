// Plays the game's sounds, which are created or loaded on other threads.
using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Korvel.Engine.Shapes;
using Raylib_cs;

namespace Korvel.Desktop;

public sealed unsafe class Speakers : IAudioDevice, IDisposable
{
    const int BufferFrames = 1024;

    static readonly Mixer Mixer = new();

    readonly Dictionary<string, Task<SoundData>> _sounds = [];
    readonly ConcurrentDictionary<AudioSource, string> _waiting = [];
    readonly AudioOutput _output = AudioOutput.Current;
    AudioStream _stream;

    /// <summary>True if opening the sound device took too long. The game does not try it again.</summary>
    bool _isStuck;

    /// <summary>Opens the sound device, unless it is open already or the computer has none.</summary>
    public void Open()
    {
        if (_output.Device != null || _isStuck || !MayHaveDevice())
            return;
        _isStuck = !Ends(Raylib.InitAudioDevice, 5000);
        if (_isStuck || !Raylib.IsAudioDeviceReady())
            return;
        foreach (string file in Tables.Files(AudioClip.Table))
            foreach (var line in Tables.ReadFile(file).Below)
                if (Resources.Load<AudioClip>(line.Word) is { } clip)
                    _sounds[clip.Name] = Prepare(clip, file);
        MakeAll(_sounds.Values);
        Raylib.SetAudioStreamBufferSizeDefault(BufferFrames);
        _stream = Raylib.LoadAudioStream(Synthesizer.Rate, 32, 2);
        Raylib.SetAudioStreamCallback(_stream, &Fill);
        Raylib.PlayAudioStream(_stream);
        _output.Device = this;
        Changed(null);
        foreach (var source in Scenes.FindAll<AudioSource>())
            if (source.IsLooping)
                source.Play();          // music that began while there was no device
    }

    public void Play(AudioSource source, AudioClip clip, bool overlapping)
    {
        if (!_sounds.TryGetValue(clip.Name, out var sound))
            return;
        bool loops = source.Loops && !overlapping;
        if (sound.IsCompletedSuccessfully)
            Mixer.Play(source, sound.Result, source.Volume, source.Pitch, loops, overlapping);
        else if (loops)
        {
            _waiting[source] = clip.Name;
            sound.ContinueWith(made => Begin(source, clip.Name, made.Result), TaskContinuationOptions.OnlyOnRanToCompletion);
        }
    }

    public void Stop(AudioSource source)
    {
        _waiting.TryRemove(source, out _);
        Mixer.Stop(source);
    }

    /// <summary>True while the window is minimised. The game then makes no sound.</summary>
    public bool IsSilent
    {
        get;
        set
        {
            field = value;
            Changed(null);
        }
    }

    public void Changed(AudioSource? source)
    {
        if (source is null)
            Mixer.SetAll(_output.Volume, _output.IsPaused || IsSilent, _output.Pace);
        else
            Mixer.Change(source, source.Volume, source.Pitch);
    }

    public void Dispose()
    {
        if (_output.Device != this)
            return;
        _output.Device = null;
        Ends(() =>
        {
            Raylib.UnloadAudioStream(_stream);
            Raylib.CloseAudioDevice();
        }, 1000);
    }

    /// <summary>Calls a function of the sound device. Returns false if it does not end in time: on Linux, such functions sometimes hang.</summary>
    static bool Ends(Action call, int milliseconds)
    {
        if (!OperatingSystem.IsLinux())
        {
            call();
            return true;
        }
        var calling = new Thread(call.Invoke) { IsBackground = true, Name = "Sound device" };
        calling.Start();
        return calling.Join(milliseconds);
    }

    /// <summary>Whether the computer seems to have a sound device. On Linux, opening a missing device would log many errors.</summary>
    static bool MayHaveDevice()
    {
        if (!OperatingSystem.IsLinux() || Directory.Exists("/dev/snd"))
            return true;
        if (Environment.GetEnvironmentVariable("PULSE_SERVER") != null)
            return true;
        string folder = Environment.GetEnvironmentVariable("XDG_RUNTIME_DIR") ?? "/run";
        return Directory.Exists(Path.Combine(folder, "pulse"));
    }

    /// <summary>Plays a loop that was requested before it was ready.</summary>
    void Begin(AudioSource source, string name, SoundData sound)
    {
        if (!_waiting.TryRemove(new(source, name)))
            return;
        Mixer.Play(source, sound, source.Volume, source.Pitch, loops: true, overlapping: false);
        if (!source.IsLooping)          // not IsPlaying, which needs the host: this is another thread
            Mixer.Stop(source);
    }

    /// <summary>Creates all sounds on new threads. In the thread pool, they would block other work.</summary>
    static void MakeAll(IEnumerable<Task<SoundData>> sounds)
    {
        var left = new ConcurrentQueue<Task<SoundData>>(sounds);
        for (int i = 0; i < Math.Max(1, Environment.ProcessorCount - 1); i++)
            new Thread(() =>
            {
                while (left.TryDequeue(out var sound))
                    sound.RunSynchronously();
            }) { IsBackground = true, Name = "Sounds", Priority = ThreadPriority.BelowNormal }.Start();
    }

    static Task<SoundData> Prepare(AudioClip clip, string file)
    {
        var recipe = Recipe.Read(clip);
        var kept = DiskCache.Find("sound-" + clip.Name, [Synthesizer.Version, "@" + file]);
        return new(() => kept.Get(Read, () => Synthesizer.Make(recipe), Write));

        SoundData Read(BinaryReader reader)
        {
            var takes = new short[recipe.Takes][];
            for (int i = 0; i < takes.Length; i++)
                takes[i] = reader.ReadArray<short>();
            return new(takes, recipe.IsTuned);
        }

        static void Write(BinaryWriter writer, SoundData made)
        {
            foreach (short[] take in made.Takes)
                writer.WriteArray(take);
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void Fill(void* buffer, uint frames) => Mixer.Mix(new Span<float>(buffer, (int)frames * 2));
}
