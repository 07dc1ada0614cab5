namespace Korvel.Vosk.Outside;

/// <summary>Shows notifications at a given time, even if the game is closed.</summary>
public interface INotificationPlatform : IOutsideService
{
    /// <summary>Version of the device's operating system.</summary>
    int Level { get; }

    /// <summary>Asks the player whether the game may show notifications. Returns null if he cannot be asked.</summary>
    Task<bool?> RequestPermission();

    NotificationChannel? FindChannel(string id);

    void RegisterChannel(NotificationChannel channel);

    /// <summary>Schedules a notification and returns its id, which is never 0.</summary>
    int Send(PlatformNotification notification, string channelId);

    NotificationStatus GetStatus(int id);

    /// <summary>Cancels a notification, or removes it from the device if it has been shown already.</summary>
    void Cancel(int id);

    /// <summary>Cancels all notifications that have not been shown yet.</summary>
    void CancelScheduled();

    void CancelAll();
}

public enum NotificationStatus { Unavailable = -1, Unknown, Scheduled, Delivered }

public enum NotificationImportance { None = 0, Low = 2, Default = 3, High = 4 }

public enum LockScreenVisibility { Secret = -1, Private, Public }

public sealed record NotificationChannel(string Id, string Name, string Description, NotificationImportance Importance)
{
    public bool CanBypassDnd { get; init; }

    public bool CanShowBadge { get; init; }

    public bool EnableLights { get; init; }

    public bool EnableVibration { get; init; }

    public long[]? VibrationPattern { get; init; }

    public LockScreenVisibility LockScreenVisibility { get; init; }
}

/// <summary>A notification for the device. <paramref name="FireTime"/> is in local time.</summary>
public sealed record PlatformNotification(string Title, string Text, DateTime FireTime, string? SmallIcon = null, string? LargeIcon = null);
