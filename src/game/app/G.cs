// The hub: it starts the game, hands every frame on to the entity worlds, and saves when the game may be closed.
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
        if (BuildSettings.CHEATS_ENABLE)
            DeveloperKeys.Run();
        ECS.Update();
    }

    protected override void OnPhysicsStep() => ECS?.FixedUpdate();

    protected override void OnApplicationQuit() => SaveGameState();

    protected override void OnApplicationFocus(bool focused)
    {
        if (!focused)
            SaveGameState();
        else if (State.Character is { } character)
            character.EnergyRegeneration.OnApplicationFocus();
    }

    protected override void OnApplicationPaused(bool paused)
    {
        if (paused)
            SaveGameState();
        else
            SDK.Reconnect();
    }

    public static bool SaveGameState()
    {
        if (State.GameData?.SaveLocal().IsOk == true)
            return true;
        Log.Error("[Korvel] G.SaveGameState: Save game state ended with error.");
        return false;
    }

    /// <summary>Scripts decide when the player is asked; it happens once.</summary>
    public static async Task InitNotifications()
    {
        if (Save.Tech.WasAskedNotificationPermission)
            return;
        await State.Notifications.RequestPermission();
        Save.Tech.WasAskedNotificationPermission = true;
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
