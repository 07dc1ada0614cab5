// Combines what raylib and the operating system report about the left mouse button. Raylib only knows whether the button is down when a frame begins:
// it misses short clicks, and reports others at the wrong position. The operating system reports every click, but not on all computers.
using System.Collections.Concurrent;

namespace Korvel.Desktop;

/// <param name="heard">What the operating system reports, from any thread. Always empty on computers where the system reports no clicks.</param>
sealed class Clicks(ConcurrentQueue<ButtonEvent> heard)
{
    /// <summary>Milliseconds by which the operating system may report a click later than raylib.</summary>
    const long Latest = 1000;

    /// <summary>Clicks that only raylib has reported. If the operating system reports the same click before the time Until, that report is ignored.</summary>
    readonly Queue<(bool IsDown, long Until)> _seenBefore = new();
    bool _isDown;

    /// <summary>True if an event from the operating system is held back for one frame, to see whether raylib notices it, too.</summary>
    bool _waits;

    /// <summary>Returns the next press or release of the button, or null. Call it once per frame.</summary>
    /// <param name="isDown">Whether the button is down now, according to raylib.</param>
    /// <param name="isComplete">False if more events are waiting for the next frames.</param>
    public ButtonEvent? Next(bool isDown, Vector2 position, out bool isComplete)
    {
        ForgetSeen();
        isComplete = true;
        if (heard.TryPeek(out var next))
        {
            // The event is for the game: either raylib has noticed it, too, or the click was too short for raylib.
            if (isDown == next.IsDown || heard.Count > 1)
            {
                heard.TryDequeue(out _);
                _waits = false;
                isComplete = heard.IsEmpty;
                return Change(next);
            }
            // Raylib may notice the event one frame later. If it does not, the event is ignored: perhaps the player has clicked on the title bar.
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

    /// <summary>Ignores events from the operating system that raylib has noticed before, so that no click counts twice.</summary>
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
