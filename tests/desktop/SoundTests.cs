using Korvel.Engine.Shapes;

namespace Korvel.Desktop.Tests;

public sealed class SoundTests
{
    const int Rate = Synthesizer.Rate;

    [Fact]
    public void Every_sound_is_loud_enough_and_ends_without_a_click()
    {
        using var host = new Host(new HostOptions { Content = FolderContent.OfGame() });
        var names = Tables.Read(AudioClip.Table).Below.Select(line => line.Word).ToArray();
        Assert.NotEmpty(names);
        foreach (string name in names)
        {
            var clip = Resources.Load<AudioClip>(name)!;
            var recipe = Recipe.Read(clip);
            var sound = Synthesizer.Make(recipe);
            Assert.Equal(recipe.Takes, sound.Takes.Length);
            foreach (short[] samples in sound.Takes)
            {
                Assert.Equal(clip.Length, samples.Length / 2f / Rate, 0.01f);
                float loudness = Synthesizer.Loudness([.. samples.Select(sample => sample * SoundData.Headroom / short.MaxValue)]);
                Assert.True(loudness > recipe.Volume * 0.9f, $"{name} is too quiet: its loudness is {loudness} instead of {recipe.Volume}");
                // At its end, a looping sound continues with its first sample, and any other sound with silence.
                int after = recipe.IsLoop ? samples[0] : 0;
                Assert.True(Math.Abs(samples[^2] - after) < 750, $"{name} clicks at its end");
            }
            if (sound.Takes.Length > 1 && !sound.IsTuned)
                Assert.True(Likeness(sound.Takes[0], sound.Takes[1]) < 0.9f, $"The first two takes of {name} sound almost the same");
        }

        static double Likeness(short[] one, short[] other)
        {
            double both = 0, first = 0, second = 0;
            for (int i = 0; i < one.Length; i++)
            {
                both += (double)one[i] * other[i];
                first += (double)one[i] * one[i];
                second += (double)other[i] * other[i];
            }
            return both / Math.Sqrt(first * second);
        }
    }

    readonly Mixer _mixer = new();

    /// <summary>Lets all sounds play for the given time. Returns the last sample of each channel.</summary>
    (float Left, float Right) After(float seconds)
    {
        var buffer = new float[(int)(seconds * Rate) * 2];
        _mixer.Mix(buffer);
        return (buffer[^2], buffer[^1]);
    }

    static SoundData Tone(short left, short right, float seconds = 0.1f) =>
        new([[.. Enumerable.Range(0, (int)(Rate * seconds) * 2).Select(i => i % 2 == 0 ? left : right)]]);

    void Play(object source, SoundData sound, bool loops = false, float pitch = 1) =>
        _mixer.Play(source, sound, 1, pitch, loops, overlapping: true);

    [Fact]
    public void In_slow_motion_sounds_last_longer_and_lose_their_high_frequencies()
    {
        _mixer.SetAll(1, false, 0.25f);
        After(0.1f);
        After(0.4f);
        Play(this, Tone(1000, 1000));
        Assert.InRange(After(0.12f).Left, 0.02f, 0.06f);            // at normal speed, the sound would have ended after 0.1 s
        After(0.1f);
        Play(this, new([[.. Enumerable.Range(0, Rate / 5).Select(i => (short)(i / 2 % 2 == 0 ? 1000 : -1000))]]));
        Assert.InRange(After(0.03f).Left, -0.01f, 0.01f);
    }

    [Fact]
    public void Sounds_overlap_unless_they_start_together_or_are_too_many()
    {
        var tone = Tone(1000, 1000);
        Play(this, tone);
        Play(this, tone);
        float one = After(0.001f).Left;
        Assert.InRange(one, 0.04f, 0.06f);                          // two equal sounds that start together are played as one
        After(0.03f);
        Play(this, tone);
        Assert.Equal(one * 2, After(0.001f).Left, 0.001f);
        After(0.2f);
        Assert.Equal(0, After(0.001f).Left);
        Play(this, tone, pitch: 2);
        After(0.06f);
        Assert.Equal(0, After(0.001f).Left);                        // at double pitch, the sound ends in half the time

        var lasting = Tone(1000, 1000, seconds: 1);
        for (int i = 0; i < 8; i++)
        {
            Play(this, lasting);
            After(0.05f);
        }
        Assert.Equal(one * 5, After(0.05f).Left, 0.01f);

        _mixer.SetAll(1, isPaused: true);
        After(0.25f);
        After(1);                                                   // longer than the sounds last
        Play(this, tone);
        Assert.Equal(0, After(0.1f).Left, 0.001f);
        _mixer.SetAll(1, isPaused: false);
        Assert.Equal(one * 5, After(0.05f).Left, 0.01f);            // sounds continue after the pause, but not those that began during it
    }

    [Fact]
    public void Music_fades_in_stays_in_step_and_gets_quieter_during_loud_sounds()
    {
        // Two layers of music, one on the left and one on the right. Their samples rise steadily, so each value shows how far the music has played.
        SoundData Layer(int side) => new([[.. Enumerable.Range(0, Rate * 2).Select(i => (short)(i % 2 == side ? i / 20 : 0))]]);
        object first = new(), second = new();
        Play(first, Layer(0), loops: true);
        Assert.True(After(0.01f).Left < 0.01f);
        After(1.3f);
        Play(second, Layer(1), loops: true);
        After(2.4f);
        var (left, right) = After(0.001f);
        Assert.Equal(left, right, 0.001f);
        Assert.True(left > 0.1f);

        _mixer.Stop(second);
        After(1.5f);
        float alone = After(0.5f).Left;                             // the music is one second long, so it has this value again after each whole second
        Play(this, Tone(0, 12000, seconds: 1.1f));
        Assert.Equal(alone * 0.6f, After(1).Left, alone * 0.03f);
        After(4);
        Assert.Equal(alone, After(1).Left, alone * 0.05f);

        _mixer.SetAll(1, isPaused: true);
        After(0.5f);
        _mixer.Stop(first);
        _mixer.SetAll(1, isPaused: false);
        Assert.Equal(0, After(0.05f).Left, 0.001f);                 // music that ended while the sound was off is not heard again
    }
}
