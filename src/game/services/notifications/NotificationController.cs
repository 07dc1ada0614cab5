// Notifications that invite the player back after he has closed the game. Not in use yet: only tests call ScheduleOnQuit.
using System.Globalization;

namespace Vosk;

/// <param name="overrideTime">Local time at which the daily notifications appear, such as "20:00".</param>
public sealed class NotificationController(ConfGameNotifications conf, string overrideTime)
{
    readonly NotificationTimeLinker _defaultNotificationsLinker = new(conf.defaultPerDay, overrideTime);
    readonly NotificationCreators _customNotificationCreator = new(conf.custom, new());
    NotificationScheduler? _notificationScheduler;
    NotificationStorage? _notificationStorage;

    public NotificationController(ConfGameNotifications conf) : this(conf, conf.time) { }

    public static NotificationFilter GetFilter() => new NotificationFilter().Add(new TimeNotificationFilter(TimeSpan.Zero));

    public void SetStorage(NotificationStorage storage) => _notificationStorage = storage;

    public void SetScheduler(NotificationScheduler scheduler) => _notificationScheduler = scheduler;

    /// <summary>Replaces all scheduled and shown notifications with new ones. Call SetStorage and SetScheduler first.</summary>
    public void ScheduleOnQuit()
    {
        NotificationsHelpers.CancelAllNotifications();
        _defaultNotificationsLinker.WriteNotifications(_notificationStorage!);
        _customNotificationCreator.WriteNotifications(_notificationStorage!);
        _notificationScheduler!.ScheduleNotifications(GetFilter().Filter(_notificationStorage!.Datas));
    }
}

/// <summary>Collects the notifications that are to be scheduled, without duplicates.</summary>
public sealed class NotificationStorage
{
    readonly List<NotificationData> _datas = [];

    public NotificationStorage() { }

    public NotificationStorage(IEnumerable<NotificationData> datas) => AddRange(datas);

    public IEnumerable<NotificationData> Datas => _datas;

    public void Add(NotificationData data)
    {
        if (!_datas.Contains(data))
            _datas.Add(data);
    }

    public void AddRange(IEnumerable<NotificationData> datas)
    {
        foreach (var data in datas)
            Add(data);
    }
}

/// <summary>Plans one notification a day, always at the same time.</summary>
public sealed class NotificationTimeLinker
{
    const string NULL_TIME_STRING_EXCEPTION = "Notification time is empty", INVALID_STRING_EXCEPTION = "Notification time format is not valid";

    public NotificationTimeLinker(IList<ConfNotification> notifications, string targetTime) => AddArray(notifications, targetTime);

    public List<NotificationData> Datas { get; set; } = [];

    public void AddArray(IList<ConfNotification> confs, string targetTime)
    {
        var first = GetNearestPossibleTime(targetTime);
        for (int day = 0; day < confs.Count; day++)
            Add(confs[day], first.AddDays(day));
    }

    public void Add(ConfNotification conf, DateTime date) => Datas.Add(ToData(conf, date));

    public static NotificationData ToData(ConfNotification conf, DateTime date) => new(new(conf.title, conf.message), date, conf.id);

    public static DateTime GetNearestPossibleTime(string targetTime)
    {
        var today = GetDateTime(targetTime);
        return DateTime.Now > today ? today.AddDays(1) : today;
    }

    /// <summary>Returns today's date with the given local time, such as "20:00".</summary>
    public static DateTime GetDateTime(string time)
    {
        if (string.IsNullOrWhiteSpace(time))
            throw new ArgumentNullException(nameof(time), NULL_TIME_STRING_EXCEPTION);
        if (time.Split(':', StringSplitOptions.RemoveEmptyEntries) is not [var hour, var minute] || time.Count(sign => sign == ':') != 1)
            throw new ArgumentNullException(nameof(time), INVALID_STRING_EXCEPTION);
        var now = DateTime.Now;
        return new(now.Year, now.Month, now.Day, int.Parse(hour, CultureInfo.InvariantCulture), int.Parse(minute, CultureInfo.InvariantCulture), 0, DateTimeKind.Local);
    }

    public void WriteNotifications(NotificationStorage storage) => storage.AddRange(Datas);
}

public interface INotificationFilter
{
    bool Check(NotificationData data);
}

/// <summary>Accepts a notification only if every filter that was added accepts it.</summary>
public sealed class NotificationFilter : INotificationFilter
{
    readonly List<INotificationFilter> _filters = [];

    public NotificationFilter Add(INotificationFilter filter)
    {
        _filters.Add(filter);
        return this;
    }

    public void Remove(INotificationFilter filter) => _filters.Remove(filter);

    public bool Check(NotificationData data) => _filters.TrueForAll(filter => filter.Check(data));

    public IEnumerable<NotificationData> Filter(IEnumerable<NotificationData> dates) => dates.Where(Check);
}

public sealed class TimeNotificationFilter(TimeSpan minTimeToDate) : INotificationFilter
{
    public bool Check(NotificationData data) => data.Date - DateTime.Now > minTimeToDate;
}
