// The game as a whole: its start, every frame that it hands on to the entity worlds, and saving when it may be closed.
using Korvel.Settings;
using Korvel.Vosk.Core.SDK;
using global::Vosk;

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
        TellOfFailures();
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

    /// <summary>Closed while it still loads, the game has nothing to save.</summary>
    static void SaveLoadedGame()
    {
        if (State.GameData != null)
            SaveGameState();
    }

    /// <summary>Whenever the game may be closed, and after each thing that the player has won. It fails as long as no game is loaded.</summary>
    /// <param name="isQuick">In a fight: see <see cref="GameData.SaveLocal"/>.</param>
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
            (State.SaveFailure, State.KnowsSaveFailure) = (new(failure), false);
        return false;
    }

    /// <summary>
    /// Tells the player, and not in the middle of a fight, why he begins anew, and once that saving fails, until a game was saved again.
    /// </summary>
    static void TellOfFailures()
    {
        if (MainLoaderIsVisible || !UI.IsShowed<MainWindow>() && !UI.IsShowed<WinWindow>() || UI.IsShowed<SimpleConfirmationWindow>())
            return;
        if (State.GameData is { HasLostGame: true } data)
        {
            data.HasLostGame = false;
            WindowsHelper.ShowConfirmationWindow("Failure/BeganAnew");
        }
        else if (!State.SaveFailure.IsOk && !State.KnowsSaveFailure)
        {
            State.KnowsSaveFailure = true;
            WindowsHelper.ShowConfirmationWindow(State.SaveFailure.IsStorageFullError ? "Failure/DiskFull" : "Failure/NotSaved");
        }
    }

    /// <summary>Scripts decide when the player may be asked. From then on it begins anew with remote values that come later.</summary>
    public static void InitNotifications()
    {
        RemoteConfigs.OnFetchComplete -= InitNotifications;
        RemoteConfigs.OnFetchComplete += InitNotifications;
        Runner?.StopRoutine(State.NotificationSetup);
        State.NotificationSetup = Runner?.StartRoutine(SetUpNotifications());
    }

    /// <summary>He counts as asked once he has answered; where nobody can be asked, he never does.</summary>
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
