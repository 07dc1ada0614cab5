namespace Korvel.Vosk.Remote;

public abstract class BaseRemoteClient(IReadOnlyDictionary<string, object> defaults)
{
    protected readonly Dictionary<string, IConfigValue> Configs = [];

    protected readonly IReadOnlyDictionary<string, object> Default =
        defaults ?? throw new ArgumentNullException(nameof(defaults), "[Korvel] Argument defaultValues is NULL! Pass it in constructor.");

    public abstract event Action? OnFetchComplete;

    public bool IsLoaded => Configs.Count > 0;

    public abstract Task LoadAsync();

    public IReadOnlyDictionary<string, IConfigValue> GetConfigs() => Configs;

    public IReadOnlyDictionary<string, object> GetDefault() => Default;
}

/// <summary>Tries to fetch remote values until it succeeds. Raises OnFetchComplete on the main thread.</summary>
public sealed class RemoteServiceClient(IReadOnlyDictionary<string, object> defaults, IRemoteService service) : BaseRemoteClient(defaults)
{
    const int RetryMilliseconds = 3000;
    static readonly TimeSpan FetchTimeout = TimeSpan.FromSeconds(30);

    public override event Action? OnFetchComplete;

    public override async Task LoadAsync()
    {
        if (!await service.CheckDependencies())
            return;
        SetDefaultData().Forget();
        while (true)
        {
            await FetchData();
            if (service.Info.Status != RemoteFetchStatus.Failure)
                return;
            await FrameTask.Delay(RetryMilliseconds);
        }
    }

    async Task SetDefaultData()
    {
        await service.SetDefaults(Default);
        Log.Info("[Korvel] Set up default remote data is completed.");
    }

    async Task FetchData()
    {
        try
        {
            await service.Fetch(FetchTimeout);
        }
        catch (Exception)
        {
            // TryCompleteFetch finds the failure in service.Info and logs it.
        }
        var activation = service.Activate();
        await Task.WhenAny(activation);
        await TryCompleteFetch(activation);
    }

    async Task TryCompleteFetch(Task activation)
    {
        if (activation.IsCanceled)
            Log.Error("[Korvel] Task fetch remote data is canceled.");
        else if (activation.IsFaulted)
        {
            Log.Error("[Korvel] Task fetch remote data is failed");
            foreach (var failure in activation.Exception!.InnerExceptions)
                Log.Error(failure);
        }
        else if (service.Info.Status == RemoteFetchStatus.Success)
            Log.Info("[Korvel] Task fetch remote data is successfully");

        var info = service.Info;
        switch (info.Status, info.Failure)
        {
            case (RemoteFetchStatus.Success, _):
                await service.Activate();
                FillData();
                OnFetchComplete?.Invoke();
                Log.Info($"[Korvel] Remote data loaded and ready (last fetch time {info.FetchTime}).");
                break;
            case (RemoteFetchStatus.Failure, RemoteFetchFailure.Throttled):
                Log.Info($"[Korvel] Fetch remote data throttled until {info.ThrottledEndTime}");
                break;
            case (RemoteFetchStatus.Failure, RemoteFetchFailure.Error):
                Log.Info("[Korvel] Fetch remote data failed for unknown reason");
                break;
            case (RemoteFetchStatus.Pending, _):
                Log.Info("[Korvel] Latest fetch remote data call still pending.");
                break;
        }
    }

    void FillData()
    {
        Configs.Clear();
        foreach (var (key, value) in service.AllValues)
            Configs.Add(key, value);
    }
}
