// The running game: its start, the work of each frame, and saving when the player leaves the game.
using global::Vosk;
using Korvel.Settings;
using Korvel.Vosk.Core.SDK;

namespace Korvel.Vosk;

public sealed partial class G : Singleton<G>
{
    const int FrameRate = 90;

    protected override void OnCreated()
    {
        Clock.TargetFrameRate = FrameRate;
        Runner = this;
        Start().Forget();
    }

    protected override void OnUpdate()
    {
        if (ECS == null)
            return;
        ReportFailures();
        if (BuildSettings.CHEATS_ENABLE)
            DeveloperKeys.Run();
        ECS.Update();
    }

    protected override void OnPhysicsStep() => ECS?.FixedUpdate();

    protected override void OnApplicationQuit() => SaveLoadedGame();

    protected override void OnApplicationFocus(bool focused)
    {
        Advertising.Ads.SetApplicationPaused(!focused);
        if (!focused)
            SaveLoadedGame();
        else if (State.Character is { } character)
            character.EnergyRegeneration.OnApplicationFocus();
    }

    protected override void OnApplicationPaused(bool paused)
    {
        Advertising.Ads.SetApplicationPaused(paused);
        if (paused)
            SaveLoadedGame();
        else
            SDK.Reconnect();
    }

    /// <summary>Does nothing while the game is still loading.</summary>
    static void SaveLoadedGame()
    {
        if (State.GameData != null)
            SaveGameState();
    }

    /// <summary>Saves the game and returns whether that worked. Call it after changes that must not be lost, such as a reward.</summary>
    /// <param name="isQuick">True to save without a stutter, for example in a fight. See <see cref="GameData.SaveLocal"/>.</param>
    public static bool SaveGameState(bool isQuick = false)
    {
        var outcome = State.GameData?.SaveLocal(isQuick);
        if (outcome is { IsOk: true })
        {
            State.SaveFailure = default;
            return true;
        }
        Log.Error("[Korvel] G.SaveGameState: Save game state ended with error.");
        if (outcome is { } failure && State.SaveFailure.IsOk)
        {
            State.SaveFailure = new(failure);
            State.IsSaveFailureReported = false;
        }
        return false;
    }

    /// <summary>Tells the player if his saved game was lost or if saving has failed.</summary>
    static void ReportFailures()
    {
        bool isInMenu = UI.IsShowed<MainWindow>() || UI.IsShowed<WinWindow>();
        bool isCovered = MainLoaderIsVisible || UI.IsShowed<LoadLevelWindow>();         // a message would disappear with the menu, unread
        if (isCovered || !isInMenu || UI.IsShowed<SimpleConfirmationWindow>())
            return;
        if (State.GameData is { HasLostGame: true } data)
        {
            data.HasLostGame = false;
            WindowsHelper.ShowConfirmationWindow("Failure/BeganAnew");
        }
        else if (!State.SaveFailure.IsOk && !State.IsSaveFailureReported)
        {
            State.IsSaveFailureReported = true;
            WindowsHelper.ShowConfirmationWindow(State.SaveFailure.IsStorageFullError ? "Failure/DiskFull" : "Failure/NotSaved");
        }
    }

    /// <summary>Sets up notifications. Runs again when remote settings arrive.</summary>
    public static void InitNotifications()
    {
        RemoteConfigs.OnFetchComplete -= InitNotifications;
        RemoteConfigs.OnFetchComplete += InitNotifications;
        Runner?.StopRoutine(State.NotificationSetup);
        State.NotificationSetup = Runner?.StartRoutine(SetUpNotifications());
    }

    /// <summary>Asks the player to allow notifications, if he has not answered yet.</summary>
    static IEnumerator SetUpNotifications()
    {
        bool isAsked = Save.Tech.WasAskedNotificationPermission;
        if (!isAsked)
        {
            var answer = NotificationsHelpers.AuthorizationRequest();
            yield return new WaitUntil(() => answer.IsCompleted);
            isAsked = answer.GetAwaiter().GetResult() != null;
        }
        var controller = new NotificationController(
            Configs.Get<ConfGameNotifications>("@game_notifications"), RemoteConfigs.GetValue(RemoteConfigs.PUSH_NOTIFICATION_TIME)!.StringValue);
        controller.SetScheduler(new());
        controller.SetStorage(new());
        State.Notifications = controller;
        Save.Tech.WasAskedNotificationPermission = isAsked;
    }

    public static void SetPause(bool paused)
    {
        if (paused && !State.CanPauseGame)
        {
            Log.Error("Can't pause game");
            return;
        }
        TimeService.Instance!.SetTimeScale(paused ? 0 : 1);
        State.IsPause = paused;
    }
}
