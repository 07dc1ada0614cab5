namespace Korvel.Vosk;

public enum Phase
{
    /// <summary>The player waits for the menu, after the start of the game or after a fight.</summary>
    MenuLoads,
    Menu,
    FightLoads,
    Fight,

    /// <summary>The last scene of a fight: the victory or the fallen player.</summary>
    FightEnds,

    /// <summary>The player sees whether he has won.</summary>
    Result,
}

public sealed partial class G
{
    /// <summary>What the game is doing. The code that draws asks for this, and not for single windows.</summary>
    public static Phase Phase
    {
        get
        {
            if (ECS == null)
                return Phase.MenuLoads;
            if (UI.IsShowed<LoadLevelWindow>())
                return Phase.FightLoads;
            bool isMenuAwaited = MainLoaderIsVisible ? !UI.IsShowed<GDPRWindow>() : UI.IsShowed<FadeWindow>();
            if (isMenuAwaited)
                return Phase.MenuLoads;
            if (!ECS.Has(EnumWorld.LEVEL))
                return Phase.Menu;
            if (UI.IsShowed<WinWindow>() || UI.IsShowed<LoseWindow>())
                return Phase.Result;
            return UI.IsShowed<PlayerWindow>() ? Phase.Fight : Phase.FightEnds;
        }
    }
}
