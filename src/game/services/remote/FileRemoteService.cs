namespace Korvel.Vosk.Remote;

/// <summary>
/// Remote values without a server: the file "remote.settings" in the player's folder, with a line "key = value" for each that differs
/// from what is built in. Without it there is no service.
/// </summary>
public sealed class FileRemoteService : IRemoteService
{
    public const string FileName = "remote.settings";

    IReadOnlyDictionary<string, object> _defaults = new Dictionary<string, object>();
    IReadOnlyDictionary<string, string> _fetched = new Dictionary<string, string>(), _active = new Dictionary<string, string>();
    string _toldFailure = "";

    public RemoteFetchInfo Info { get; private set; } = new(RemoteFetchStatus.Pending);

    public IEnumerable<KeyValuePair<string, IConfigValue>> AllValues => _defaults.Select(pair =>
        KeyValuePair.Create(pair.Key, (IConfigValue)new RemoteConfigValue(_active.TryGetValue(pair.Key, out string? value) ? value : pair.Value)));

    /// <summary>Whether the file has a value for it, and not only what is built in.</summary>
    public bool Has(string key) => _active.ContainsKey(key);

    public Task<bool> CheckDependencies() => Task.FromResult(File.Exists(Path.Combine(Storage.Current.Root, FileName)));

    public Task SetDefaults(IReadOnlyDictionary<string, object> defaults)
    {
        _defaults = defaults;
        return Task.CompletedTask;
    }

    /// <summary>A few lines are read at once. While they cannot be read, the client comes again: whoever mends them sees it soon.</summary>
    public Task Fetch(TimeSpan timeout)
    {
        try
        {
            _fetched = LocalSettings.Read(FileName, RemoteConfigs.GetWanted).Values;
            Info = new(RemoteFetchStatus.Success, FetchTime: DateTime.UtcNow);
        }
        catch (Exception failure) when (failure is FormatException || Files.IsFailure(failure))
        {
            Info = new(RemoteFetchStatus.Failure, RemoteFetchFailure.Error);
            if (_toldFailure != failure.Message)
                Log.Error($"{FileName} cannot be read: {failure.Message}");
            _toldFailure = failure.Message;
        }
        return Task.CompletedTask;
    }

    public Task Activate()
    {
        _active = _fetched;
        return Task.CompletedTask;
    }
}
