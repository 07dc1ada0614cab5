// Where this installation keeps what outlives a run: preferences, saved games, caches. Only their owner can read them.
// A host has a storage of its own, so that tests meet neither each other nor the player's games.
using System.Globalization;
using System.Security.Cryptography;
using System.Text.Json;
using System.Text.Json.Serialization;

namespace Korvel;

public sealed class Storage
{
    [ThreadStatic] static Storage? _current;

    readonly Lazy<Preferences> _preferences;

    public Storage(string root)
    {
        Root = Path.TrimEndingDirectorySeparator(Path.GetFullPath(root));
        _preferences = new(() => new Preferences(Path.Combine(MakeFolder(Root), "preferences.json")));
    }

    /// <summary>That of the running host; without one, that of the player.</summary>
    public static Storage Current
    {
        get => _current ??= new Storage(PlayersFolder());
        set => _current = value;
    }

    /// <summary>Without a trailing separator.</summary>
    public string Root { get; }

    /// <summary>For saved games.</summary>
    public string DataFolder => MakeFolder(Path.Combine(Root, "data"));

    /// <summary>For what can be made again at any time.</summary>
    public string CacheFolder => MakeFolder(Path.Combine(Root, "cache"));

    public Preferences Preferences => _preferences.Value;

    /// <summary>A random name of this installation, made once.</summary>
    public string InstallationId
    {
        get
        {
            string id = Preferences.GetString("installation_id");
            if (id.Length == 0)
            {
                id = RandomNumberGenerator.GetHexString(32, lowercase: true);
                Preferences.SetString("installation_id", id);
                Preferences.Flush();
            }
            return id;
        }
    }

    static string PlayersFolder()
    {
        string? chosen = Environment.GetEnvironmentVariable("VOSK_HOME");
        return string.IsNullOrEmpty(chosen)
            ? Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData,
                Environment.SpecialFolderOption.Create), "vosk")
            : chosen;
    }

    static string MakeFolder(string path)
    {
        if (Directory.Exists(path))
            return path;
        if (OperatingSystem.IsWindows())
            Directory.CreateDirectory(path);
        else
            Directory.CreateDirectory(path, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        return path;
    }
}

/// <summary>
/// Small values by name. That a name is there at all can carry meaning. Written by <see cref="Flush"/>, which the host
/// calls when the program pauses, loses the focus or ends.
/// </summary>
public sealed class Preferences
{
    readonly string _file;
    readonly Dictionary<string, string> _values;
    bool _changed;

    internal Preferences(string file)
    {
        _file = file;
        _values = Read(file);
    }

    public int GetInt(string key, int otherwise = 0) =>
        _values.TryGetValue(key, out string? text) && int.TryParse(text, CultureInfo.InvariantCulture, out int value) ? value : otherwise;

    public float GetFloat(string key, float otherwise = 0) =>
        _values.TryGetValue(key, out string? text) && float.TryParse(text, CultureInfo.InvariantCulture, out float value) ? value : otherwise;

    public string GetString(string key, string otherwise = "") => _values.GetValueOrDefault(key, otherwise);

    public void SetInt(string key, int value) => SetString(key, value.ToString(CultureInfo.InvariantCulture));

    public void SetFloat(string key, float value) => SetString(key, value.ToString(CultureInfo.InvariantCulture));

    public void SetString(string key, string value)
    {
        if (_values.TryGetValue(key, out string? old) && old == value)
            return;
        _values[key] = value;
        _changed = true;
    }

    public bool Has(string key) => _values.ContainsKey(key);

    public void Delete(string key) => _changed |= _values.Remove(key);

    public void Flush()
    {
        if (!_changed)
            return;
        string temporary = _file + ".new";
        var options = new FileStreamOptions { Mode = FileMode.Create, Access = FileAccess.Write };
        if (!OperatingSystem.IsWindows())
            options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
        using (var stream = new FileStream(temporary, options))
        {
            JsonSerializer.Serialize(stream, _values, PreferencesJson.Default.DictionaryStringString);
            stream.Flush(flushToDisk: true);
        }
        File.Move(temporary, _file, overwrite: true);
        _changed = false;
    }

    static Dictionary<string, string> Read(string file)
    {
        try
        {
            if (File.Exists(file))
                return JsonSerializer.Deserialize(File.ReadAllBytes(file), PreferencesJson.Default.DictionaryStringString) ?? [];
        }
        catch (JsonException error)
        {
            Logs.Log.ErrorSafe($"The preferences cannot be read and start anew: {error.Message}");
        }
        return [];
    }
}

[JsonSourceGenerationOptions(WriteIndented = true)]
[JsonSerializable(typeof(Dictionary<string, string>))]
sealed partial class PreferencesJson : JsonSerializerContext;
