// Passes notifications on to the device, which shows them even if the game is closed.
using System.Globalization;
using Korvel.Settings;
using Korvel.Vosk.Outside;
using Orvano.Internal.Notifications;

namespace Vosk;

/// <summary>A notification and the local time at which it is due.</summary>
public readonly record struct NotificationData
{
    public NotificationData(Notification notification, DateTime date, string id)
    {
        Notification = notification;
        Date = date.ToLocalTime();
        ID = id;
    }

    public string ID { get; }

    public DateTime Date { get; }

    public Notification Notification { get; }
}

public interface INotificationScheduler
{
    void RemoveScheduledNotifications();

    void ScheduleNotifications(IEnumerable<NotificationData> datas);

    void ScheduleNotification(NotificationData data);
}

/// <summary>Schedules notifications on the device. A notification replaces an earlier one with the same id.</summary>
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

/// <summary>Does nothing, because the game has no notifications on iOS.</summary>
public sealed class IOSNotificationScheduler : INotificationScheduler
{
    public void RemoveScheduledNotifications() { }

    public void ScheduleNotifications(IEnumerable<NotificationData> datas) { }

    public void ScheduleNotification(NotificationData data) { }
}

/// <summary>Writes notifications into the log, for devices that cannot show them.</summary>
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
    public static string ChannelName => BuildSettings.APP_IDENTIFIER.Replace(".", "") + "_channel";

    /// <summary>The service that shows notifications. Null if there is none, or if the player does not share data.</summary>
    public static INotificationPlatform? Platform =>
        OutsideServices.Current.Notifications is { } platform && OutsideServices.MayStart(platform) ? platform : null;

    public static NotificationChannel EnsureChannel(INotificationPlatform platform)
    {
        if (platform.FindChannel(ChannelName) is { Id.Length: > 0 } present)
            return present;
        var made = new NotificationChannel(ChannelName, BuildSettings.CLIENT_APP_NAME + " Channel", "For Generic notifications", NotificationImportance.Default);
        platform.RegisterChannel(made);
        return made;
    }

    public static void CancelAllNotifications() => Platform?.CancelAll();

    /// <summary>Asks the player whether the game may show notifications. Returns null if he cannot be asked.</summary>
    public static Task<bool?> AuthorizationRequest() => Platform?.RequestPermission() ?? Task.FromResult<bool?>(null);

    public static int GetAndroidSDKLevel() => Platform?.Level ?? 0;
}
