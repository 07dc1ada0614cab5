// Loads and saves the game. Each part of the game reads and writes its own section of the saved game.
using System.Globalization;
using Korvel.MetaData;
using Korvel.Settings;
using Korvel.Util;

namespace Korvel.Vosk;

public enum LoadOrCreateStatus
{
    NEW = 1,
    LOAD = 2,
}

public readonly record struct LoadOrCreateResult(LoadOrCreateStatus Status, PersistError PersistError);

public readonly record struct SaveResult(PersistError LocalErr)
{
    public bool IsOk => LocalErr.IsOk;

    public bool IsStorageFullError => LocalErr.Code == PersistCode.IO_ERR_DISK_FULL;

    public override string ToString() => $"local err: {LocalErr}";
}

/// <summary>The player's identity in a saved game.</summary>
public readonly record struct RegistrationData(string extId, uint playerId, ulong regTime);

/// <summary>Information for developers when a saved game cannot be read or written.</summary>
public readonly record struct SaveDiagnostics(string LastSaveFile, string LastSaveDeviceID, string LastSaveAppVersion,
    string SaveDir, string SaveFile, bool IsDirWritable, PersistError PersistError)
{
    public bool IsOk => IsDirWritable && (LastSaveFile.Length == 0 || PersistError.IsOk);

    public override string ToString() => $"last version: {LastSaveAppVersion}, file: {SaveFile}, exists: {File.Exists(SaveFile)}, "
        + $"dir writable: {IsDirWritable}, last file: {LastSaveFile}, persist.error: {PersistError}, device ids: {LastSaveDeviceID} vs {GameData.DeviceID}.";
}

public sealed class GameData
{
    const string ExtIdKey = "last_save_ext_id", FileKey = "last_save_file", DeviceKey = "last_save_device_id", VersionKey = "last_save_app_version";

    readonly string _appVersion;
    readonly List<IPersistent> _persistentStructures = [];
    DataSave _lastSave = new();
    int _forbidSaves;

    /// <summary>Whether the last copy of the saved game has reached the disk. Null before the first save: an older copy may be damaged.</summary>
    bool? _hasCopy;

    /// <summary>Files that could not be loaded completely. The next save keeps copies of them.</summary>
    readonly List<string> _toKeep = [];

    public GameData(string appVersion, string dataFile)
    {
        (_appVersion, DataFile) = (appVersion, dataFile);
        AESSekret = Util.AESSekret.Resolve();
        _lastSave.Reset();
    }

    public static string StateFileDir => Storage.Current.DataFolder;

    /// <summary>A hash of the installation's id, for logs. Never log the id itself: it can decrypt the saved game.</summary>
    public static string DeviceID => Hash.CRC32(Storage.Current.InstallationId).ToString(CultureInfo.InvariantCulture);

    public static string DefaultDataFile => StateFileDir + "/" + BuildSettings.DATA_FILE;

    public string DataFile { get; set; }

    /// <summary>A second copy of the saved game, in case the first file is damaged.</summary>
    string SecondFile => DataFile + ".copy";

    public string AESSekret { get; set; }

    /// <summary>True while the game is being saved over several frames.</summary>
    public bool SaveInProgress { get; set; }

    /// <summary>Whether to tell the player that his saved game was lost.</summary>
    public bool HasLostGame { get; set; }

    public string ExtId => _lastSave.local.ext_id;

    public uint PlayerId => _lastSave.local.player.id;

    public void RegisterPersistentStructure(IPersistent section) => _persistentStructures.Add(section);

    public void RegisterPersistentStructures(params IPersistent[] sections) => _persistentStructures.AddRange(sections);

    public void UnregisterPersistentStructures() => _persistentStructures.Clear();

    public bool CanSave() => _forbidSaves == 0 && _persistentStructures.Count > 0;

    public void ForbidSaves() => _forbidSaves++;

    public void AllowSaves() => _forbidSaves = Math.Max(0, _forbidSaves - 1);

    public void ResetForbidSaves() => _forbidSaves = 0;

