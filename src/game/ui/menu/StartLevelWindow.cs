namespace Korvel.Vosk;

/// <summary>An empty window as large as the screen. Only tests open it.</summary>
public sealed class StartLevelWindow : ParameterlessWindow;
