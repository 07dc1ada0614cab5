using System.Globalization;
using Orvano.Analytics.Attribution.Internal;

namespace Orvano.Internal.Scripts;

/// <summary>Reports when the game is opened, and when the player returns after one day.</summary>
public sealed class OpenEventScript : Component
{
    const string LaunchDateKey = "LaunchDate";

    protected override void OnFirstRun()
    {
        AttributionWrapper.Track(AttributionConstants.StartAppEventId, "App open event tracked");
        Persist(Object);
        RetentionEvent();
    }

    /// <summary>Reports that the player has returned, if his first launch was one day ago.</summary>
    public static void RetentionEvent()
    {
        var preferences = Korvel.Storage.Current.Preferences;
        var now = DateTime.Now;
        if (!DateTime.TryParse(preferences.GetString(LaunchDateKey), CultureInfo.InvariantCulture, out var first))
        {
            first = now;
            preferences.SetString(LaunchDateKey, first.ToString("G", CultureInfo.InvariantCulture));
        }
        if ((now - first).Days != 1)
            return;
        AttributionWrapper.Track(AttributionConstants.Retention, "Retention event tracked");
    }
}
