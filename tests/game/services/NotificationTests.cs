using System.Globalization;
using global::Vosk;
using Korvel.Autogen;
using Korvel.Engine;
using Korvel.Vosk.Outside;
using Korvel.Vosk.Remote;
using PublishersController = Orvano.Internal.Notifications.NotificationController;

namespace Korvel.Vosk.Tests;

public sealed class NotificationTests : IDisposable
{
    /// <summary>A phone that asks the player whether the game may show notifications. The test answers for him.</summary>
    internal sealed class Phone : INotificationPlatform
    {
        readonly Dictionary<int, DateTime> _kept = [];
        NotificationChannel? _channel;
        int _last;

        public TaskCompletionSource<bool?> Answer { get; private set; } = new();

        public int Asked { get; private set; }

        public int Channels { get; private set; }

        public List<PlatformNotification> Sent { get; } = [];

        public bool HandsDataOn => false;

        public int Level => 33;

        public Task<bool?> RequestPermission()
        {
            Asked++;
            return (Answer = new()).Task;
        }

        public NotificationChannel? FindChannel(string id) => _channel;

        public void RegisterChannel(NotificationChannel channel)
        {
            Channels++;
            _channel = channel;
        }

        public int Send(PlatformNotification notification, string channelId)
        {
            Sent.Add(notification);
            _kept[++_last] = notification.FireTime;
            return _last;
        }

        public NotificationStatus GetStatus(int id) => !_kept.TryGetValue(id, out var time) ? NotificationStatus.Unknown
            : time > DateTime.Now ? NotificationStatus.Scheduled : NotificationStatus.Delivered;

        public void Cancel(int id) => _kept.Remove(id);

        public void CancelScheduled()
        {
            foreach (int id in _kept.Keys.Where(id => GetStatus(id) == NotificationStatus.Scheduled).ToList())
                Cancel(id);
        }

        public void CancelAll() => _kept.Clear();
    }

    readonly WindowStage _stage = new();
    readonly Phone _phone = new();

    public NotificationTests() => OutsideServices.Current.Notifications = _phone;

    public void Dispose()
    {
        try
        {
            Assert.Empty(_stage.Host.Errors);
        }
        finally
        {
            _stage.Dispose();
        }
    }

    static string Clock(double hoursFromNow) => DateTime.Now.AddHours(hoursFromNow).ToString("H:m", CultureInfo.InvariantCulture);

    static string Key(string id) => "korvelvosk_channel_" + id;

    [Theory]
    [InlineData("7:5", 7, 5)]
    [InlineData(" 20 : 30 ", 20, 30)]
    public void A_time_of_day_is_read_in_the_players_time_zone(string text, int hour, int minute)
    {
        var time = NotificationTimeLinker.GetDateTime(text);
        Assert.Equal((DateTime.Today.AddHours(hour).AddMinutes(minute), DateTimeKind.Local), (time, time.Kind));
    }

    [Theory]
    [InlineData(" ", "Notification time is empty")]
    [InlineData("20:30:00", "Notification time format is not valid")]
    [InlineData("2030", "Notification time format is not valid")]
    [InlineData("20:", "Notification time format is not valid")]
    public void Invalid_times_of_day_are_rejected(string text, string reason) =>
        Assert.Contains(reason, Assert.Throws<ArgumentNullException>(() => NotificationTimeLinker.GetDateTime(text)).Message);

    [Fact]
    public void Each_coming_day_has_a_notification_and_one_more_is_about_the_season()
    {
        var conf = G.Configs.Get<ConfGameNotifications>("@game_notifications");
        var now = DateTime.UtcNow;
        Save.BattlePass.SetBattlePass(new(), now, now.AddDays(-1), now.AddDays(10), resetProgress: true);
        string time = Clock(-1);
        Schedule(time);
        var first = NotificationTimeLinker.GetNearestPossibleTime(time);
        Assert.InRange(first - DateTime.Now, TimeSpan.FromHours(22.9), TimeSpan.FromHours(23));
        Assert.Equal([first, first.AddDays(1), first.AddDays(2), now.AddDays(7).ToLocalTime()], _phone.Sent.Select(sent => sent.FireTime));
        Assert.Equal(("Energy full", "The season ends soon"), (_phone.Sent[0].Title, _phone.Sent[3].Title));

        // If the season ends in two days, the notification about its end comes tomorrow. On the last day there is none.
        Save.BattlePass.SetEndTimestamp(now.AddDays(2));
        Schedule(time);
        Assert.Equal(now.AddDays(1).ToLocalTime(), _phone.Sent[3].FireTime, TimeSpan.FromMinutes(1));
        Save.BattlePass.SetEndTimestamp(now.AddHours(20));
        Schedule(time);
        Assert.Equal(3, _phone.Sent.Count);
        Save.BattlePass.SetStartTimestamp(now.AddDays(4));
        Schedule(time);
        Assert.Equal(("A new season begins", now.AddDays(4).ToLocalTime()), (_phone.Sent[3].Title, _phone.Sent[3].FireTime));
        Save.BattlePass.SetStartTimestamp(DateTime.FromFileTimeUtc(0));     // this start is in the past, so the next season begins at RollTimestamp
        Save.BattlePass.RollTimestamp = now.AddDays(2);
        Schedule(time);
        Assert.Equal(("A new season begins", now.AddDays(2).ToLocalTime()), (_phone.Sent[3].Title, _phone.Sent[3].FireTime));
        Assert.Equal(1, _phone.Channels);

        Schedule(Clock(1));
        Assert.Equal("Energy full", _phone.Sent[0].Title);

        void Schedule(string at)
        {
            _phone.Sent.Clear();
            var controller = new NotificationController(conf, at);
            controller.SetScheduler(new());
            controller.SetStorage(new());
            controller.ScheduleOnQuit();
        }
    }

