// Combines what raylib and the operating system report about the left mouse button. Raylib only tells whether it is down when a frame
// begins: it misses short clicks, and reports others at the wrong position. The system reports every click, but not on all computers.
using System.Collections.Concurrent;

namespace Korvel.Desktop;

/// <param name="heard">What the system reports, from any thread. Always empty if this is not supported.</param>
sealed class Clicks(ConcurrentQueue<ButtonEvent> heard)
{
    /// <summary>Milliseconds within which the system reports what raylib has already noticed.</summary>
    const long Latest = 1000;

    readonly Queue<(bool IsDown, long Until)> _seenBefore = new();
    bool _isDown, _waits;

    /// <summary>Returns the next press or release, or null. There is only one per frame, so isComplete is false if more are waiting.</summary>
    public ButtonEvent? Next(bool isDown, Vector2 position, out bool isComplete)
    {
        ForgetSeen();
        isComplete = true;
        if (heard.TryPeek(out var next))
        {
            // Raylib has noticed it, too, or it was too short for that.
            if (isDown == next.IsDown || heard.Count > 1)
            {
                heard.TryDequeue(out _);
                _waits = false;
                isComplete = heard.IsEmpty;
                return Change(next);
            }
            // Raylib may notice it in the next frame. If it does not, the click was not for the game: perhaps the player has moved the window.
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

    /// <summary>Removes events that raylib has already reported, so that they do not count twice.</summary>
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
