namespace Korvel.Vosk;

/// <summary>An empty layer for what a level may want to show before it begins.</summary>
public sealed class StartLevelWindow : ParameterlessWindow;
