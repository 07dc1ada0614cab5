namespace Korvel.Vosk.Core;

/// <summary>The direction in which the player pushes the joystick.</summary>
public sealed class JoystickInput : LazySingleton<JoystickInput>
{
    /// <summary>To the right and up, at most 1.</summary>
    public Vector2 Axis { get; set; }

    public bool IsPressed { get; set; }
}
