namespace Korvel.Vosk;

/// <summary>Lies over the picture while time runs slowly.</summary>
public sealed class SlowDownTimeWindow : ParameterlessWindow;
