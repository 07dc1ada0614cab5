namespace Korvel.Desktop;

/// <summary>A press or release of the left mouse button.</summary>
/// <param name="Position">Measured from the top left corner of the window.</param>
readonly record struct ButtonEvent(bool IsDown, Vector2 Position);
