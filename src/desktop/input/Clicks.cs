// The window library only tells whether the button is down when a frame begins. So it misses a click that is shorter than a frame, and puts a
// longer one where the pointer is by then. That is why a layer for each system also hears the button itself; here both become one row of clicks.
using System.Collections.Concurrent;

namespace Korvel.Desktop;

/// <param name="heard">What the system's layer hears, from any thread; empty where there is none.</param>
sealed class Clicks(ConcurrentQueue<ButtonEvent> heard)
{
    /// <summary>Milliseconds in which the layer hears at the latest what the library has seen before it.</summary>
    const long Latest = 1000;

    readonly Queue<(bool IsDown, long Until)> _seenBefore = new();
    bool _isDown, _waits;

    /// <summary>
    /// Returns what the game hears of in this frame: nothing, or one change, so that a click lasts a frame at least. The position is where
    /// the pointer is now, unless more is to come: then it stays where the button was.
    /// </summary>
    public ButtonEvent? Next(bool isDown, Vector2 position, out bool isComplete)
    {
        ForgetSeen();
        isComplete = true;
        if (heard.TryPeek(out var next))
        {
            // Either the library agrees, or it was over too soon for it.
            if (isDown == next.IsDown || heard.Count > 1)
            {
                heard.TryDequeue(out _);
                _waits = false;
                isComplete = heard.IsEmpty;
                return Change(next);
            }
            // It may have come just after the library looked. If not, somebody else took it: a system moves windows by the mouse, too.
            if (_waits)
                heard.TryDequeue(out _);
            _waits = !_waits;
            return null;
        }
        if (isDown == _isDown)
            return null;
        _seenBefore.Enqueue((isDown, Environment.TickCount64 + Latest));
        return Change(new(isDown, position));
    }

    ButtonEvent? Change(ButtonEvent next)
    {
        if (next.IsDown == _isDown)
            return null;
        _isDown = next.IsDown;
        return next;
    }

    /// <summary>What was told already is not told again when the layer hears it.</summary>
    void ForgetSeen()
    {
        while (_seenBefore.TryPeek(out var seen))
            if (seen.Until < Environment.TickCount64)
                _seenBefore.Dequeue();
            else if (heard.TryPeek(out var late) && late.IsDown == seen.IsDown)
            {
                heard.TryDequeue(out _);
                _seenBefore.Dequeue();
            }
            else
                return;
    }
}
