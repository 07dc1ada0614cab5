namespace Korvel.Vosk.Remote;

/// <summary>Reads remote values from the file "remote.settings" in the player's preferences folder, because there is no server.</summary>
public sealed class FileRemoteService : IRemoteService
{
    public const string FileName = "remote.settings";

    IReadOnlyDictionary<string, object> _defaults = new Dictionary<string, object>();
    IReadOnlyDictionary<string, string> _fetched = new Dictionary<string, string>(), _active = new Dictionary<string, string>();
    string _reportedFailure = "";

    public RemoteFetchInfo Info { get; private set; } = new(RemoteFetchStatus.Pending);

    public IEnumerable<KeyValuePair<string, IConfigValue>> AllValues => _defaults.Select(pair =>
        KeyValuePair.Create(pair.Key, (IConfigValue)new RemoteConfigValue(_active.TryGetValue(pair.Key, out string? value) ? value : pair.Value)));

    public bool Has(string key) => _active.ContainsKey(key);

    public Task<bool> CheckDependencies() => Task.FromResult(File.Exists(Path.Combine(Storage.Current.Root, FileName)));

    public Task SetDefaults(IReadOnlyDictionary<string, object> defaults)
    {
        _defaults = defaults;
        return Task.CompletedTask;
    }

    public Task Fetch(TimeSpan timeout)
    {
        try
        {
            _fetched = LocalSettings.Read(FileName, RemoteConfigs.GetFormat).Values;
            Info = new(RemoteFetchStatus.Success, FetchTime: DateTime.UtcNow);
        }
        catch (Exception failure) when (failure is FormatException || Files.IsFailure(failure))
        {
            Info = new(RemoteFetchStatus.Failure, RemoteFetchFailure.Error);
            if (_reportedFailure != failure.Message)
                Log.Error($"{FileName} cannot be read: {failure.Message}");
            _reportedFailure = failure.Message;
        }
        return Task.CompletedTask;
    }

    public Task Activate()
    {
        _active = _fetched;
        return Task.CompletedTask;
    }
}