    [Fact]
    public void A_notification_replaces_the_earlier_one_with_the_same_id()
    {
        var scheduler = new AndroidNotificationScheduler(_phone);
        scheduler.ScheduleNotifications([Tomorrow("a", 1), Tomorrow("b", 1), Tomorrow("a", 2)]);
        int first = Storage.Current.Preferences.GetInt(Key("a"));
        Assert.Equal((3, NotificationStatus.Unknown, NotificationStatus.Scheduled, NotificationStatus.Scheduled),
            (first, _phone.GetStatus(1), _phone.GetStatus(2), _phone.GetStatus(3)));

        scheduler.ScheduleNotification(Tomorrow("a", -1));
        int shown = Storage.Current.Preferences.GetInt(Key("a"));
        Assert.Equal((NotificationStatus.Unknown, NotificationStatus.Delivered), (_phone.GetStatus(first), _phone.GetStatus(shown)));
        scheduler.RemoveScheduledNotifications();
        Assert.Equal((NotificationStatus.Unknown, NotificationStatus.Delivered), (_phone.GetStatus(2), _phone.GetStatus(shown)));

        static NotificationData Tomorrow(string id, int days) => new(new("title", "message"), DateTime.Now.AddDays(days), id);
    }

    [Fact]
    public void The_player_is_asked_for_permission_until_he_has_answered()
    {
        G.Runner = new SceneObject("Runner").AddComponent<Camera>();
        File.WriteAllText(Path.Combine(Storage.Current.Root, FileRemoteService.FileName), "PushTime = 7:30\n");
        G.InitNotifications();
        _stage.Run(0.1f);
        Assert.Null(G.Notifications);
        G.RemoteConfigs.Init().Forget();
        _stage.Run(0.1f);
        Assert.Equal((2, false), (_phone.Asked, Save.Tech.WasAskedNotificationPermission));
        _phone.Answer.SetResult(false);
        _stage.Run(0.1f);
        Assert.True(Save.Tech.WasAskedNotificationPermission);
        G.Notifications!.ScheduleOnQuit();
        Assert.Equal(new(7, 30, 0), _phone.Sent[0].FireTime.TimeOfDay);
        G.InitNotifications();
        _stage.Run(0.1f);
        Assert.Equal(2, _phone.Asked);

        // Without a notification service, the player cannot be asked for his permission. The game must not save that he was asked.
        Save.Tech.WasAskedNotificationPermission = false;
        OutsideServices.Current.Notifications = null;
        G.InitNotifications();
        _stage.Run(0.1f);
        Assert.False(Save.Tech.WasAskedNotificationPermission);
    }

    [Fact]
    public void The_publishers_notifications_are_completed_without_repeating_those_still_to_come()
    {
        var controller = new SceneObject("Publisher").AddComponent<PublishersController>();
        controller.NotificationSettings = Resources.Load<Orvano.Internal.Notifications.NotificationSettings>("Orvano/Notifications")!;
        PublishersController.SetNotificationTime("20:00");
        controller.StartRoutine(controller.RegisterNotifications());
        int first = DateTime.Now.Hour >= 20 ? 1 : 0;
        Assert.Equal([.. Enumerable.Range(first, 3).Select(day => DateTime.Today.AddDays(day).AddHours(20))], _phone.Sent.Select(sent => sent.FireTime));
        _phone.Cancel(Storage.Current.Preferences.GetInt(Key($"{first + 1}")));
        controller.Init();
        Assert.Equal((4, "They're back"), (_phone.Sent.Count, _phone.Sent[3].Title));

        var texts = controller.NotificationSettings.Notifications;
        (texts[1], texts[2]) = (texts[0], texts[0]);
        _phone.CancelAll();
        controller.Init();
        Assert.Equal(DateTime.Today.AddDays(first).AddHours(20), Assert.Single(_phone.Sent.Skip(4)).FireTime);
    }
}
