// A menu, a pause or a result that nobody touches is drawn less often: what moves there by itself moves slowly, and a laptop stays cool.
using Korvel.Autogen;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;

namespace Korvel.Desktop;

sealed class FrameRateChoice
{
    /// <summary>Seconds without a touch, after which it is calm, and after which nobody sits there any more.</summary>
    const float Patience = 6, Away = 60;
    const int CalmRate = 15, AwayRate = 10;

    /// <summary>Each step of the start waits for a frame, and that for nothing.</summary>
    const int StartRate = 250;

    float _untouched;
    int _windows;

    /// <summary>How many pictures a second are wanted from now on. Has to be asked once a frame.</summary>
    /// <param name="time">That has passed since the last time, in seconds.</param>
    public int FrameRate(float time)
    {
        if (G.ECS == null || G.MainLoaderIsVisible && GameRenderer.IsMenuAwaited && !Host.Current.Store<PlaceList>().LacksIcons)
            return StartRate;
        bool canRest = CanRest(), isTouched = Pointer.Current.IsDown || Raylib.GetMouseDelta() != Vector2.Zero || Raylib.GetMouseWheelMove() != 0;
        int windows = canRest ? UI.VisibleCount() : 0;          // one that comes by itself is to come smoothly
        if (!canRest || isTouched || windows != _windows)
            _untouched = 0;
        else
            _untouched = Host.Current.HasFocus ? _untouched + time : Away;      // who works in another window looks there
        _windows = windows;
        float patience = canRest && UI.IsShowed<WinWindow>() ? Away : Patience;       // the player may be waiting there to stop the needle
        return _untouched < patience ? Clock.TargetFrameRate : _untouched < Away ? CalmRate : AwayRate;
    }

    /// <summary>Never while something is made ready: that goes on frame by frame.</summary>
    static bool CanRest()
    {
        var places = Host.Current.Store<PlaceList>();
        if (G.ECS is not { } worlds || places.OnlySeen != null || UI.IsShowed<LoadLevelWindow>())
            return false;
        if (G.MainLoaderIsVisible)      // before the first menu there is a question that may wait long for its answer
            return UI.IsShowed<GDPRWindow>() && !places.LacksIcons;
        return worlds.Has(EnumWorld.LEVEL)
            ? G.IsPause || UI.IsShowed<WinWindow>() || UI.IsShowed<LoseWindow>() || !Host.Current.HasFocus
            : worlds.Has(EnumWorld.MENU);
    }
}
