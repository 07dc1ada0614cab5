using Orvano.Analytics.Attribution.Internal;
using Orvano.Internal.Analytics;
using Orvano.Internal.Notifications;
using Orvano.Internal.Scripts;

namespace Orvano.Internal;

/// <summary>Loads the publisher's settings and starts the attribution service.</summary>
public sealed class OrvanoInternalBehaviour : Component
{
    sealed class Found
    {
        public OrvanoInternalBehaviour? Instance;
    }

    OrvanoSettings _orvanoSettings = null!;

    protected override void OnCreated()
    {
        if (Transform.Parent != null)
            throw new InvalidOperationException("[Orvano SDK] Orvano prefab must be at the Root level.");
        _orvanoSettings = OrvanoSettings.Load() ?? throw new InvalidOperationException("[Orvano SDK] Cannot find Orvano settings file.");
        var found = Host.Current.Store<Found>();
        if (found.Instance.IsAlive())
        {
            Destroy(Object);
            return;
        }
        found.Instance = this;
        Persist(Object);
        StartRoutine(LoadGame());
    }

    protected override void OnApplicationPaused(bool paused)
    {
        if (!paused)
            AttributionWrapper.StartAttribution();
    }

    IEnumerator LoadGame()
    {
        Settings.Load();
        AnalyticsManager.Initialize(_orvanoSettings);
        yield return null;
        PrintSDKInitResult();
    }

    public void PrintSDKInitResult() => global::Orvano.Orvano.WriteLogMessage("OrvanoSDK initialized!");

    /// <summary>Not in use, because the game has notifications of its own.</summary>
    public IEnumerator InitNotifications(OrvanoSettings orvanoSettings)
    {
        if (NotificationController.Instance is not { } controller
            || orvanoSettings.pushNotificationTime.Equals(global::Orvano.Orvano.SkipTag, StringComparison.OrdinalIgnoreCase))
        {
            yield return null;
            yield break;
        }
        NotificationController.SetNotificationTime(orvanoSettings.pushNotificationTime);
        yield return StartRoutine(controller.RegisterNotifications());
    }
}
