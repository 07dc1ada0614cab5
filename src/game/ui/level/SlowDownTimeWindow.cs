namespace Korvel.Vosk;

/// <summary>An effect over the whole screen while time runs slowly.</summary>
public sealed class SlowDownTimeWindow : ParameterlessWindow;
