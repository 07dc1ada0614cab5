using Korvel.Engine.Shapes;

namespace Korvel.Desktop.Tests;

public class SoundTests
{
    const int Rate = Synthesiser.Rate;

    [Fact]
    public void Every_recipe_can_be_heard_and_ends_without_a_crack()
    {
        using var host = new Host(new HostOptions { Content = FolderContent.OfGame() });
        var names = Resources.Content.Files.Where(file => file.StartsWith("sounds/", StringComparison.Ordinal))
            .SelectMany(file => Tables.Read(file[..^4]).Below).Select(line => line.Word).ToArray();
        Assert.NotEmpty(names);
        foreach (string name in names)
        {
            var clip = Resources.Load<AudioClip>(name)!;
            var samples = Synthesiser.Make(Recipe.Read(clip)).Samples;
            Assert.Equal(clip.Length, samples.Length / 2f / Rate, 0.01f);
            Assert.True(samples.Max() > 6000, $"{name} is too quiet");
            // Music goes on from its end to its beginning, everything else ends in silence.
            int after = clip.Recipe.Named.ContainsKey("beats") ? samples[0] : 0;
            Assert.True(Math.Abs(samples[^2] - after) < 1500, $"{name} cracks at its end");
        }
    }

    [Fact]
    public void Voices_overlap_stop_softly_loop_and_pause()
    {
        var mixer = new Mixer();
        var tone = new SoundData([.. Enumerable.Repeat((short)8000, Rate / 10 * 2)]);
        object source = new(), other = new();
        float Loudness(int frames)
        {
            var buffer = new float[frames * 2];
            mixer.Mix(buffer);
            return buffer[^1];
        }

        mixer.Play(source, tone, 1, 1, loops: false, overlapping: false);
        mixer.Play(source, tone, 1, 1, loops: false, overlapping: true);
        Assert.Equal(0.488f, Loudness(100), 0.01f);
        mixer.Play(source, tone, 1, 1, loops: true, overlapping: false);        // ends the two
        Loudness(Rate / 20);
        Assert.Equal(0.244f, Loudness(100), 0.01f);
        Loudness(Rate);
        Assert.Equal(0.244f, Loudness(100), 0.01f);                             // still there: it loops
        mixer.Play(other, tone, 0.5f, 2, loops: false, overlapping: false);
        Assert.Equal(0.366f, Loudness(100), 0.01f);
        Loudness(Rate / 10);
        Assert.Equal(0.244f, Loudness(100), 0.01f);                             // the other is over, at twice its speed

        mixer.SetAll(1, isPaused: true);
        Loudness(Rate / 4);
        Assert.Equal(0, Loudness(100), 0.001f);
        mixer.SetAll(1, isPaused: false);
        Loudness(Rate / 4);
        Assert.Equal(0.244f, Loudness(100), 0.01f);
        mixer.Stop(source);
        Loudness(Rate / 4);
        Assert.Equal(0, Loudness(100), 0.001f);
    }
}
