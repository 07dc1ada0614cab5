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
        var places = Host.Current.Store<PlaceList>();
        bool isMenu = G.ECS is { } worlds && places.OnlySeen == null && (G.MainLoaderIsVisible ? IsQuestion(places) : worlds.Has(EnumWorld.MENU) && !worlds.Has(EnumWorld.LEVEL));
        int windows = isMenu ? UI.VisibleCount() : 0;           // one that comes by itself is to come smoothly
        bool isTouched = Pointer.Current.IsDown || Raylib.GetMouseDelta() != Vector2.Zero || Raylib.GetMouseWheelMove() != 0;
        _untouched = !isMenu || isTouched || windows != _windows ? 0 : _untouched + time;
        _windows = windows;
        return _untouched < Patience ? Clock.TargetFrameRate : CalmRate;
    }

    /// <summary>Before the first menu there is a question that may wait long for its answer. Until all icons are there, each frame draws one.</summary>
    static bool IsQuestion(PlaceList places) => UI.IsShowed<GDPRWindow>() && !places.LacksIcons;
}
