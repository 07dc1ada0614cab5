// Where this installation keeps what outlives a run: preferences, saved games, caches. Only their owner can read them.
// A host has a storage of its own, so that tests meet neither each other nor the player's games.
using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Serialization;
using Korvel.Logs;
using Korvel.Util;

namespace Korvel;

public sealed class Storage
{
    [ThreadStatic] static Storage? _current;

    const string IdPreference = "installation_id";

    readonly Lazy<Preferences> _preferences;
    readonly Lazy<string> _dataFolder;
    FileStream? _claim;
    string? _id;
    bool _idIsKept, _hasLostClaim;

    public Storage(string root)
    {
        Root = Path.TrimEndingDirectorySeparator(Path.GetFullPath(root));
        _preferences = new(() => new Preferences(Path.Combine(MakeFolder(Root), "preferences.json"), this));
        _dataFolder = new(() => MakeFolder(Path.Combine(Root, "data")));
    }

    /// <summary>That of the running host; without one, that of the player.</summary>
    public static Storage Current
    {
        get => _current ??= new Storage(PlayersFolder());
        set => _current = value;
    }

    /// <summary>The player's data folder, without a trailing separator. Where it cannot be made, whoever writes into it learns why.</summary>
    public string Root { get; }

    /// <summary>The folder of saved games. It is made once: see <see cref="CheckThatItIsThere"/>.</summary>
    public string DataFolder => _dataFolder.Value;

    /// <summary>The folder of what can be made again at any time.</summary>
    public string CacheFolder => MakeFolder(Path.Combine(Root, "cache"));

    /// <summary>Where lines of the log go that nobody needs to see.</summary>
    public string LogFile => Path.Combine(MakeFolder(Root), "log.txt");

    public Preferences Preferences => _preferences.Value;

    /// <summary>Another running game has the folder, so nothing is written here.</summary>
    public bool IsTaken { get; private set; }

    /// <summary>
    /// A random name of this installation, made once. The saved game can only be read with it, so it lies beside that, and a
    /// second time among the preferences.
    /// </summary>
    public string InstallationId
    {
        get
        {
            if (_id != null)
                return _id;
            _id = ReadId();
            _idIsKept = _id != null;
            string known = Preferences.GetString(IdPreference);
            _id ??= known.Length > 0 ? known : RandomNumberGenerator.GetHexString(32, lowercase: true);
            try
            {
                KeepInstallationId();
            }
            catch (Exception failure) when (Files.IsFailure(failure))
            {
                Log.InfoSafe($"The name of this installation is not on the disk yet: {failure.Message}");
            }
            return _id;
        }
    }

    string IdFile => Path.Combine(DataFolder, "installation");

    /// <summary>
    /// Puts it on the disk unless it is there, and raises what prevents that. Before, nothing may be saved that needs it; also somebody may
    /// have removed it meanwhile.
    /// </summary>
    public void KeepInstallationId()
    {
        string id = InstallationId;
        CheckThatItIsThere();
        if (IsTaken)
            return;
        Preferences.SetString(IdPreference, id);
        if (_idIsKept && File.Exists(IdFile))
            return;
        Files.KeepAside(IdFile, isMoved: true);         // a saved game may need what is damaged or locked there
        Files.Write(IdFile, stream => stream.Write(Encoding.ASCII.GetBytes($"{id} {Hash.CRC32(id)}")));
        _idIsKept = true;
    }

    /// <summary>The folder of saved games was there, and is not any more.</summary>
    public bool HasGone => _dataFolder.IsValueCreated && !Directory.Exists(DataFolder);

    /// <summary>
    /// Raises that the folder of saved games has gone while the game runs. Mostly its disk was taken away: a new folder in its place would be
    /// hidden, with all that is saved there, as soon as the disk is back. Then another game may run there.
    /// </summary>
    public void CheckThatItIsThere()
    {
        if (HasGone)
        {
            _hasLostClaim |= _claim != null;
            Release();
            throw new DirectoryNotFoundException($"The folder {DataFolder} has gone");
        }
        if (_hasLostClaim && !TryClaim())
            throw new IOException($"Another running game has the folder {DataFolder}");
        _hasLostClaim = false;
    }

