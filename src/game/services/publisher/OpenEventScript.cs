using System.Globalization;
using Orvano.Analytics.Attribution.Internal;

namespace Orvano.Internal.Scripts;

/// <summary>Tells the attribution service that the game was opened, and that its player came back on the day after the first.</summary>
public sealed class OpenEventScript : Component
{
    const string LaunchDateKey = "LaunchDate";

    protected override void OnFirstRun()
    {
        AttributionWrapper.Track(AttributionConstants.StartAppEventId, "App open event tracked");
        Persist(Object);
        RetentionEvent();
    }

    /// <summary>Reports the day since the first launch, in each run of that day. A first launch that cannot be read counts as today.</summary>
    public static void RetentionEvent()
    {
        var preferences = Korvel.Storage.Current.Preferences;
        var now = DateTime.Now;
        if (!DateTime.TryParse(preferences.GetString(LaunchDateKey), CultureInfo.InvariantCulture, out var first))
            preferences.SetString(LaunchDateKey, (first = now).ToString("G", CultureInfo.InvariantCulture));
        if ((now - first).Days != 1)
            return;
        AttributionWrapper.Track(AttributionConstants.Retention, "Retention event tracked");
    }
}
