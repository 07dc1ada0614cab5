namespace Korvel.Engine;

/// <summary>The keys that were pressed since the last frame, by their capital letter or digit.</summary>
public sealed class Keyboard
{
    readonly Queue<char> _events = new();
    readonly HashSet<char> _pressed = [];

    public static Keyboard Current => Host.Current.Store<Keyboard>();

    /// <summary>In this frame, for everybody who asks.</summary>
    public bool WentDown(char key) => _pressed.Contains(key);

    /// <summary>The window's and the tests' way in.</summary>
    public void Press(char key) => _events.Enqueue(key);

    internal void Deliver()
    {
        _pressed.Clear();
        while (_events.TryDequeue(out char key))
            _pressed.Add(key);
    }
}
