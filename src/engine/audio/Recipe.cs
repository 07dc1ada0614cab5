// Converts the descriptions of sounds in content/sounds into numbers.
// Their format is explained at the beginning of content/sounds/shots.txt.
using Korvel.Engine.Shapes;

namespace Korvel.Engine.Sounds;

public enum Wave { Sine, Triangle, Saw, Square, Noise }

/// <summary>A tone or a noise that is a part of a sound. From and To are in Hz. In music, they are multiples of the note's frequency.</summary>
public sealed record Layer(Wave Wave, float From, float To, float Glide, float At, float Attack, float Fall, float Release, float Volume,
    float Low, float LowTo, float LowGlide, float High, float Peak, float Drive, int Voices, float Spread, Vector2 Modulation, Vector2 Tremble, float Pan)
{
    public static Layer Read(TableLine line)
    {
        bool isNoise = line.Word == "noise";
        float from = isNoise ? 0 : line.Number(1), low = line.Number("low", 0);
        return new(isNoise ? Wave.Noise : ReadTone(line), from, isNoise ? 0 : line.Number(2, from),
            line.Number("glide", 0.05f), line.Number("at", 0), line.Number("attack", 0.001f), line.Number("fall", 0),
            line.Number("release", 0.03f), line.Number("volume", 1), low, line.Number("low-to", low), line.Number("low-glide", 0.1f),
            line.Number("high", 0), line.Number("peak", 0.7f), line.Number("drive", 0), line.Count("voices", 1), line.Number("spread", 0),
            Pair(line, "fm"), Pair(line, "tremble"), line.Number("pan", 0));
    }

    static Wave ReadTone(TableLine line) =>
        Enum.TryParse<Wave>(line.Text(0), ignoreCase: true, out var wave) ? wave : throw line.Wrong($"there is no tone '{line.Text(0)}'");

    /// <summary>Returns a slightly different version of the layer, so that a sound is not the same each time.</summary>
    /// <param name="isTuned">True to keep the pitch.</param>
    public Layer Vary(Random random, bool isTuned)
    {
        float pitch = isTuned ? 1 : By(0.04f), tint = By(0.15f);
        return this with
        {
            From = From * pitch, To = To * pitch, Low = Low * tint, LowTo = LowTo * tint, High = High * tint,
            Fall = Fall * By(0.12f), Volume = Volume * By(0.15f),
        };

        float By(float most) => 1 + (random.NextSingle() * 2 - 1) * most;
    }

    static Vector2 Pair(TableLine line, string name)
    {
        if (!line.TryGet(name, out string? text))
            return default;
        if (text.Split(',') is [var first, var second] && Numbers.TryRead(first, out float one) && Numbers.TryRead(second, out float two))
            return new(one, two);
        throw line.Wrong($"{name} needs two numbers, such as {name}=1,2");
    }
}

/// <param name="Frequency">In Hz; 1 for drums, because their layers contain the real frequencies.</param>
public readonly record struct Note(Layer[] Instrument, float Start, float Length, float Frequency, float Volume);

public sealed record Recipe(string Name, float Seconds, bool IsLoop, float Volume, float Room, float RoomSize, int Takes, bool IsTuned, Note[] Notes)
{
    public static Recipe Read(AudioClip clip)
    {
        var line = clip.Recipe;
        bool isMusic = line.Has("beats");
        return new(clip.Name, clip.Length, isMusic, line.Number("volume", 0.1f), line.Number("room", 0), line.Number("size", 0.5f),
            line.Count("takes", 1), line.Has("tuned"), isMusic ? [.. Score(line)] : [new([.. line.Below.Select(Layer.Read)], 0, clip.Length, 1, 1)]);
    }

    /// <summary>Returns a variation of the sound. The same <paramref name="take"/> always gives the same variation.</summary>
    public Recipe Vary(int take)
    {
        var random = new Random(take);
        return this with { Notes = [.. Notes.Select(VaryNote)] };

        Note VaryNote(Note note) => note with { Instrument = [.. note.Instrument.Select(layer => layer.Vary(random, IsTuned))] };
    }

    static IEnumerable<Note> Score(TableLine music)
    {
        float beat = 60 / music.Number("tempo", 120);
        var instruments = music.Below.Where(line => line.Word == "instrument")
            .ToDictionary(line => line.Text(0), line => line.Below.Select(Layer.Read).ToArray());
        foreach (var line in music.Below.Where(line => line.Word == "play"))
        {
            var instrument = instruments.GetValueOrDefault(line.Text(0)) ?? throw line.Wrong($"there is no instrument '{line.Text(0)}'");
            float step = line.Number(1) * beat, start = line.Number("from", 0) * beat, volume = line.Number("volume", 1);
            string[] steps = [.. line.Words.Skip(2)];
            for (int i = 0; i < steps.Length * line.Count("times", 1); i++)
            {
                string notes = steps[i % steps.Length];
                if (notes is "." or "-")
                    continue;
                int held = 1;
                while (i % steps.Length + held < steps.Length && steps[i % steps.Length + held] == "-")
                    held++;
                foreach (string note in notes.Split('+'))
                    yield return new(instrument, start + i * step, held * step, Frequency(line, note.TrimEnd('!')), notes[^1] == '!' ? volume * 1.35f : volume);
            }
        }
    }

    /// <summary>Returns the frequency of a note such as "A3" or "Bb4", or 1 for "x", the beat of a drum.</summary>
    static float Frequency(TableLine line, string note)
    {
        if (note == "x")
            return 1;
        int tone = "C D EF G A B".IndexOf(note[0]);
        if (tone < 0 || !char.IsAsciiDigit(note[^1]))
            throw line.Wrong($"'{note}' is no note");
        tone += note.Contains('b') ? -1 : 0;
        return 440 * MathF.Pow(2, (tone - 9) / 12f + (note[^1] - '4'));
    }
}
