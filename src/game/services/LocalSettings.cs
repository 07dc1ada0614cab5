// Files that whoever runs the game writes by hand, in the folder where it keeps preferences: a line for each value,
// "name = value", where "#" begins a remark. "services.settings" has the keys, tokens and secrets of outside services; none of them
// is part of the game.
namespace Korvel.Vosk;

public sealed class LocalSettings
{
    public const string ServicesFile = "services.settings";

    readonly Dictionary<string, string> _values = [];

    LocalSettings(string? text)
    {
        Exists = text != null;
        foreach (string line in (text ?? "").Split('\n', StringSplitOptions.TrimEntries))
        {
            int sign = line.IndexOf('=');
            if (line.Length == 0 || line[0] == '#')
                continue;
            if (sign < 1)
                throw new FormatException("a line is neither \"name = value\" nor a remark");      // not which: it may hold a secret
            _values[line[..sign].TrimEnd()] = line[(sign + 1)..].TrimStart();
        }
    }

    /// <summary>What outside services want to know, as it stood when it was first asked for.</summary>
    public static LocalSettings Services => Host.Current.Store<Cache>().Services ??= ReadOrNone(ServicesFile);

    /// <summary>Whether there is such a file at all.</summary>
    public bool Exists { get; }

    public IReadOnlyDictionary<string, string> Values => _values;

    /// <summary>Empty when it is not set.</summary>
    public string this[string name] => _values.GetValueOrDefault(name, "");

    /// <summary>Reads a file anew. It raises what prevents that; only a missing file is none.</summary>
    public static LocalSettings Read(string name)
    {
        string file = Path.Combine(Storage.Current.Root, name);
        return new(File.Exists(file) ? File.ReadAllText(file) : null);
    }

    /// <summary>All that may be told about a key or a secret.</summary>
    public static string Tell(string? secret) => string.IsNullOrEmpty(secret) ? "not set" : "set";

    /// <summary>Lists the keys, and whether each is set, but not its value.</summary>
    public override string ToString() => string.Join(", ", _values.Select(pair => $"{pair.Key}: {Tell(pair.Value)}"));

    static LocalSettings ReadOrNone(string name)
    {
        try
        {
            return Read(name);
        }
        catch (Exception failure) when (failure is FormatException || Files.IsFailure(failure))
        {
            Log.Error($"{name} cannot be read, so nothing in it counts: {failure.Message}");
            return new(null);
        }
    }

    sealed class Cache
    {
        public LocalSettings? Services;
    }
}
