// The publisher's daily notifications. Not in use: the game's own notifications are in NotificationController.cs.
using Korvel.Vosk.Outside;
using Vosk;

namespace Orvano.Internal.Notifications;

/// <summary>The title and the message of a notification. Each is either plain text or the name of a translated text.</summary>
public sealed class Notification(string title, string message)
{
    public string Title => LocalizationHelper.GetTranslationOrTerm(title);

    public string Message => LocalizationHelper.GetTranslationOrTerm(message);
}

public sealed class NotificationSettings : DataAsset
{
    [AuthoredRecord]
    public sealed class NotificationDescription
    {
        [Authored] string _title = "", _message = "";

        public string Title => LocalizationHelper.GetTranslationOrTerm(_title);

        public string Message => LocalizationHelper.GetTranslationOrTerm(_message);
    }

    [Authored] List<NotificationDescription> _notifications = [];

    public List<NotificationDescription> Notifications => _notifications;
}

public sealed class NotificationController : Singleton<NotificationController>
{
    sealed class Clock
    {
        public DateTime Time = DateTime.Today.AddHours(20);
    }

    [Authored] public NotificationSettings NotificationSettings = null!;

    /// <summary>Time of day when daily notifications appear. The date has no meaning.</summary>
    public static DateTime NotificationTime => Host.Current.Store<Clock>().Time;

    static Korvel.Preferences Preferences => Korvel.Storage.Current.Preferences;

    /// <summary>Sets the local time of daily notifications, such as "20:00". Throws if it cannot be read.</summary>
    public static void SetNotificationTime(string notificationTime) =>
        Host.Current.Store<Clock>().Time = NotificationTimeLinker.GetDateTime(notificationTime);

    public IEnumerator RegisterNotifications()
    {
        Init();
        yield return null;
    }

    public void Init()
    {
        if (NotificationsHelpers.Platform is { } platform)
            NotificationsHelpers.EnsureChannel(platform);
        ScheduleNotifications();
    }

    public void ScheduleNotifications()
    {
        if (NotificationsHelpers.Platform is { } platform)
            ScheduleMessageSequenceWithExactTime(platform, NotificationSettings.Notifications, NotificationTime);
    }

    /// <summary>Schedules one notification for each day that has none yet.</summary>
    static void ScheduleMessageSequenceWithExactTime(
        INotificationPlatform platform, List<NotificationSettings.NotificationDescription> notifications, DateTime notificationTime)
    {
        int firstDay = DateTime.Now.TimeOfDay > notificationTime.TimeOfDay ? 1 : 0;
        foreach (var notification in notifications)
        {
            int day = firstDay + notifications.IndexOf(notification);
            string key = $"{NotificationsHelpers.ChannelName}_{day}";
            int former = Preferences.GetInt(key);
            if (former != 0 && platform.GetStatus(former) == NotificationStatus.Scheduled)
                continue;
            var fireTime = DateTime.Today.AddDays(day) + notificationTime.TimeOfDay;
            Preferences.SetInt(key, platform.Send(new(notification.Title, notification.Message, fireTime), NotificationsHelpers.ChannelName));
        }
    }
}