    public static DataGame CreateInitial()
    {
        var created = new DataGame();
        created.Reset();
        return created;
    }

    public LoadOrCreateResult TryLoadOrCreateNew()
    {
        ForbidSaves();
        CheckThatItOpens();
        _toKeep.AddRange(new[] { DataFile, SecondFile }.Where(Directory.Exists));       // a folder with the name of the file would prevent saving
        string file = DataFile;
        var (save, error) = Read(file);
        bool isMissing = error.Code == PersistCode.NO_FILE;
        bool isLost = isMissing && File.Exists(SecondFile);
        bool isUnreadable = !error.IsOk && !isMissing;
        bool isDamaged = error.IsDamaged || isUnreadable;
        if (isDamaged || isLost)
        {
            Log.Info(isLost ? "The saved game is missing; its copy is used"
                : $"The saved game is damaged and the file is kept; its copy is used: {error.Code} {error.Descr}");
            if (isDamaged)
                _toKeep.AddUnique(file);
            var second = Read(SecondFile);
            if (second.Error.IsDamaged || !second.Error.IsOk)
                _toKeep.AddUnique(SecondFile);
            bool isSecondBetter = !error.IsOk || !second.Error.IsDamaged;
            if (second.Error.IsOk && isSecondBetter)
            {
                file = SecondFile;
                (save, error) = second;
            }
        }
        if (!error.IsOk)
        {
            HasLostGame = isDamaged || isLost;
            if (HasLostGame)
                Log.Error($"The saved game cannot be read and a new one begins; the old file is kept: {Diagnose(error)}");
            (save.local, save.remote) = (CreateInitial(), CreateInitial());
        }
        var leftOut = Host.Current.Store<LeftOut>();
        leftOut.Any = false;
        if (error.HasUnknown)
            LeaveOut("The saved game has fields of another version");
        try
        {
            Load(save);
        }
        catch
        {
            Log.Error("A part of the saved game cannot be loaded; this game will not be saved");
            throw;
        }
        if (leftOut.Any)
            _toKeep.AddUnique(file);
        AllowSaves();
        return new(error.IsOk ? LoadOrCreateStatus.LOAD : LoadOrCreateStatus.NEW, error);
    }

    /// <summary>Reports saved data that cannot be loaded. The next save keeps a copy of the old file.</summary>
    public static void LeaveOut(string what)
    {
        Log.Info($"{what}; the file is kept as it was");
        Host.Current.Store<LeftOut>().Any = true;
    }

    /// <summary>Throws if the saved game exists but cannot be opened, so that no new game replaces it.</summary>
    void CheckThatItOpens()
    {
        if (!File.Exists(DataFile) || Files.IsEmpty(DataFile))
            return;
        try
        {
            if (File.Exists(SecondFile) && Files.LeadsNowhere(DataFile))
                return;                             // the game loads SecondFile instead
            File.OpenRead(DataFile).Dispose();
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            throw new StartRefusal("Failure/SavedGame", failure);
        }
    }

    /// <summary>Decrypts and reads a saved game. If the stored key is wrong, tries a new key that is made from the installation's id.</summary>
    (DataSave Save, PersistError Error) Read(string file)
    {
        var first = Read(file, AESSekret);
        string remade = Util.AESSekret.FromDeviceID();
        if (first.Error.IsOk || first.Error.Code == PersistCode.NO_FILE || remade == AESSekret)
            return first;
        var second = Read(file, remade);
        if (!second.Error.IsOk)
            return first;
        AESSekret = remade;
        Util.AESSekret.CacheStore(remade);
        return second;
    }

    static (DataSave Save, PersistError Error) Read(string file, string sekret)
    {
        var save = new DataSave();
        return (save, SekretDataPersister.LoadFromFile(save, file, sekret, AutogenBundle.createById));
    }

    public void Load(DataSave save)
    {
        _lastSave = save;
        foreach (var section in _persistentStructures)
            section.Load(save.local);
    }

