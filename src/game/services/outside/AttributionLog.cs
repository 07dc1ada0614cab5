namespace Korvel.Vosk.Outside;

/// <summary>Knows nothing about the installation. That an event happened becomes a line of the log, without its token.</summary>
public sealed class AttributionLog : IAttribution
{
    public event Action<AttributionData?>? Changed { add { } remove { } }

    public bool HandsDataOn => false;

    public void Start(AttributionConfig config) => Log.Info($"[Korvel] Attribution starts; its token is {LocalSettings.Tell(config.AppToken)}");

    public void Track(string eventToken) => Log.Info($"[Korvel] Event for attribution; its token is {LocalSettings.Tell(eventToken)}");
}
