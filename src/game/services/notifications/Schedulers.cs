// How notifications get to the platform, which shows them while the game is off.
using System.Globalization;
using Korvel.Settings;
using Korvel.Vosk.Outside;
using Orvano.Internal.Notifications;

namespace Vosk;

/// <summary>What is to be shown, and when by the player's clock. A date that is not marked as local is taken as universal time.</summary>
public readonly record struct NotificationData
{
    public NotificationData(Notification notification, DateTime date, string id) => (Notification, Date, ID) = (notification, date.ToLocalTime(), id);

    public string ID { get; }

    public DateTime Date { get; }

    public Notification Notification { get; }
}

public interface INotificationScheduler
{
    /// <summary>Cancels what has not been shown yet; what was shown stays.</summary>
    void RemoveScheduledNotifications();

    void ScheduleNotifications(IEnumerable<NotificationData> datas);

    void ScheduleNotification(NotificationData data);
}

/// <summary>Of several with one id only the last stays, over all runs: a preference holds the number of the one before.</summary>
public sealed class AndroidNotificationScheduler : INotificationScheduler
{
    readonly INotificationPlatform _platform;

    public AndroidNotificationScheduler(INotificationPlatform platform)
    {
        _platform = platform;
        NotificationsHelpers.EnsureChannel(platform);
    }

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    public void RemoveScheduledNotifications() => _platform.CancelScheduled();

    public void ScheduleNotifications(IEnumerable<NotificationData> datas)
    {
        foreach (var data in datas)
            ScheduleNotification(data);
    }

    public void ScheduleNotification(NotificationData data)
    {
        string key = $"{NotificationsHelpers.ChannelName}_{data.ID}";
        int former = Preferences.GetInt(key);
        if (former != 0 && _platform.GetStatus(former) != NotificationStatus.Unknown)
        {
            Log.Info("[Korvel] Delete Notification: " + data.ID);
            _platform.Cancel(former);
            Preferences.Delete(key);
        }
        var (title, text) = (data.Notification.Title, data.Notification.Message);
        int id = _platform.Send(new(title, text, data.Date, "icon_0", "icon_1"), NotificationsHelpers.ChannelName);
        Log.Info($"[Korvel] Notification: title - {title}, date - {data.Date.ToString("G", CultureInfo.CurrentCulture)}");
        Preferences.SetInt(key, id);
    }
}

/// <summary>Schedules nothing: phones of this kind get no notifications.</summary>
public sealed class IOSNotificationScheduler : INotificationScheduler
{
    public void RemoveScheduledNotifications() { }

    public void ScheduleNotifications(IEnumerable<NotificationData> datas) { }

    public void ScheduleNotification(NotificationData data) { }
}

/// <summary>Writes notifications into the log and schedules none.</summary>
public sealed class NullableNotificationScheduler : INotificationScheduler
{
    public void RemoveScheduledNotifications() { }

    public void ScheduleNotifications(IEnumerable<NotificationData> datas)
    {
        foreach (var data in datas)
            ScheduleNotification(data);
    }

    public void ScheduleNotification(NotificationData data) =>
        Log.Info($"Notification: id - {data.ID}, title - {data.Notification.Title}, date - {data.Date.ToString("G", CultureInfo.CurrentCulture)}");
}

/// <summary>The one that fits where the game runs.</summary>
public sealed class NotificationScheduler
{
    readonly INotificationScheduler _notificationScheduler =
        NotificationsHelpers.Platform is { } platform ? new AndroidNotificationScheduler(platform) : new NullableNotificationScheduler();

    public void ScheduleNotifications(IEnumerable<NotificationData> notifications) => _notificationScheduler.ScheduleNotifications(notifications);

    public void ScheduleNotification(NotificationData notifications) => _notificationScheduler.ScheduleNotification(notifications);

    public void RemoveScheduledNotification() => _notificationScheduler.RemoveScheduledNotifications();
}

public static class NotificationsHelpers
{
    /// <summary>The player can switch it off in the settings of his device.</summary>
    public static string ChannelName => BuildSettings.APP_IDENTIFIER.Replace(".", "") + "_channel";

    /// <summary>The platform that shows notifications; null without one, or while the player has not agreed to one that hands data on.</summary>
    public static INotificationPlatform? Platform =>
        OutsideServices.Current.Notifications is { } platform && OutsideServices.MayStart(platform) ? platform : null;

    /// <summary>Returns the channel of notifications and makes it if it is missing.</summary>
    public static NotificationChannel EnsureChannel(INotificationPlatform platform)
    {
        if (platform.FindChannel(ChannelName) is { Id.Length: > 0 } present)
            return present;
        var made = new NotificationChannel(ChannelName, BuildSettings.CLIENT_APP_NAME + " Channel", "For Generic notifications", NotificationImportance.Default);
        platform.RegisterChannel(made);
        return made;
    }

    public static void CancelAllNotifications() => Platform?.CancelAll();

    /// <summary>Asks the player, and ends with the answer: none where there was nobody to ask.</summary>
    public static Task<bool?> AuthorizationRequest() => Platform?.RequestPermission() ?? Task.FromResult<bool?>(null);

    /// <summary>Returns the version of the platform; 0 without one.</summary>
    public static int GetAndroidSDKLevel() => Platform?.Level ?? 0;
}