    /// <param name="isQuick">True to return before the disk has written the file, so that the game does not freeze.</param>
    public PersistError SaveLocal(bool isQuick = false)
    {
        if (!CanSave())
            return new(PersistCode.OK);
        var state = new DataGame();
        FillState(state);
        _lastSave.local = state;
        bool skipsCopy = isQuick && _hasCopy == false;          // another program may hold the file open, and each try would freeze the fight for a second
        isQuick &= _hasCopy == true && File.Exists(SecondFile);
        var error = Write(isQuick, writesCopy: !isQuick && !skipsCopy);
        if (error.IsOk && !isQuick)
            RememberSuccessfulSave();
        return error;
    }

    public void FillState(DataGame state)
    {
        state.Reset();
        foreach (var section in _persistentStructures)
            section.Save(state);
    }

    public static RegistrationData GetRegistrationData(DataGame data) => new(data.ext_id, data.player.id, data.player.reg_time);

    public static void ApplyRegistrationData(DataGame data, RegistrationData registration)
    {
        data.ext_id = registration.extId;
        data.player.id = registration.playerId;
        data.player.reg_time = registration.regTime;
    }

    public bool CanMakeDiffWithLastRemoteState() => _lastSave.remote.ext_id.Length > 0;

    /// <summary>Replaces the saved game with a new one. After that, nothing is saved until the game restarts.</summary>
    public void ResetProgress(bool preserveIdentity)
    {
        var identity = GetRegistrationData(_lastSave.local);
        _lastSave.local = CreateInitial();
        if (preserveIdentity)
            ApplyRegistrationData(_lastSave.local, identity);
        else
            ResetLastSuccessfulSave();
        _lastSave.remote.Reset();
        Write();
        UnregisterPersistentStructures();
    }

    public async Task<PersistError> Restore(bool keepMyData, DataGame restored)
    {
        await FrameTask.Until(() => !SaveInProgress);
        if (keepMyData)
            _lastSave.remote.Reset();
        else
            (_lastSave.local, _lastSave.remote) = (Copy(restored), Copy(restored));
        return Write();
    }

    public void RememberSuccessfulSave()
    {
        var preferences = Storage.Current.Preferences;
        preferences.SetString(ExtIdKey, ExtId);
        preferences.SetString(FileKey, DataFile);
        preferences.SetString(DeviceKey, DeviceID);
        preferences.SetString(VersionKey, _appVersion);
        preferences.Flush();
    }

    public static void ResetLastSuccessfulSave()
    {
        foreach (string key in new[] { ExtIdKey, FileKey, DeviceKey, VersionKey })
            Storage.Current.Preferences.Delete(key);
    }

    public SaveDiagnostics Diagnose(PersistError error)
    {
        var preferences = Storage.Current.Preferences;
        return new(preferences.GetString(FileKey), preferences.GetString(DeviceKey), preferences.GetString(VersionKey),
            StateFileDir, DataFile, Files.FindObstacle(StateFileDir) == null, error);
    }

    public static string GetLastSuccessfulSaveExtId() => Storage.Current.Preferences.GetString(ExtIdKey);

    PersistError Write(bool isQuick = false, bool writesCopy = true)
    {
        try
        {
            Storage.Current.KeepInstallationId();
            while (_toKeep.Count > 0)
            {
                Files.KeepAside(_toKeep[0]);
                _toKeep.RemoveAt(0);        // only now, so that the next save tries again if this fails
            }
        }
        catch (Exception failure) when (Files.IsFailure(failure))
        {
            Log.Info($"The game cannot be saved: {failure.Message}");
            return new(failure.IsStorageFullException() ? PersistCode.IO_ERR_DISK_FULL : PersistCode.IO_ERR, failure.Message);
        }
        var result = SekretDataPersister.SaveToFile(_lastSave, DataFile, AESSekret, isQuick);
        if (result.IsOk && writesCopy)
            _hasCopy = SekretDataPersister.SaveToFile(_lastSave, SecondFile, AESSekret).IsOk;
        return result;
    }

    static DataGame Copy(DataGame source)
    {
        var copy = new DataGame();
        source.CloneTo(ref copy);
        return copy;
    }

    sealed class LeftOut
    {
        public bool Any;
    }
}
