namespace Korvel.Vosk;

/// <summary>Marks an object of a scene for the scripts of its level. It does nothing by itself.</summary>
public sealed class PlayerAimer : Component;
