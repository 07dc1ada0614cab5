// The hub: it starts the game, hands every frame on to the entity worlds, and saves when the game may be closed.
using Korvel.Logs;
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

    protected override void OnUpdate() => ECS?.Update();

    protected override void OnPhysicsStep() => ECS?.FixedUpdate();

    protected override void OnApplicationQuit() => SaveGameState();

    protected override void OnApplicationFocus(bool focused)
    {
        if (!focused)
            SaveGameState();
        else if (Of.Character is { } character)
            character.EnergyRegeneration.OnApplicationFocus();
    }

    protected override void OnApplicationPaused(bool paused)
    {
        if (paused)
            SaveGameState();
        else
            SDK.Reconnect();
    }

    /// <summary>Before the game data are there, nothing needs to be kept.</summary>
    public static bool SaveGameState()
    {
        if (Of.GameData?.SaveLocal().IsOk != false)
            return true;
        Log.Error("[Korvel] G.SaveGameState: Save game state ended with error.");
        return false;
    }

    public static void SetPause(bool paused)
    {
        if (paused && !Of.CanPauseGame)
        {
            Log.Error("Can't pause game");
            return;
        }
        TimeService.Instance!.SetTimeScale(paused ? 0 : 1);
        Of.IsPause = paused;
    }
}
