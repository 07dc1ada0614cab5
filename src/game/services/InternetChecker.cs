namespace Korvel.Vosk;

/// <summary>Checks regularly whether there is an internet connection. Switched off, because the game works without internet.</summary>
public sealed class InternetChecker : Component
{
    static readonly HttpClient Client = new() { Timeout = TimeSpan.FromSeconds(20) };

    [Authored] public float coldownTime = 5;
    [Authored] bool _enable;
    [Authored] List<string> _sites = ["https://www.wikipedia.org", "https://www.debian.org", "https://www.iana.org"];

    float counter, _timeWithoutInternet;
    bool _isChecking, _isInternetAvailable = true;

    /// <summary>Sends a request to a server and returns whether the server has answered. Tests replace this function.</summary>
    public Func<string, Task<bool>> Ask { get; set; } = AskServer;

    public bool IsInternetAvailable => _timeWithoutInternet < G.RemoteConfigs.GetValue(RemoteConfigs.TIMEOUT_TO_CHECK_INTERNET_CONNECTION)!.LongValue;

    public bool IsEnable => _enable;

    public bool isRequareInternetCheckRequest => !_isChecking && counter >= coldownTime;

    public void Enable(bool value)
    {
        _enable = value;
        _isInternetAvailable = true;
        if (value)
            return;
        PingAllSites().Forget();
        counter = 0;
    }

    public async Task PingAllSites()
    {
        _isChecking = true;
        try
        {
            var answers = _sites.ConvertAll(CheckInternetConnection);
            Log.Info("[Vosk] Await internet check result");
            _isInternetAvailable = (await Task.WhenAll(answers)).Contains(true);
            Log.Info(_isInternetAvailable ? "[Vosk] Internet available" : "[Vosk] Internet not available");
        }
        finally
        {
            _isChecking = false;
        }
    }

    public async Task<bool> CheckInternetConnection(string site)
    {
        bool isReached;
        try
        {
            isReached = await Ask(site);
        }
        catch (Exception)
        {
            isReached = false;
        }
        Log.Info((isReached ? "[Vosk] Internet available - checking site: " : "[Vosk] No internet - checking site: ") + site);
        return isReached;
    }

    protected override void OnCreated() => G.InternetChecker = this;

    protected override void OnUpdate()
    {
        if (!_enable || !G.RemoteConfigs.GetValue(RemoteConfigs.NEED_CHECK_INTERNET_CONNECTION)!.BooleanValue)
            return;
        counter += Clock.UnscaledDeltaTime;
        if (isRequareInternetCheckRequest)
        {
            PingAllSites().Forget();
            counter = 0;
        }
        _timeWithoutInternet = _isInternetAvailable ? 0 : _timeWithoutInternet + Clock.UnscaledDeltaTime;
    }

    static async Task<bool> AskServer(string site)
    {
        using var answer = await Client.GetAsync(site, HttpCompletionOption.ResponseHeadersRead);
        return answer.IsSuccessStatusCode;
    }
}

/// <summary>Covers the whole game when there has been no internet connection for too long.</summary>
public sealed class NoInternetWindow : ParameterlessWindow
{
    [Authored] SceneObject _view = null!;

    public override int ZOrder => -100;

    protected override void OnInit() => _view.SetActive(false);

    protected override void OnUpdate() => _view.SetActive(G.InternetChecker is { } checker && !checker.IsInternetAvailable);
}
