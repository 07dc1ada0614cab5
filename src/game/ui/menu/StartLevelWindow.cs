namespace Korvel.Vosk;

/// <summary>An empty window as large as the screen. The game does not open it.</summary>
public sealed class StartLevelWindow : ParameterlessWindow;
