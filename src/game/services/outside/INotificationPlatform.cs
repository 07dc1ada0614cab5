namespace Korvel.Vosk.Outside;

/// <summary>Shows messages at a given time, also while the game is off.</summary>
public interface INotificationPlatform : IOutsideService
{
    /// <summary>Which version of the platform this is; newer ones know more.</summary>
    int Level { get; }

    /// <summary>Asks the player unless that has happened. None where there is nobody to ask.</summary>
    Task<bool?> RequestPermission();

    NotificationChannel? FindChannel(string id);

    void RegisterChannel(NotificationChannel channel);

    /// <summary>Gives the number by which the platform knows it; never 0.</summary>
    int Send(PlatformNotification notification, string channelId);

    NotificationStatus GetStatus(int id);

    /// <summary>Whether it was shown or not.</summary>
    void Cancel(int id);

    /// <summary>Cancels what has not been shown yet; what was shown stays.</summary>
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

/// <summary>The time is that of the player's clock.</summary>
public sealed record PlatformNotification(string Title, string Text, DateTime FireTime, string? SmallIcon = null, string? LargeIcon = null);
