namespace Korvel.Desktop;

/// <summary>The mouse's left button went down or up.</summary>
/// <param name="Position">From the window's upper left corner.</param>
readonly record struct ButtonEvent(bool IsDown, Vector2 Position);
