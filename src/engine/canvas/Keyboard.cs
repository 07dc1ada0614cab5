namespace Korvel.Engine;

/// <summary>The keys that were pressed in this frame. While the player types into a text field, the game receives none.</summary>
public sealed class Keyboard
{
    public const char Space = ' ', Enter = '\r', Escape = '\e';

    readonly Queue<char> _events = new(), _typed = new();
    readonly HashSet<char> _pressed = [];

    public static Keyboard Current => Host.Current.Store<Keyboard>();

    /// <summary>The text field that receives all keys. Null if the game receives them.</summary>
    public TextField? Field { get; set; }

    /// <summary>Whether a key was pressed in this frame.</summary>
    /// <param name="key">A capital letter, a digit, or a constant such as <see cref="Escape"/>.</param>
    public bool WentDown(char key) => _pressed.Contains(key);

    /// <summary>Reports that a key was pressed. The window and tests call this.</summary>
    public void Press(char key) => _events.Enqueue(key);

    /// <summary>Reports a typed letter, or '\b' for backspace. Only a text field receives it.</summary>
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
                TypeInto(Field, letter);
    }

    static void TypeInto(TextField field, char letter)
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
