// Sounds as the game hears them: who plays what, how loud. A device makes them audible; without one all of it still runs.
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>A sound of content/sounds, by its name alone.</summary>
public sealed class AudioClip : Asset
{
    public const string Table = "sounds";

    /// <summary>The entry in content/sounds that says how the clip is made.</summary>
    public TableLine Recipe { get; private init; } = null!;

    /// <summary>Seconds; a piece of music gives its length in beats.</summary>
    public float Length => Recipe.Has("beats")
        ? Recipe.Number("beats", 1) * 60 / Recipe.Number("tempo", 120)
        : Recipe.Number("seconds", 1);

    internal static AudioClip? Load(string path)
    {
        string name = path[(path.LastIndexOf('/') + 1)..];
        return Tables.Has(Table) && Tables.Read(Table).Find(name) is { } recipe ? new AudioClip { Name = name, Recipe = recipe } : null;
    }
}

public interface IAudioDevice
{
    void Play(AudioSource source, AudioClip clip, bool overlapping);

    void Stop(AudioSource source);

    /// <summary>Volume and pitch of a running source, or of everything.</summary>
    void Changed(AudioSource? source);
}

/// <summary>The host's way to the loudspeakers.</summary>
public sealed class AudioOutput
{
    public IAudioDevice? Device { get; set; }

    /// <summary>Loudness of everything that plays, from 0 to 1.</summary>
    public float Volume { get; private set; } = 1;

    public bool IsPaused { get; private set; }

    /// <summary>Below 1 in slow motion: then everything sounds lower and dull.</summary>
    public float Pace { get; private set; } = 1;

    /// <summary>Every sound that was started, in order; for tests.</summary>
    public Action<string>? Heard { get; set; }

    public static AudioOutput Current => Host.Current.Store<AudioOutput>();

    public void Set(float volume, bool paused)
    {
        (Volume, IsPaused) = (volume, paused);
        Device?.Changed(null);
    }

    public void SetPace(float pace)
    {
        Pace = pace;
        Device?.Changed(null);
    }
}

public sealed class AudioListener : Component;

public sealed class AudioSource : Component
{
    float _volume = 1, _pitch = 1;
    double _end;

    [Authored] public AudioClip? Clip { get; set; }

    [Authored] public bool Loops { get; set; }

    /// <summary>Whenever its object comes into the scene: what a place sounds like.</summary>
    [Authored] public bool PlaysByItself { get; set; }

    [Authored]
    public float Volume
    {
        get => _volume;
        set { _volume = value; Tell(); }
    }

    [Authored]
    public float Pitch
    {
        get => _pitch;
        set { _pitch = value; Tell(); }
    }

    public bool IsPlaying => Clip != null && (Loops ? _end > 0 : Host.Current.Clock.UnscaledTime < _end);

    /// <summary>Plays the clip from its start.</summary>
    public void Play()
    {
        if (!Clip.IsAlive())
            return;
        Begin();
        AudioOutput.Current.Device?.Play(this, Clip, overlapping: false);
    }

    /// <summary>Plays the clip once, over what the source already plays.</summary>
    public void PlayOnce()
    {
        if (!Clip.IsAlive())
            return;
        Begin();
        AudioOutput.Current.Device?.Play(this, Clip, overlapping: true);
    }

    public void Stop()
    {
        _end = 0;
        AudioOutput.Current.Device?.Stop(this);
    }

    protected internal override void OnEnabled()
    {
        if (PlaysByItself)
            Play();
    }

    protected internal override void OnDisabled() => Stop();

    void Begin()
    {
        _end = Host.Current.Clock.UnscaledTime + Clip!.Length / MathF.Max(_pitch, 0.01f);
        AudioOutput.Current.Heard?.Invoke(Clip.Name);
    }

    void Tell()
    {
        if (Host.Exists)
            AudioOutput.Current.Device?.Changed(this);
    }
}
