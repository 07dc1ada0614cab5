namespace Korvel.Vosk.Remote;

public enum RemoteFetchStatus { Success, Failure, Pending }

public enum RemoteFetchFailure { None, Throttled, Error }

/// <summary>How the last fetch went; both times are universal.</summary>
public readonly record struct RemoteFetchInfo(
    RemoteFetchStatus Status, RemoteFetchFailure Failure = RemoteFetchFailure.None, DateTime FetchTime = default, DateTime ThrottledEndTime = default);

/// <summary>A service that keeps values outside. Its tasks may end on any thread.</summary>
public interface IRemoteService
{
    RemoteFetchInfo Info { get; }

    /// <summary>All values, also those that were only set as defaults.</summary>
    IEnumerable<KeyValuePair<string, IConfigValue>> AllValues { get; }

    Task<bool> CheckDependencies();

    Task SetDefaults(IReadOnlyDictionary<string, object> defaults);

    Task Fetch(TimeSpan timeout);

    /// <summary>What was fetched becomes what is read.</summary>
    Task Activate();
}
