namespace Korvel.Vosk.Core;

/// <summary>Where the player pushes a stick; controls write it, whoever moves the player reads it.</summary>
public sealed class JoystickInput : LazySingleton<JoystickInput>
{
    /// <summary>To the right and upwards, up to 1.</summary>
    public Vector2 Axis { get; set; }

    public bool IsPressed { get; set; }
}
