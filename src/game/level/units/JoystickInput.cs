namespace Korvel.Vosk.Core;

public sealed class JoystickInput : LazySingleton<JoystickInput>
{
    /// <summary>How far the joystick is pushed to the right and up, from −1 to 1.</summary>
    public Vector2 Axis { get; set; }

    public bool IsPressed { get; set; }
}
