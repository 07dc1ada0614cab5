using System.Runtime.InteropServices;
using Korvel.Desktop;
using Korvel.Engine.Shapes;

namespace Korvel.Pictures;

static class WaveFiles
{
    public static void Write(string[] names, string folder)
    {
        var all = Resources.Content.Files.Where(file => file.StartsWith("sounds/", StringComparison.Ordinal))
            .SelectMany(file => Tables.Read(file[..^4]).Below).Select(line => line.Word);
        foreach (string name in names.Length > 0 ? names : all)
        {
            var clip = Resources.Load<AudioClip>(name) ?? throw new ContentException($"There is no sound \"{name}\"");
            var samples = MemoryMarshal.AsBytes(Synthesiser.Make(Recipe.Read(clip)).Samples.AsSpan());
            using var writer = new BinaryWriter(File.Create(Path.Combine(folder, name + ".wav")));
            writer.Write("RIFF"u8);
            writer.Write(36 + samples.Length);
            writer.Write("WAVEfmt "u8);
            writer.Write(16);
            writer.Write((short)1);
            writer.Write((short)2);
            writer.Write(Synthesiser.Rate);
            writer.Write(Synthesiser.Rate * 4);
            writer.Write((short)4);
            writer.Write((short)16);
            writer.Write("data"u8);
            writer.Write(samples.Length);
            writer.Write(samples);
        }
    }
}
