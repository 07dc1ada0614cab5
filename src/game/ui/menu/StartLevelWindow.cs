namespace Korvel.Vosk;

/// <summary>An empty layer for elements that are shown before a level begins.</summary>
public sealed class StartLevelWindow : ParameterlessWindow;
