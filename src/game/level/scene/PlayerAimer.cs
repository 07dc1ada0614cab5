namespace Korvel.Vosk;

/// <summary>Not in use.</summary>
public sealed class PlayerAimer : Component;
