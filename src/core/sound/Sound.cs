namespace Korvel.Vosk.Core;

[AuthoredRecord]
public sealed class SoundClip
{
    [Authored] public string name = "";
    [Authored] public AudioClip? clip;
    [Authored] public float volume = 1, pitch = 1;
    [Authored] public bool loop, disabled;

    public AudioSource Source { get; internal set; } = null!;
}

public sealed class SoundPack : DataAsset
{
    [Authored] public SoundClip[] Clips = [];
}

public sealed class SoundContent : DataAsset
{
    [Authored] public SoundPack[] Sounds = [];
}

/// <summary>Creates an audio source for every clip of every sound pack.</summary>
public sealed class SoundsManager : Component
{
    [Authored] SoundContent _content = null!;
    [Authored] int _currentSoundPack;

    public SoundClip[] Clips => _content.Sounds[_currentSoundPack].Clips;

    public void ChangePackBy(int index) => _currentSoundPack = index;

    protected override void OnCreated()
    {
        foreach (var clip in _content.Sounds.SelectMany(pack => pack.Clips))
        {
            var source = clip.Source = Object.AddComponent<AudioSource>();
            source.Clip = clip.clip;
            source.Volume = clip.volume;
            source.Pitch = clip.pitch;
            source.Loops = clip.loop;
        }
    }
}

/// <summary>Plays sounds by the names that they have in the current sound pack.</summary>
public static class Sound
{
    sealed class State
    {
        public SoundsManager? Sounds;
    }

    static SoundsManager Sounds =>
        Host.Current.Store<State>().Sounds.OrNull() ?? throw new InvalidOperationException("Sound.Init has to be called first");

    public static void Init()
    {
        var state = Host.Current.Store<State>();
        if (!state.Sounds.IsAlive())
        {
            foreach (var listener in Scenes.FindAll<AudioListener>())
                EngineObject.DestroyNow(listener);
            state.Sounds = Assets.CreateImmortal<SoundsManager>("Main/SoundsManager");
        }
        if (GameSettings.SoundIsActive)
            Unmute();
        else
            Mute();
    }

    public static void SetPack(int index) => Sounds.ChangePackBy(index);

    public static void Play(string soundName)
    {
        var clip = Find(soundName);
        if (!clip.disabled)
            clip.Source.Play();
    }

    /// <summary>Plays a sound. The same sound can be heard several times at once.</summary>
    public static void PlayOneShot(string soundName)
    {
        var clip = Find(soundName);
        if (!clip.disabled)
            clip.Source.PlayOnce();
    }

    /// <summary>Plays a random variation: "Hit" with a count of 3 plays Hit1, Hit2 or Hit3.</summary>
    public static void PlayRandomBySuffix(string soundName, int variationsCount) => Play(soundName + Dice.Int(1, variationsCount + 1));

    public static void Stop(string soundName)
    {
        if (TryFind(soundName) is { } clip)
            clip.Source.Stop();
        else
            Log.Info($"Sound {soundName} not found!");
    }

    public static void StopAll()
    {
        foreach (var clip in Sounds.Clips)
            if (clip.Source.IsPlaying)
                clip.Source.Stop();
    }

    public static bool IsPlaying(string soundName) => Find(soundName).Source.IsPlaying;

    public static void SetPitch(string soundName, float pitch) => Find(soundName).Source.Pitch = pitch;

    /// <summary>Returns the volume from the sound pack, not the one from SetVolume.</summary>
    public static float GetVolume(string soundName) => Find(soundName).volume;

    public static void SetVolume(string soundName, float value) => SetVolume(Find(soundName), value);

    public static void SetVolume(SoundClip? soundClip, float value) =>
        (soundClip ?? throw new Exception("Sound not found!")).Source.Volume = value;

    public static void Mute() => SetOutput(0, paused: true);

    public static void Unmute() => SetOutput(1, paused: false);

    static void SetOutput(float volume, bool paused)
    {
        if (Host.Current.Store<State>().Sounds.IsAlive())
            AudioOutput.Current.Set(volume, paused);
    }

    static SoundClip? TryFind(string name) => Array.Find(Sounds.Clips, clip => clip.name == name);

    static SoundClip Find(string name) => TryFind(name) ?? throw new Exception($"Sound {name} not found!");
}
