// Notifications about the season, such as a reminder before it ends.
using System.Globalization;
using Orvano.Internal.Notifications;

namespace Vosk;

public interface INotificationCreator
{
    bool TryCreate(out NotificationData result);
}

public abstract class BaseNotificationCreator(ConfNotification conf) : INotificationCreator
{
    public ConfNotification Conf { get; } = conf;

    public virtual bool TryCreate(out NotificationData result)
    {
        result = default;
        if (!CanCreate())
            return false;
        var date = GetDate();
        result = new(new Notification(Conf.title, Conf.message), date, Conf.id);
        Log.Info($"custom notification - {Conf.message}/ {Conf.title}/{date.ToString("G", CultureInfo.CurrentCulture)}");
        return true;
    }

    public abstract bool CanCreate();

    public abstract DateTime GetDate();
}

/// <summary>Does not work yet. The notification never appears, because its date is not in the future.</summary>
public sealed class DefaultNotificationsCreator(ConfNotification conf) : BaseNotificationCreator(conf)
{
    public override bool CanCreate() => true;

    public override DateTime GetDate() => DateTime.Now;
}

/// <summary>Does not work yet. The notification never appears, because its date is not set.</summary>
public sealed class DailyTasksNotificationCreator(ConfNotification conf) : BaseNotificationCreator(conf)
{
    public override bool CanCreate() => Save.BattlePass.IsActiveState();

    public override DateTime GetDate() => default;
}

public sealed class BattlePassStartNotificationCreator(ConfNotification conf) : BaseNotificationCreator(conf)
{
    public override bool CanCreate() => !Save.BattlePass.IsActiveState();

    public override DateTime GetDate() =>
        Save.BattlePass.StartTimestamp > DateTime.UtcNow ? Save.BattlePass.StartTimestamp : Save.BattlePass.RollTimestamp;
}

public sealed class BattlePassEndSoonNotificationCreator(ConfNotification conf) : BaseNotificationCreator(conf)
{
    static DateTime Tomorrow => DateTime.UtcNow.AddDays(1);

    public override bool CanCreate() => Save.BattlePass.IsActiveState() && Save.BattlePass.EndTimestamp > Tomorrow;

    public override DateTime GetDate()
    {
        var date = Save.BattlePass.EndTimestamp.AddDays(-G.RemoteConfigs.GetValue(RemoteConfigs.PUSH_NOTIFICATION_BATTLEPASS_END_SOON)!.LongValue);
        return date < DateTime.UtcNow ? Tomorrow : date;
    }
}

public sealed class FactoryNotificationCreatorFromEnum
{
    public INotificationCreator? Create(ConfNotification conf) => conf.type switch
    {
        EnumNotificationType.DEFAULT => new DefaultNotificationsCreator(conf),
        EnumNotificationType.QUESTS => new DailyTasksNotificationCreator(conf),
        EnumNotificationType.START_BATTLEPASS => new BattlePassStartNotificationCreator(conf),
        EnumNotificationType.END_BATTLEPASS => new BattlePassEndSoonNotificationCreator(conf),
        _ => null,
    };
}

public sealed class NotificationCreators
{
    readonly List<INotificationCreator> _creators = [];
    readonly List<NotificationData> _cachedNotification = [];
    readonly FactoryNotificationCreatorFromEnum _factory;

    public NotificationCreators(IEnumerable<ConfNotification> confs, FactoryNotificationCreatorFromEnum factory)
    {
        _factory = factory;
        AddCreators(confs);
    }

    public void AddCreators(IEnumerable<ConfNotification> confs)
    {
        foreach (var conf in confs)
            AddCreator(conf);
    }

    public void AddCreator(ConfNotification conf)
    {
        if (_factory.Create(conf) is { } creator)
            _creators.Add(creator);
    }

    /// <summary>Creates the notifications. The next call overwrites the returned list.</summary>
    public List<NotificationData> GetNotifications()
    {
        _cachedNotification.Clear();
        foreach (var creator in _creators)
            if (creator.TryCreate(out var made))
                _cachedNotification.Add(made);
        return _cachedNotification;
    }

    public void WriteNotifications(NotificationStorage storage) => storage.AddRange(GetNotifications());
}

public interface INotifyCreation
{
    void OnCreated();
}

public interface INotifyCreationListener
{
    void OnObjectCreated(INotifyCreation obj);
}

/// <summary>Tells listeners that an object was created. Not in use yet.</summary>
public sealed class CreatedObjectNotifier
{
    readonly List<INotifyCreationListener> listeners = [];

    public void AddListener(INotifyCreationListener listener) => listeners.AddUnique(listener);

    public void RemoveListener(INotifyCreationListener listener) => listeners.Remove(listener);

    public void OnObjectCreated(INotifyCreation obj) => NotifyListeners(obj);

    public void NotifyListeners(INotifyCreation obj)
    {
        for (int i = listeners.Count - 1; i >= 0; i--)
            if (i < listeners.Count)
                listeners[i].OnObjectCreated(obj);
    }
}
