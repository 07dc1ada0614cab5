// Keeps track of the sounds that play. An IAudioDevice makes them audible. Most tests have none.
using Korvel.Engine.Shapes;

namespace Korvel.Engine;

/// <summary>A sound from content/sounds.</summary>
public sealed class AudioClip : Asset
{
    public const string Table = "sounds";

    /// <summary>The line of content/sounds that describes how the sound is generated.</summary>
    public TableLine Recipe { get; private init; } = null!;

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

    /// <summary>Applies a new volume or pitch to one source, or to all of them if the source is null.</summary>
    void Changed(AudioSource? source);
}

/// <summary>The audio device, and the settings that affect all sounds.</summary>
public sealed class AudioOutput
{
    public IAudioDevice? Device { get; set; }

    /// <summary>From 0 to 1, for all sounds together.</summary>
    public float Volume { get; private set; } = 1;

    public bool IsPaused { get; private set; }

    /// <summary>The speed of the game. In slow motion (below 1), all sounds are deeper.</summary>
    public float Pace { get; private set; } = 1;

    /// <summary>For tests: called with the name of each sound when it starts.</summary>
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

    /// <summary>Whether the clip starts as soon as the component is active.</summary>
    [Authored] public bool PlaysByItself { get; set; }

    [Authored]
    public float Volume
    {
        get => _volume;
        set { _volume = value; ApplyChanges(); }
    }

    [Authored]
    public float Pitch
    {
        get => _pitch;
        set { _pitch = value; ApplyChanges(); }
    }

    public bool IsPlaying => Host.Current.Clock.UnscaledTime < _end;

    /// <summary>Whether the clip is repeated until <see cref="Stop"/> is called.</summary>
    public bool IsLooping => double.IsPositiveInfinity(_end);

    /// <summary>Plays the clip, and stops the sound that the source was playing.</summary>
    public void Play()
    {
        if (!Clip.IsAlive())
            return;
        _end = Loops ? double.PositiveInfinity : EndOfClip;
        Begin(Clip, overlapping: false);
    }

    /// <summary>Plays the clip once, even if <see cref="Loops"/> is true. Does not stop the sound that the source is already playing.</summary>
    public void PlayOnce()
    {
        if (!Clip.IsAlive())
            return;
        _end = Math.Max(_end, EndOfClip);
        Begin(Clip, overlapping: true);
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

    double EndOfClip => Host.Current.Clock.UnscaledTime + Clip!.Length / MathF.Max(_pitch, 0.01f);

    void Begin(AudioClip clip, bool overlapping)
    {
        AudioOutput.Current.Heard?.Invoke(clip.Name);
        AudioOutput.Current.Device?.Play(this, clip, overlapping);
    }

    void ApplyChanges()
    {
        if (Host.Exists)
            AudioOutput.Current.Device?.Changed(this);
    }
}
