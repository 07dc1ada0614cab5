namespace Korvel.Vosk.Bindings;

[Natives]
public static class InputNatives
{
    public static bool MouseDown() => Pointer.Current.WentDown;

    public static bool MouseUp() => Pointer.Current.WentUp;

    public static Vector3 MousePosition() => Pointer.Current.Position;

    public static float Screen_Width() => Host.Current.ScreenSize.X;

    public static float Screen_Height() => Host.Current.ScreenSize.Y;

    /// <summary>Whether a key was pressed in this frame. Works only for letters and digits.</summary>
    public static bool GetKeyDown(string key) => key.Length == 1 && Keyboard.Current.WentDown(char.ToUpperInvariant(key[0]));
}