    /// <summary>
    /// For as long as this program runs; false when another one has the folder, and then it may be asked again. The system frees it when a
    /// program ends, however that happens: the file itself means nothing.
    /// </summary>
    public bool TryClaim()
    {
        if (_claim != null)
            return true;
        string file = Path.Combine(DataFolder, "running");
        try
        {
            if (Files.LeadsNowhere(file))
                File.Delete(file);
            _claim = new FileStream(file, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            if (IsTaken)
                Preferences.Read();         // the other one has written them as it ended
            IsTaken = false;
        }
        catch (IOException failure) when (File.Exists(file) && !failure.IsStorageFullException())
        {
            IsTaken = true;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.Info($"Nothing keeps a second game from running: {failure.Message}");
        }
        return !IsTaken;
    }

    public void Release()
    {
        _claim?.Dispose();
        _claim = null;
    }

    /// <summary>Returns the saved id, or null without a file, or when it is damaged.</summary>
    string? ReadId()
    {
        try
        {
            if (File.Exists(IdFile) && !Files.IsEmpty(IdFile) && File.ReadAllText(IdFile).Split(' ') is [{ Length: > 0 } id, var sum] && sum == $"{Hash.CRC32(id)}")
                return id;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.InfoSafe($"The name of this installation cannot be read: {failure.Message}");
        }
        return null;
    }

    static string PlayersFolder()
    {
        string? chosen = Environment.GetEnvironmentVariable("VOSK_HOME");
        return string.IsNullOrEmpty(chosen)
            ? Path.Combine(Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData,
                Environment.SpecialFolderOption.DoNotVerify), "vosk")
            : chosen;
    }

    static string MakeFolder(string path)
    {
        if (Directory.Exists(path))
            return path;
        try
        {
            if (OperatingSystem.IsWindows())
                Directory.CreateDirectory(path);
            else
                Directory.CreateDirectory(path, UnixFileMode.UserRead | UnixFileMode.UserWrite | UnixFileMode.UserExecute);
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            // Files.FindObstacle says why, to whoever can tell the player.
        }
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
    readonly Storage _storage;
    readonly Dictionary<string, string> _values = [];
    bool _changed, _isDamaged, _isLocked, _hasFailed;
    Task _writing = Task.CompletedTask;

    internal Preferences(string file, Storage storage)
    {
        (_file, _storage) = (file, storage);
        Read();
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

    /// <summary>What cannot be written now stays changed, and the next call tries again.</summary>
    public void Flush()
    {
        FlushBeside();
        _writing.Wait();
    }

    /// <summary>Waits for no disk, for moments in which the picture must not stand still.</summary>
    public void FlushBeside()
    {
        _writing.Wait();
        if (!_changed || _isLocked || _storage.IsTaken || _storage.HasGone)
            return;
        _changed = false;
        byte[] text = JsonSerializer.SerializeToUtf8Bytes(_values, PreferencesJson.Default.DictionaryStringString);
        _writing = Task.Run(() => Write(text));
    }

    void Write(byte[] text)
    {
        try
        {
            if (_isDamaged)
                Files.KeepAside(_file);
            _isDamaged = false;
            Files.Write(_file, stream => stream.Write(text));
            _hasFailed = false;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            if (!_hasFailed)
                Log.ErrorSafe($"The preferences cannot be written for now: {failure.Message}");
            _changed = _hasFailed = true;
        }
    }

    internal void Read()
    {
        try
        {
            _isDamaged = Directory.Exists(_file) || Files.IsEmpty(_file);
            if (_isDamaged || !File.Exists(_file) || Files.LeadsNowhere(_file))
                return;
            foreach (var (key, value) in JsonSerializer.Deserialize(File.ReadAllBytes(_file), PreferencesJson.Default.DictionaryStringString) ?? [])
                if (value != null)
                    _values[key] = value;
        }
        catch (JsonException damage)
        {
            Log.ErrorSafe($"The preferences cannot be read and start anew; the old file is kept: {damage.Message}");
            _isDamaged = true;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.ErrorSafe($"The preferences cannot be opened, and stay as they are: {failure.Message}");
            _isLocked = true;
        }
    }
}

[JsonSourceGenerationOptions(WriteIndented = true)]
[JsonSerializable(typeof(Dictionary<string, string>))]
sealed partial class PreferencesJson : JsonSerializerContext;
