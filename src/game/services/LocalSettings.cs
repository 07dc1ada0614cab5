// Settings files in the player's preferences folder, written by hand. A line is "name = value"; "#" begins a comment.
using Korvel.Vosk.Remote;

namespace Korvel.Vosk;

public sealed class LocalSettings
{
    public const string ServicesFile = "services.settings";

    /// <summary>Names that "services.settings" may contain. "Attribution." stands for every name that begins with it.</summary>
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
                throw new FormatException("a line is neither \"name = value\" nor a comment");      // does not quote the line: it may contain a secret
            _values[line[..sign].TrimEnd()] = line[(sign + 1)..].TrimStart();
        }
    }

    /// <summary>The secret keys and tokens of outside services, from "services.settings".</summary>
    public static LocalSettings Services => Host.Current.Store<Cache>().Services ??= ReadServices();

    public IReadOnlyDictionary<string, string> Values => _values;

    public string this[string name] => _values.GetValueOrDefault(name, "");

    /// <summary>Reads a settings file. Returns empty settings if the file does not exist, and throws if it cannot be read.</summary>
    public static LocalSettings Read(string name) => new(Files.ReadText(Path.Combine(Storage.Current.Root, name)));

    /// <summary>Reads a settings file. Ignores values that are not valid, and logs which format they should have.</summary>
    /// <param name="format">Returns the format of a setting, or null if there is no such setting.</param>
    /// <param name="isSecret">True to keep values out of the log.</param>
    public static LocalSettings Read(string name, Func<string, ValueFormat?> format, bool isSecret = false)
    {
        var settings = Read(name);
        foreach (var (key, value) in settings._values.ToArray())
        {
            if (format(key) is not { } expected)
                Log.Error($"{name}: there is no setting {key}");
            else if (!expected.Accepts(value))
                Log.Error($"{name}: {key}{(isSecret ? "" : $" = {value}")} has to be {expected.Text}; the built-in value is used instead");
            else
                continue;
            settings._values.Remove(key);
        }
        return settings;
    }

    /// <summary>Describes a secret for the log: whether it is set, but not its value.</summary>
    public static string Tell(string? secret) => string.IsNullOrEmpty(secret) ? "not set" : "set";

    public override string ToString() => string.Join(", ", _values.Select(pair => $"{pair.Key}: {Tell(pair.Value)}"));

    static LocalSettings ReadServices()
    {
        try
        {
            return Read(ServicesFile, static name => IsServiceName(name) ? ValueFormat.Token : null, isSecret: true);
        }
        catch (Exception failure) when (failure is FormatException || Files.IsFailure(failure))
        {
            Log.Error($"{ServicesFile} cannot be read and is ignored: {failure.Message}");
            return new(null);
        }
    }

    static bool IsServiceName(string name) =>
        ServiceNames.Any(known => known[^1] == '.' ? name.StartsWith(known, StringComparison.Ordinal) : name == known);

    sealed class Cache
    {
        public LocalSettings? Services;
    }
}
