using Korvel.Engine;
using Korvel.Vosk.Core;
using Korvel.Vosk.Outside;
using Orvano.Internal;
using PublisherSettings = Orvano.Internal.Scripts.Settings;

namespace Korvel.Vosk.Tests;

public class PublisherTests
{
    const string Template = "DefaultPrefabs/OrvanoPrefab";

    [Fact]
    public void The_publishers_object_exists_only_once_and_outlives_its_scene()
    {
        using var stage = new WindowStage();
        Assets.Create<SceneObject>(Template);
        Assets.Create<SceneObject>(Template);
        stage.Run(0.1f);
        Assert.Equal("Persistent", Assert.Single(Scenes.FindAll<OrvanoInternalBehaviour>()).Object.Scene!.Name);
        Assets.Create<SceneObject>(Template, new SceneObject("Elsewhere").Transform);
        Assert.Contains("Root level", Assert.Single(stage.Host.Errors));
    }

    [Theory]
    [InlineData("SKIP", 0)]
    [InlineData("21:30", 3)]
    public void The_publishers_notifications_come_daily_unless_they_are_switched_off(string time, int wanted)
    {
        using var stage = new WindowStage();
        var phone = new NotificationTests.Phone();
        OutsideServices.Current.Notifications = phone;
        var behaviour = Assets.Create<SceneObject>(Template).GetComponent<OrvanoInternalBehaviour>()!;
        behaviour.StartRoutine(behaviour.InitNotifications(new() { pushNotificationTime = time }));
        stage.Run(0.1f);
        Assert.Equal(wanted, phone.Sent.Count(static sent => sent.FireTime.TimeOfDay == new TimeSpan(21, 30, 0)));
        Assert.Empty(stage.Host.Errors);
    }

    [Fact]
    public void The_first_start_is_recognised_and_its_date_is_kept()
    {
        var folder = new Storage(Directory.CreateTempSubdirectory("first").FullName);
        using (new Host(new() { Storage = folder }))
        {
            Assert.Equal(DateTime.MinValue, PublisherSettings.GetStartGameDate());
            PublisherSettings.Load();
            Assert.True(PublisherSettings.IsFirstRun && PublisherSettings.SoundIsActive && PublisherSettings.VibrationIsActive);
            Assert.Equal(DateTime.Today, PublisherSettings.GetStartGameDate());
            folder.Preferences.SetInt("vibro", 0);
            folder.Preferences.SetString("start_game_stamp", "2026-03-07");
        }
        using (new Host(new() { Storage = folder }))
        {
            PublisherSettings.Load();
            Assert.False(PublisherSettings.IsFirstRun || PublisherSettings.VibrationIsActive);
            Assert.Equal(new DateTime(2026, 3, 7), PublisherSettings.GetStartGameDate());
        }
    }
}
