namespace Korvel.Vosk;

/// <summary>Marks an object for the scripts of a level. Does nothing by itself.</summary>
public sealed class PlayerAimer : Component;
