using System.Runtime.InteropServices;
using Korvel.Desktop;
using Korvel.Engine.Shapes;

namespace Korvel.Pictures;

static class WaveFiles
{
    /// <summary>Saves sounds as files, and prints how loud they are compared with the player's rifle. Without names, it saves all sounds.</summary>
    public static void Write(string[] names, string folder)
    {
        var all = Tables.Read(AudioClip.Table).Below.Select(line => line.Word);
        float rifle = Measure(Make("shot_rifle").Takes[0]).Loudness;
        Console.WriteLine("sound             LU to the rifle   lost on a small speaker   peak before the limiter  variants");
        foreach (string name in names.Length > 0 ? names : all)
        {
            var sound = Make(name);
            var (loudness, lost) = Measure(sound.Takes[0]);
            float peak = sound.Takes.Max(static take => take.Max(static sample => MathF.Abs(sample))) / short.MaxValue * SoundData.Headroom;
            Console.WriteLine($"{name,-16}{loudness - rifle,17:0.0}{lost,23:0.0} dB{peak,26:0.00}{sound.Takes.Length,8}");
            for (int take = 0; take < sound.Takes.Length; take++)
                Write(Path.Combine(folder, sound.Takes.Length == 1 ? name + ".wav" : $"{name}{take + 1}.wav"), Play(sound.Takes[take]));
        }
    }

    /// <param name="samples">Samples from -1 to 1, alternating between left and right.</param>
    public static void Write(string file, float[] samples)
    {
        short[] rounded = [.. samples.Select(static sample => (short)(sample * short.MaxValue))];
        var data = MemoryMarshal.AsBytes(rounded.AsSpan());
        using var writer = new BinaryWriter(File.Create(file));
        writer.Write("RIFF"u8);
        writer.Write(36 + data.Length);
        writer.Write("WAVEfmt "u8);
        writer.Write(16);
        writer.Write((short)1);
        writer.Write((short)2);
        writer.Write(Synthesizer.Rate);
        writer.Write(Synthesizer.Rate * 4);
        writer.Write((short)4);
        writer.Write((short)16);
        writer.Write("data"u8);
        writer.Write(data.Length);
        writer.Write(data);
    }

    static SoundData Make(string name) => Synthesizer.Make(Recipe.Read(Resources.Load<AudioClip>(name)
        ?? throw new ContentException($"There is no sound \"{name}\"")));

    static float[] Play(short[] take)
    {
        var mixer = new Mixer();
        mixer.Play(mixer, new([take]), 1, 1, loops: false, overlapping: false);
        var samples = new float[take.Length];
        mixer.Mix(samples);
        return samples;
    }

    /// <summary>Returns the loudness (LUFS) of the loudest tenth of a second, and how much quieter (dB) it is on a small speaker.</summary>
    static (float Loudness, float Lost) Measure(short[] take)
    {
        const int block = Synthesizer.Rate / 100 * 2;
        Ear ear = new(), small = new(isSmallSpeaker: true);
        float[] samples = [.. Play(take), .. new float[block * 10]];
        int count = samples.Length / block;
        for (int i = 0; i < count; i++)
        {
            ear.Hear(samples.AsSpan(i * block, block));
            small.Hear(samples.AsSpan(i * block, block));
        }
        float loudness = ear.Loudest(0, count, 10);
        return (loudness, loudness - small.Loudest(0, count, 10));
    }
}
