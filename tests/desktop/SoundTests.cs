using Korvel.Engine.Shapes;

namespace Korvel.Desktop.Tests;

public sealed class SoundTests
{
    const int Rate = Synthesizer.Rate;

    [Fact]
    public void Every_recipe_can_be_heard_and_ends_without_a_crack()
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
                Assert.True(loudness > recipe.Volume * 0.9f, $"{name} is bent: {loudness} instead of {recipe.Volume}");
                // Music goes on from its end to its beginning, everything else ends in silence.
                int after = recipe.IsLoop ? samples[0] : 0;
                Assert.True(Math.Abs(samples[^2] - after) < 750, $"{name} cracks at its end");
            }
            if (sound.Takes.Length > 1 && !sound.IsTuned)
                Assert.True(Likeness(sound.Takes[0], sound.Takes[1]) < 0.9f, $"{name}: its takes are alike");
        }

        static double Likeness(short[] one, short[] other)
        {
            double both = 0, first = 0, second = 0;
            for (int i = 0; i < one.Length; i++)
                (both, first, second) = (both + (double)one[i] * other[i], first + (double)one[i] * one[i], second + (double)other[i] * other[i]);
            return both / Math.Sqrt(first * second);
        }
    }

    readonly Mixer _mixer = new();

    /// <summary>What is heard after so many seconds.</summary>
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
    public void In_slow_motion_sounds_last_longer_and_lose_what_is_high()
    {
        _mixer.SetAll(1, false, 0.25f);
        After(0.1f);
        After(0.4f);
        Play(this, Tone(1000, 1000));
        Assert.InRange(After(0.12f).Left, 0.02f, 0.06f);            // it is 0.1 s long
        After(0.1f);
        Play(this, new([[.. Enumerable.Range(0, Rate / 5).Select(i => (short)(i / 2 % 2 == 0 ? 1000 : -1000))]]));
        Assert.InRange(After(0.03f).Left, -0.01f, 0.01f);
    }

    [Fact]
    public void Sounds_overlap_but_not_those_of_one_moment_and_not_too_many()
    {
        var tone = Tone(1000, 1000);
        Play(this, tone);
        Play(this, tone);
        float one = After(0.001f).Left;
        Assert.InRange(one, 0.04f, 0.06f);                          // two at once are one sound
        After(0.03f);
        Play(this, tone);
        Assert.Equal(one * 2, After(0.001f).Left, 0.001f);
        After(0.2f);
        Assert.Equal(0, After(0.001f).Left);
        Play(this, tone, pitch: 2);
        After(0.06f);
        Assert.Equal(0, After(0.001f).Left);                        // over in half its time

        var lasting = Tone(1000, 1000, seconds: 1);
        for (int i = 0; i < 8; i++)
        {
            Play(this, lasting);
            After(0.05f);
        }
        Assert.Equal(one * 5, After(0.05f).Left, 0.01f);

        _mixer.SetAll(1, isPaused: true);
        After(0.25f);
        Assert.Equal(0, After(0.1f).Left, 0.001f);
        _mixer.SetAll(1, isPaused: false);
        Assert.Equal(one * 5, After(0.1f).Left, 0.01f);             // goes on where it was
    }

    [Fact]
    public void Music_fades_runs_in_step_and_steps_back_for_what_is_loud()
    {
        // Two layers, left and right, that rise from their beginning to their end.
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
        float alone = After(0.5f).Left;                             // whole seconds lie between all that is compared
        Play(this, Tone(0, 12000, seconds: 1.1f));
        Assert.Equal(alone * 0.6f, After(1).Left, alone * 0.03f);
        After(4);
        Assert.Equal(alone, After(1).Left, alone * 0.05f);
    }
}
