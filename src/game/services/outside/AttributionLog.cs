namespace Korvel.Vosk.Outside;

/// <summary>Writes events into the log instead of sending them, but without their secret tokens.</summary>
public sealed class AttributionLog : IAttribution
{
    public event Action<AttributionData?>? Changed { add { } remove { } }

    public bool HandsDataOn => false;

    public void Start(AttributionConfig config) => Log.Info($"[Korvel] Attribution starts; its token is {LocalSettings.Tell(config.AppToken)}");

    public void Track(string eventToken) => Log.Info($"[Korvel] Event for attribution; its token is {LocalSettings.Tell(eventToken)}");
}
