// Files that whoever runs the game writes by hand, in the folder where it keeps preferences: a line for each value,
// "name = value", where "#" begins a remark. "services.settings" has the keys, tokens and secrets of outside services; none of them
// is part of the game.
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class LocalSettings
{
    public const string ServicesFile = "services.settings";

    /// <summary>Behind a dot stands the name of an event or of a key.</summary>
    static readonly string[] ServiceNames = ["MediationKey", "CrossPromotion.app", "CrossPromotion.secret", "Attribution."];

    readonly Dictionary<string, string> _values = [];

    LocalSettings(string? text)
    {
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
    public static LocalSettings Services => Host.Current.Store<Cache>().Services ??= ReadServices();

    public IReadOnlyDictionary<string, string> Values => _values;

    /// <summary>Empty when it is not set.</summary>
    public string this[string name] => _values.GetValueOrDefault(name, "");

    /// <summary>Reads a file anew. It raises what prevents that; only a missing file is none.</summary>
    public static LocalSettings Read(string name) => new(Files.ReadText(Path.Combine(Storage.Current.Root, name)));

    /// <summary>Reads a file anew, without what is not as it has to be: a line of the log says what is wanted, and the built-in value counts.</summary>
    /// <param name="wanted">What a name wants; null for one that nobody reads.</param>
    public static LocalSettings Read(string name, Func<string, Wanted?> wanted, bool isSecret = false)
    {
        var settings = Read(name);
        foreach (var (key, value) in settings._values.ToArray())
        {
            if (wanted(key) is not { } rule)
                Log.Error($"{name}: nobody reads {key}");
            else if (!rule.IsMet(value))
                Log.Error($"{name}: {key}{(isSecret ? "" : $" = {value}")} is to be {rule.Text}; until then the built-in value counts");
            else
                continue;
            settings._values.Remove(key);
        }
        return settings;
    }

    /// <summary>All that may be told about a key or a secret.</summary>
    public static string Tell(string? secret) => string.IsNullOrEmpty(secret) ? "not set" : "set";

    /// <summary>Lists the keys, and whether each is set, but not its value.</summary>
    public override string ToString() => string.Join(", ", _values.Select(pair => $"{pair.Key}: {Tell(pair.Value)}"));

    static LocalSettings ReadServices()
    {
        try
        {
            return Read(ServicesFile, static name => ServiceNames.Any(known => known[^1] == '.' ? name.StartsWith(known, StringComparison.Ordinal) : name == known)
                ? Wanted.Token : null, isSecret: true);
        }
        catch (Exception failure) when (failure is FormatException || Files.IsFailure(failure))
        {
            Log.Error($"{ServicesFile} cannot be read, so nothing in it counts: {failure.Message}");
            return new(null);
        }
    }

    sealed class Cache
    {
        public LocalSettings? Services;
    }
}
