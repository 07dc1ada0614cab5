namespace Korvel.Engine;

/// <summary>
/// The keys that were pressed since the last frame, by their capital letter or digit; the space bar, Enter and Escape by their signs.
/// While a text field has the keyboard, what is typed goes there, and no key counts as pressed.
/// </summary>
public sealed class Keyboard
{
    public const char Space = ' ', Enter = '\r', Escape = '\e';

    readonly Queue<char> _events = new(), _typed = new();
    readonly HashSet<char> _pressed = [];

    public static Keyboard Current => Host.Current.Store<Keyboard>();

    /// <summary>Gets what is typed; null gives the keys back to the game.</summary>
    public TextField? Field { get; set; }

    /// <summary>Whether a key went down in this frame; everybody who asks is told.</summary>
    public bool WentDown(char key) => _pressed.Contains(key);

    /// <summary>The window's and the tests' way in.</summary>
    public void Press(char key) => _events.Enqueue(key);

    /// <summary>Tells the keyboard which letter was typed, '\b' for the backspace.</summary>
    public void Type(char letter) => _typed.Enqueue(letter);

    internal void Deliver()
    {
        _pressed.Clear();
        bool isTaken = Field.IsAlive();
        while (_events.TryDequeue(out char key))
            if (!isTaken)
                _pressed.Add(key);
        while (_typed.TryDequeue(out char letter))
            if (Field.IsAlive())
                Tell(Field, letter);
    }

    static void Tell(TextField field, char letter)
    {
        try
        {
            field.Type(letter);
        }
        catch (Exception failure)
        {
            Host.Current.Report(failure, $"Typing into {field}");
        }
    }
}
