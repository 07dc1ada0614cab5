using Raylib_cs;

namespace Korvel.Desktop;

static class Keys
{
    /// <summary>Tells the game which keys were pressed since the last frame.</summary>
    public static void Read()
    {
        string editing = Raylib.IsKeyPressedRepeat(KeyboardKey.Backspace) ? "\b" : "";
        for (int key = Raylib.GetKeyPressed(); key != 0; key = Raylib.GetKeyPressed())
            if (key < 128)
                Keyboard.Current.Press((char)key);
            else if (key == (int)KeyboardKey.Escape)
                Keyboard.Current.Press(Keyboard.Escape);
            else if (key == (int)KeyboardKey.Backspace)
                editing += '\b';
            else if (key is (int)KeyboardKey.Enter or (int)KeyboardKey.KpEnter)
            {
                Keyboard.Current.Press(Keyboard.Enter);
                editing += '\r';
            }
        for (int letter = Raylib.GetCharPressed(); letter != 0; letter = Raylib.GetCharPressed())
            if (letter <= char.MaxValue)
                Keyboard.Current.Type((char)letter);
        foreach (char letter in editing)
            Keyboard.Current.Type(letter);
    }
}
