using Korvel.Vosk.Remote;
using OrvanoSdk.Consent;

namespace Orvano.Internal.Analytics;

/// <summary>Checks whether the service that sends new settings can be reached. Despite its name, this class sends no analytics.</summary>
public sealed class CloudAnalyticsProvider : Component
{
    sealed class Woken
    {
        public CloudAnalyticsProvider? First;
        public IRemoteService? App;
    }

    public static CloudAnalyticsProvider? instance => Host.Current.Store<Woken>().First.OrNull();

    /// <summary>The service that sends new settings, or null until it has been reached.</summary>
    public static IRemoteService? app => Host.Current.Store<Woken>().App;

    public bool IsConnecting { get; private set; }

    public bool IsConnected { get; private set; }

    public void ConnectCloud() => ConsentService.WhenGiven(() => Connect().Forget());

    protected override void OnCreated()
    {
        var woken = Host.Current.Store<Woken>();
        woken.First = woken.First.OrNull() ?? this;
    }

    protected override void OnFirstRun()
    {
        if (instance != this)
            Destroy(Object);
        else
            ConnectCloud();
    }

    async Task Connect()
    {
        IsConnecting = true;
        var service = G.RemoteConfigs.Service;
        try
        {
            IsConnected = await service.CheckDependencies();
        }
        finally
        {
            IsConnecting = false;
        }
        if (IsConnected)
            Host.Current.Store<Woken>().App = service;
        else
            Log.Info("Could not resolve all cloud dependencies: unavailable");
    }
}
