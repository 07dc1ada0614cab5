// A menu that nobody touches is drawn less often: what moves there by itself moves slowly, and a laptop stays cool.
using Korvel.Autogen;
using Korvel.Vosk;
using Korvel.Vosk.Core;
using Raylib_cs;

namespace Korvel.Desktop;

sealed class IdleMenu
{
    const float Patience = 6;
    const int CalmRate = 20;

    float _untouched;
    int _windows;

    /// <summary>How many pictures a second are wanted from now on. Has to be asked once a frame.</summary>
    /// <param name="time">That has passed since the last time, in seconds.</param>
    public int FrameRate(float time)
    {
        bool isMenu = G.ECS is { } worlds && worlds.Has(EnumWorld.MENU) && !worlds.Has(EnumWorld.LEVEL) && !G.MainLoaderIsVisible
            && Host.Current.Store<PlaceList>().OnlySeen == null;
        int windows = isMenu ? UI.VisibleCount() : 0;           // one that comes by itself is to come smoothly
        bool isTouched = Pointer.Current.IsDown || Raylib.GetMouseDelta() != Vector2.Zero || Raylib.GetMouseWheelMove() != 0;
        _untouched = !isMenu || isTouched || windows != _windows ? 0 : _untouched + time;
        _windows = windows;
        return _untouched < Patience ? Clock.TargetFrameRate : CalmRate;
    }
}
