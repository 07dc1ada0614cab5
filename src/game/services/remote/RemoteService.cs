namespace Korvel.Vosk.Remote;

public enum RemoteFetchStatus { Success, Failure, Pending }

public enum RemoteFetchFailure { None, Throttled, Error }

/// <summary>The result of the last fetch. Both times are UTC.</summary>
public readonly record struct RemoteFetchInfo(
    RemoteFetchStatus Status, RemoteFetchFailure Failure = RemoteFetchFailure.None, DateTime FetchTime = default, DateTime ThrottledEndTime = default);

/// <summary>A source of remote values, such as a server. Its tasks may complete on any thread.</summary>
public interface IRemoteService
{
    RemoteFetchInfo Info { get; }

    /// <summary>The value for each key: the remote one, or the default if there is none.</summary>
    IEnumerable<KeyValuePair<string, IConfigValue>> AllValues { get; }

    Task<bool> CheckDependencies();

    Task SetDefaults(IReadOnlyDictionary<string, object> defaults);

    Task Fetch(TimeSpan timeout);

    /// <summary>Makes the fetched values available in <see cref="AllValues"/>.</summary>
    Task Activate();
}
