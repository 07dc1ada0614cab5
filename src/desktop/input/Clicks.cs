// Combines what raylib and the operating system report about the left mouse button. Raylib
// misses short clicks, and the operating system does not report clicks on all computers.
using System.Collections.Concurrent;

namespace Korvel.Desktop;

/// <param name="heard">Presses and releases that the operating system has reported. On some computers, it reports none.</param>
sealed class Clicks(ConcurrentQueue<ButtonEvent> heard)
{
    /// <summary>The operating system may report a click up to this many milliseconds after raylib.</summary>
    const long Latest = 1000;

    /// <summary>Presses and releases that raylib has reported first. If the operating system reports one again before Until, it is ignored.</summary>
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
            // An event from the operating system counts if raylib confirms it. If a second event is
            // already waiting, the click was too short for raylib to notice, and counts anyway.
            if (isDown == next.IsDown || heard.Count > 1)
            {
                heard.TryDequeue(out _);
                _waits = false;
                isComplete = heard.IsEmpty;
                return Change(next);
            }
            // If raylib has not noticed the click one frame later, it was not for the game.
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

    /// <summary>Removes events that the operating system reports later than raylib, so that no click counts twice.</summary>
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
