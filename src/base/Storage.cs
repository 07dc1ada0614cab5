// The player's folder with preferences, saved games, caches and the log. Only its owner can read it.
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

    /// <summary>The storage that the game on this thread uses. By default, it is the player's folder.</summary>
    public static Storage Current
    {
        get => _current ??= new Storage(PlayersFolder());
        set => _current = value;
    }

    /// <summary>The path of the player's folder, without a slash at the end.</summary>
    public string Root { get; }

    /// <summary>The folder of saved games. It is not created again if it disappears while the game runs.</summary>
    public string DataFolder => _dataFolder.Value;

    /// <summary>A folder for files that the game can create again at any time.</summary>
    public string CacheFolder => MakeFolder(Path.Combine(Root, "cache"));

    public string LogFile => Path.Combine(MakeFolder(Root), "log.txt");

    public Preferences Preferences => _preferences.Value;

    /// <summary>True if another copy of the game has reserved the player's folder. This copy must not write to it.</summary>
    public bool IsTaken { get; private set; }

    /// <summary>A random id that is created once. Saved games cannot be read without it, so it is stored beside them and in the preferences.</summary>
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
                Log.InfoSafe($"The id of this installation cannot be saved yet: {failure.Message}");
            }
            return _id;
        }
    }

    string IdFile => Path.Combine(DataFolder, "installation");

    /// <summary>Writes the id to the disk if it is missing there. Throws if that fails. Call this before saving: saved games need the id.</summary>
    public void KeepInstallationId()
    {
        string id = InstallationId;
        CheckThatItIsThere();
        if (IsTaken)
            return;
        Preferences.SetString(IdPreference, id);
        if (_idIsKept && File.Exists(IdFile))
            return;
        Files.KeepAside(IdFile, isMoved: true);         // a saved game may need the id in this damaged or locked file
        Files.Write(IdFile, stream => stream.Write(Encoding.ASCII.GetBytes($"{id} {Hash.CRC32(id)}")));
        _idIsKept = true;
    }

    /// <summary>True if the folder of saved games disappeared while the game was running.</summary>
    public bool HasGone => _dataFolder.IsValueCreated && !Directory.Exists(DataFolder);

    /// <summary>Throws if the folder of saved games has disappeared, or if another copy of the game has reserved it.</summary>
    public void CheckThatItIsThere()
    {
        if (HasGone)
        {
            // Probably the disk with this folder was unplugged.
            _hasLostClaim |= _claim != null;
            Release();
            throw new DirectoryNotFoundException($"The folder {DataFolder} has disappeared");
        }
        if (_hasLostClaim && !TryClaim())
            throw new IOException($"Another running game uses the folder {DataFolder}");
        _hasLostClaim = false;
    }

    /// <summary>Reserves the player's folder for this process. Returns false if another process has reserved it.</summary>
    public bool TryClaim()
    {
        if (_claim != null)
            return true;
        string file = Path.Combine(DataFolder, "running");
        try
        {
            if (Files.LeadsNowhere(file))
                File.Delete(file);
            // The folder is reserved as long as this file is open.
            _claim = new FileStream(file, FileMode.OpenOrCreate, FileAccess.ReadWrite, FileShare.None);
            if (IsTaken)
                Preferences.Read();         // another process used the folder until now, and may have changed the preferences
            IsTaken = false;
        }
        catch (IOException failure) when (File.Exists(file) && !failure.IsStorageFullException())
        {
            IsTaken = true;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.Info($"The folder cannot be reserved, so a second game could use it: {failure.Message}");
        }
        return !IsTaken;
    }

    public void Release()
    {
        _claim?.Dispose();
        _claim = null;
    }

    /// <summary>Reads the installation id from its file. Returns null if the file is missing, damaged or locked.</summary>
    string? ReadId()
    {
        try
        {
            if (!File.Exists(IdFile) || Files.IsEmpty(IdFile))
                return null;
            string[] parts = File.ReadAllText(IdFile).Split(' ');
            if (parts is [{ Length: > 0 } id, var sum] && sum == $"{Hash.CRC32(id)}")
                return id;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.InfoSafe($"The id of this installation cannot be read: {failure.Message}");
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
            // The game calls Files.FindObstacle later and shows the player what is wrong.
        }
        return path;
    }
}

/// <summary>Settings and other small values, stored by name. Flush writes the changes to the disk.</summary>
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

    /// <summary>Writes the changes to the disk. If that fails, the next call tries again.</summary>
    public void Flush()
    {
        FlushBeside();
        _writing.Wait();
    }

    /// <summary>Like Flush, but writes on another thread, so that the game does not freeze.</summary>
    public void FlushBeside()
    {
        _writing.Wait();
        if (!_changed || _isLocked)
            return;
        if (_storage.IsTaken || _storage.HasGone)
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
                Log.ErrorSafe($"The preferences cannot be saved now: {failure.Message}");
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
            foreach (var (key, value) in JsonSerializer.Deserialize(File.ReadAllBytes(_file), PreferencesJson.Default.DictionaryStringJsonElement) ?? [])
                if (value.ValueKind is JsonValueKind.String or JsonValueKind.Number)
                    _values[key] = value.ToString();
        }
        catch (Exception damage) when (damage is JsonException or InvalidOperationException)        // InvalidOperationException: a text is not valid Unicode
        {
            Log.ErrorSafe($"The preferences are damaged. The game starts with new ones and keeps a copy of the old file: {damage.Message}");
            _isDamaged = true;
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.ErrorSafe($"The preferences cannot be opened, so changes will not be saved: {failure.Message}");
            _isLocked = true;
        }
    }
}

[JsonSourceGenerationOptions(WriteIndented = true)]
[JsonSerializable(typeof(Dictionary<string, string>))]
[JsonSerializable(typeof(Dictionary<string, JsonElement>))]
sealed partial class PreferencesJson : JsonSerializerContext;
