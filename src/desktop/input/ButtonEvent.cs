namespace Korvel.Desktop;

/// <summary>The left mouse button was pressed or released.</summary>
/// <param name="Position">Measured from the top left corner of the window.</param>
readonly record struct ButtonEvent(bool IsDown, Vector2 Position);
